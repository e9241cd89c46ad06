/*
 * Takes one video from a drop or a file dialog, checks it with `avatarVideoTrouble` and passes it
 * up through `onSelect`. The component doesn't keep the file: the parent returns it as `file`, and
 * that prop starts the preview. `useFirstFrame` then loads the file into a detached video element,
 * draws the frame on a canvas and keeps the result beside the file it belongs to. A failed preview
 * only changes the text, so the picked file stays selected.
 */
import { Film } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { releaseVideoElement } from '#ui/kit/parts/player/playback.ts'
import { AspectFitFrame } from '../../media/aspect-fit-frame.tsx'
import { DropPlace } from '../pictures/drop-place.tsx'
import { avatarVideoTrouble, avatarVideoTypes } from './avatar-rules.ts'
import './assets.css'

type AvatarVideoPickerProps = {
  label: string
  /**
   * Null and undefined both show the empty prompt in place of the preview.
   */
  file: File | null | undefined
  /** The video is being uploaded. */
  disabled?: boolean
  /** The input is for one of two cameras, whose files may be larger. */
  paired?: boolean
  onSelect(file: File): void
}

/** An input for one video of a person, by click or drop, with its first frame as a preview. */
export function AvatarVideoPicker({ label, file, disabled = false, paired = false, onSelect }: AvatarVideoPickerProps) {
  const input = useRef<HTMLInputElement>(null)
  const frame = useFirstFrame(file)
  // Both buttons open the hidden input this way, so a click ends in the same `take` as a drop.
  const choose = () => input.current?.click()
  // Shared by drop and dialog. A file with trouble shows a toast and leaves the earlier choice in
  // place, because `onSelect` isn't called.
  function take(picked: File | undefined) {
    if (!picked || disabled) return
    const trouble = avatarVideoTrouble(picked, paired)
    if (trouble) toast.error(trouble)
    else onSelect(picked)
  }
  return (
    <div className="video-picker">
      <b>{label}</b>
      <DropPlace disabled={disabled} onFiles={([dropped]) => take(dropped)}>
        {file ? (
          <>
            <div className="first-frame">
              {frame === 'failed' && <p className="small quiet">无法预览此视频的首帧，可更换素材或继续保存</p>}
              {frame === undefined && (
                <p className="small quiet" role="status">
                  正在读取视频首帧…
                </p>
              )}
              {typeof frame === 'object' && (
                <AspectFitFrame dimensions={frame}>
                  <img src={frame.picture} alt={`${label}首帧封面`} draggable={false} />
                </AspectFitFrame>
              )}
            </div>
            <span className="file-name">{file.name}</span>
          </>
        ) : (
          <>
            <Film className="icon" />
            <b className="phrases">将视频拖拽到此处，或点击选择素材</b>
            <span className="small quiet">{avatarVideoTypes.join(' / ')}</span>
            <span className="small quiet">{paired ? '每份视频小于 1 GB' : '当前单文件上传上限 256 MB'}</span>
            <button
              type="button"
              className="over-place"
              aria-label={`选择${label}`}
              disabled={disabled}
              onClick={choose}
            />
          </>
        )}
      </DropPlace>
      <div className="beside">
        <Button variant="outline" size="sm" aria-label={`为${label}选择素材`} disabled={disabled} onClick={choose}>
          选择素材
        </Button>
        {file && (
          <span className="small quiet" role="status">
            {disabled ? '正在上传…' : '已选择，等待保存上传'}
          </span>
        )}
      </div>
      <input
        ref={input}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-hidden="true"
        accept={avatarVideoTypes.map(type => `.${type}`).join()}
        disabled={disabled}
        onChange={event => {
          // A list without files gives undefined here, which `take` ignores.
          take(event.target.files?.[0])
          // Reset, so that picking the same file again fires a change event.
          event.target.value = ''
        }}
      />
    </div>
  )
}

/** The first frame of the file; `failed` when it can't be decoded, undefined while it is read. */
function useFirstFrame(file: File | null | undefined): FirstFrame | 'failed' | undefined {
  // The file is stored with its result so that a result can be matched to the file now shown.
  const [read, setRead] = useState<{ file: File; frame: FirstFrame | 'failed' }>()
  useEffect(() => {
    if (!file) return
    const gone = new AbortController()
    // After the cleanup has aborted, late results are dropped, including the rejection that the
    // abort itself causes.
    const show = (frame: FirstFrame | 'failed') => gone.signal.aborted || setRead({ file, frame })
    readFirstFrame(file, gone.signal).then(show, () => show('failed'))
    return () => gone.abort()
  }, [file])
  // When the file changes, the old result no longer matches and this gives undefined in that same
  // render, so the old picture never appears under the new name.
  return read && read.file === file ? read.frame : undefined
}

/**
 * In milliseconds, counted from the start of the read, so a file that fires neither event still
 * ends as failed.
 */
const PATIENCE = 15_000
const LONGEST_SIDE = 960

/**
 * `width` and `height` are those of the video, while `picture` is a data URL that may hold a
 * smaller image.
 */
type FirstFrame = { picture: string; width: number; height: number }

/** Reads the first frame of a video file in a hidden, muted player; fails when the browser can't decode it. */
function readFirstFrame(file: File, signal: AbortSignal): Promise<FirstFrame> {
  // `signal` must not be aborted yet at the call: the abort listener below hears only a later
  // abort.
  const video = document.createElement('video')
  const address = URL.createObjectURL(file)
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  const read = new Promise<FirstFrame>((resolve, reject) => {
    // The handlers are set before `src`, so no event of the load can be missed. Whichever settles
    // the promise first wins, and later calls do nothing.
    video.onloadeddata = () => {
      const frame = drawFrame(video)
      if (frame) resolve(frame)
      else reject(new Error('No picture'))
    }
    video.onerror = () => reject(new Error('Unknown video'))
    AbortSignal.any([signal, AbortSignal.timeout(PATIENCE)]).addEventListener('abort', () =>
      reject(new Error('Too late')),
    )
    video.src = address
  })
  // Runs after success, failure and abort alike. The picture is already copied into a data URL by
  // then, so revoking the address doesn't harm it.
  return read.finally(() => {
    releaseVideoElement(video)
    URL.revokeObjectURL(address)
  })
}

function drawFrame(video: HTMLVideoElement): FirstFrame | null {
  const { videoWidth: width, videoHeight: height } = video
  const canvas = document.createElement('canvas')
  const surface = canvas.getContext('2d')
  // A file without a picture track, such as plain sound, has the size 0 × 0 and ends here.
  if (!width || !height || !surface) return null
  // Shrinks but never enlarges: 1920 × 1080 gives min(1, 0.5, 0.89) = 0.5 and a canvas of 960 ×
  // 540, while 640 × 480 keeps its size.
  const scale = Math.min(1, LONGEST_SIDE / width, LONGEST_SIDE / height)
  // At least one pixel, since a very flat video could round to 0: 4000 × 2 has the scale 0.24, and
  // 0.48 rounds to 0.
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  surface.drawImage(video, 0, 0, canvas.width, canvas.height)
  return { picture: canvas.toDataURL('image/jpeg', 0.85), width, height }
}
