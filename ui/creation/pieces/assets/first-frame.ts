/*
 * Turns a picked video file into a JPEG data URL of its first frame, with the size of the video
 * itself. A detached player loads the file, `drawFrame` copies the frame to a canvas, and the
 * player and object URL are released however the read ends.
 */
import { releaseVideoElement } from '#ui/kit/parts/player/playback.ts'

const PATIENCE = 15_000
const LONGEST_SIDE = 960

export type FirstFrame = { picture: string; width: number; height: number }

/** The first picture of a video that was picked, unseen and unheard; fails when the page can't show it. */
export function readFirstFrame(file: File, signal: AbortSignal): Promise<FirstFrame> {
  const video = document.createElement('video')
  const address = URL.createObjectURL(file)
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  const read = new Promise<FirstFrame>((resolve, reject) => {
    video.onloadeddata = () => {
      const frame = drawFrame(video)
      if (frame) resolve(frame)
      else reject(new Error('No picture'))
    }
    video.onerror = () => reject(new Error('Unknown video'))
    // The caller's abort and the time limit reject in the same way. `signal` must still be
    // unaborted at the call.
    AbortSignal.any([signal, AbortSignal.timeout(PATIENCE)]).addEventListener('abort', () =>
      reject(new Error('Too late')),
    )
    video.src = address
  })
  return read.finally(() => {
    releaseVideoElement(video)
    URL.revokeObjectURL(address)
  })
}

function drawFrame(video: HTMLVideoElement): FirstFrame | null {
  const { videoWidth: width, videoHeight: height } = video
  const canvas = document.createElement('canvas')
  const surface = canvas.getContext('2d')
  if (!width || !height || !surface) return null
  // A 1080 × 1920 video gets the scale 0.5 and becomes 540 × 960; smaller ones stay as they are.
  const scale = Math.min(1, LONGEST_SIDE / width, LONGEST_SIDE / height)
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  surface.drawImage(video, 0, 0, canvas.width, canvas.height)
  return { picture: canvas.toDataURL('image/jpeg', 0.85), width, height }
}
