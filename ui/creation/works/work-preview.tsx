/*
 * Turns the state of a previewer into a page: a heading with a way back, then a failure with a
 * retry, a loading face or the media, and under the media a note for posters. Buttons, Escape and
 * media failures call the previewer, whose store then brings the next `preview`. The only state
 * held here is the media's size, to which the frame is fitted.
 */
import { ArrowLeft } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { FailedFace, LoadingFace, PageHead, Tool } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { AspectFitFrame } from '../media/aspect-fit-frame.tsx'
import { isImageFile } from '../model/works/works.ts'
import { PosterNote } from './poster-note.tsx'
import type { Preview, WorkPreviewer } from './preview.ts'

const upright = { width: 9, height: 16 }

/** The preview of a work, in place of the list. */
export function WorkPreview({ preview, previewer }: { preview: Preview; previewer: WorkPreviewer }) {
  const { work, file, url, error } = preview
  // Outlives a change of URL: the last size holds until the new media reports its own.
  const [dimensions, setDimensions] = useState(upright)
  const place = useRef<HTMLElement>(null)
  const isImage = isImageFile(file)

  // Depends on the previewer alone, so a new URL or error doesn't pull the focus back to the
  // section.
  useEffect(() => {
    // Has to come before `focus()`, or the section itself would be remembered as the place to
    // return to.
    const before = document.activeElement
    place.current?.focus()
    const onKey = ({ key, defaultPrevented }: KeyboardEvent) => {
      // In fullscreen, Escape ends just that and leaves the preview open.
      if (key === 'Escape' && !defaultPrevented && !document.fullscreenElement) previewer.close()
    }
    window.addEventListener('keydown', onKey)
    return () => {
      window.removeEventListener('keydown', onKey)
      // Deferred: the hidden list can't get the focus yet.
      requestAnimationFrame(() => before instanceof HTMLElement && before.focus())
    }
  }, [previewer])

  return (
    <section ref={place} className="work-preview" tabIndex={-1} aria-label={isImage ? '图片预览' : '视频播放器'}>
      <PageHead
        title={work.title}
        lead={
          <Tool label="返回我的作品" onClick={previewer.close}>
            <ArrowLeft className="icon" />
          </Tool>
        }
      />
      {error && <FailedFace title="暂时无法预览" text={error} retryLabel="重新加载" onRetry={previewer.reload} />}
      {!error && !url && <LoadingFace label="正在加载作品…" />}
      {url && (
        <AspectFitFrame dimensions={dimensions}>
          {isImage ? (
            <img
              src={url}
              alt="作品图片预览"
              onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
                setDimensions({ width, height })
              }
              onError={previewer.failed}
            />
          ) : (
            <VideoPlayer
              label={work.title}
              src={url}
              autoPlay
              times
              onSize={setDimensions}
              onError={previewer.failed}
            />
          )}
        </AspectFitFrame>
      )}
      {url && <PosterNote work={work} />}
    </section>
  )
}
