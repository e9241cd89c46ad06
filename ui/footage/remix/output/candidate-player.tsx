/*
 * Plays one candidate's video, either on the stage or in a dialog, with its name, length and a
 * button to adjust the shots. The URL from the parent passes through `useFreshUrl`, and when the
 * player asks to recover, the URL is renewed or the parent is told of the failure. The measured
 * size goes to the parent and comes back as `size`, which shapes both the frame and the dialog.
 */
import { Maximize2, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import type { RemixCandidate, RemixVideo } from '#common/creation/remix.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useFreshUrl } from '#ui/creation/media/use-fresh-url.ts'
import { Button, Dialog, DialogContent, DialogDescription, DialogTitle } from '#ui/kit/parts/index.ts'
import { createPlaybackMemory, VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { lengthText } from '../model/words.ts'

type Size = { width: number; height: number }

type CandidatePlayerProps = {
  candidate: RemixCandidate
  video: RemixVideo
  url: string | undefined
  /** Until the video itself says so. */
  size: Size
  /** Its shots can't be changed now. */
  locked: boolean
  onSize(size: Size): void
  /** It can't be played with another address either. */
  onFailed(): void
  onAdjust(): void
}

/** The video that was picked, here or enlarged. */
export function CandidatePlayer(props: CandidatePlayerProps) {
  const { candidate, video, url, size, locked, onSize, onFailed, onAdjust } = props
  // Outlives the player, which is unmounted whenever it moves between stage and dialog. Creating
  // the memory inside the player would lose it at each move.
  const [memory] = useState(() => createPlaybackMemory())
  const [enlarged, setEnlarged] = useState(false)
  const { url: src, renew } = useFreshUrl({ id: video.id, url })
  // Resolves to whether there is a new URL for the player to use. The parent hears of a failure
  // just when the renewal resolves to false.
  async function recover() {
    const isRenewed = await renew()
    if (!isRenewed) onFailed()
    return isRenewed
  }
  // Built once and placed by `enlarged` in one of two spots, so two copies never play together.
  // `times` is on in the dialog alone.
  const player = (
    <AspectFitFrame dimensions={size} label={`${candidate.name}预览`}>
      <VideoPlayer
        label={candidate.name}
        src={src}
        memory={memory}
        onSize={onSize}
        recover={recover}
        times={enlarged}
      />
    </AspectFitFrame>
  )
  return (
    <>
      <div className="stage">{!enlarged && player}</div>
      <div className="beside">
        <div className="words">
          <b className="cut">{candidate.name}</b>
          <small className="quiet">{lengthText(video.duration)}</small>
        </div>
        <Button variant="outline" size="sm" onClick={() => setEnlarged(true)}>
          <Maximize2 className="icon" />
          放大
        </Button>
        <Button variant="outline" size="sm" disabled={locked || !candidate.plan} onClick={onAdjust}>
          <SlidersHorizontal className="icon" />
          调整镜头
        </Button>
      </div>
      <Dialog open={enlarged} onOpenChange={setEnlarged}>
        <DialogContent className="remix-enlarged" data-wide={size.width >= size.height || undefined}>
          <DialogTitle>{candidate.name}</DialogTitle>
          <DialogDescription className="only-spoken">混剪视频放大预览</DialogDescription>
          <div className="stage">{enlarged && player}</div>
        </DialogContent>
      </Dialog>
    </>
  )
}
