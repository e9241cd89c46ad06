import { useCallback, useEffect, useState } from 'react'
import { releaseVideoElement } from '#ui/kit/parts/player/playback.ts'

const WIDTH = 360

/**
 * The first picture of a video, small; until it is there, that of the video before. It is drawn and never read: the
 * video may come from another origin.
 */
export function useFirstFrame(url: string | undefined): ImageBitmap | undefined {
  const [frame, setFrame] = useState<ImageBitmap>()
  useEffect(() => {
    if (!url) return
    const video = document.createElement('video')
    let isWanted = true
    video.muted = true
    video.preload = 'auto'
    video.onloadeddata = async () => {
      // Without it the samples stand on a plain ground.
      const picture = await createImageBitmap(video, { resizeWidth: WIDTH }).catch(() => undefined)
      if (isWanted && picture) setFrame(picture)
      releaseVideoElement(video)
    }
    video.src = url
    return () => {
      isWanted = false
      releaseVideoElement(video)
    }
  }, [url])
  return frame
}

export function FirstFrame({ picture }: { picture: ImageBitmap }) {
  const draw = useCallback(
    (canvas: HTMLCanvasElement | null) => {
      if (!canvas) return
      canvas.width = picture.width
      canvas.height = picture.height
      canvas.getContext('2d')?.drawImage(picture, 0, 0)
    },
    [picture],
  )
  return <canvas ref={draw} />
}
