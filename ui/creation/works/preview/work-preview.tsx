/*
 * Shows one image or video with its title, a way back and, on failure, a retry. The preview's
 * `url` and `error` decide what is on screen: the error, a loading face while both are empty, or
 * the media once there is a URL. The media elements report their size, which shapes the frame, and
 * their load errors, which go to the previewer and come back as a new `preview`. Video has a small
 * player of its own that ties the element's source to an effect.
 */
import { ArrowLeft, RefreshCw } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button, LoadingFace, Tool } from '#ui/kit/parts/index.ts'
import { AspectFitFrame } from '../../media/aspect-fit-frame.tsx'
import { isImageFile } from '../../model/works/files.ts'
import type { Preview, WorkPreviewer } from './preview.ts'
import { releaseVideoElement } from './release-video.ts'

/**
 * The frame's shape, 9:16, until the media reports its own size.
 */
const upright = { width: 9, height: 16 }

/** One work in place of the list. */
export function WorkPreview({ preview, previewer }: { preview: Preview; previewer: WorkPreviewer }) {
  const { work, file, url, error } = preview
  const [dimensions, setDimensions] = useState(upright)
  const place = useRef<HTMLElement>(null)
  const isImage = isImageFile(file)

  useEffect(() => {
    // Read before the focus moves, since this is where it returns on leaving.
    const before = document.activeElement
    place.current?.focus()
    const onKey = ({ key, defaultPrevented }: KeyboardEvent) => {
      // Escape belongs first to a handler that has already used it, and to fullscreen, which the
      // browser ends with the same key.
      if (key === 'Escape' && !defaultPrevented && !document.fullscreenElement) previewer.close()
    }
    window.addEventListener('keydown', onKey)
    return () => {
      window.removeEventListener('keydown', onKey)
      // The list is visible again only after this.
      requestAnimationFrame(() => before instanceof HTMLElement && before.focus())
    }
  }, [previewer])

  return (
    <section ref={place} className="work-preview" tabIndex={-1} aria-label={isImage ? '图片预览' : '视频播放器'}>
      <header className="page-head">
        <Tool label="返回我的作品" onClick={previewer.close}>
          <ArrowLeft className="icon" />
        </Tool>
        <h1 className="cut" title={work.title}>
          {work.title}
        </h1>
      </header>
      {error && (
        <div className="face" role="alert">
          <p>{error}</p>
          <Button variant="secondary" onClick={previewer.reload}>
            <RefreshCw className="icon" />
            重新加载
          </Button>
        </div>
      )}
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
            <Player url={url} onDimensions={setDimensions} onFailed={previewer.failed} />
          )}
        </AspectFitFrame>
      )}
    </section>
  )
}

type PlayerProps = { url: string; onDimensions(dimensions: typeof upright): void; onFailed(): void }

function Player({ url, onDimensions, onFailed }: PlayerProps) {
  const player = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    // Kept in a constant, as React has cleared the ref by the time the cleanup runs on unmounting.
    const video = player.current
    if (!video) return
    video.src = url
    // Runs for the old URL before the next one is set, and on unmounting.
    return () => releaseVideoElement(video)
  }, [url])
  return (
    // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for the user's own videos
    <video
      ref={player}
      controls
      autoPlay
      playsInline
      onLoadedMetadata={({ currentTarget: { videoWidth: width, videoHeight: height } }) =>
        onDimensions({ width, height })
      }
      onError={onFailed}
    />
  )
}
