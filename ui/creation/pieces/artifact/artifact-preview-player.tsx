/*
 * Shows one artifact as a video with controls, as a picture, or as a placeholder while there is no
 * source. A signed address feeds the media element, and the element's events feed the state from
 * which the controls are drawn. A new address, a new revision or a move to or from full size
 * replaces the video element, so the playback memory carries position and playing state across.
 * For this the memory has to be updated before the old element goes.
 */
import { Download, Maximize, Minimize, Pause, Play } from 'lucide-react'
import { type CSSProperties, useCallback, useRef, useState } from 'react'
import { classes, Dialog, DialogContent, DialogTitle, Slider } from '#ui/kit/parts/index.ts'
import { aspectOf } from '../../media/aspect.ts'
import { AspectFitFrame } from '../../media/aspect-fit-frame.tsx'
import { useSignedMediaUrl } from '../../media/use-signed-media-url.ts'
import type { WorkflowArtifact } from '../../model/workflow/state.ts'
import { releaseVideoElement } from '../../works/preview/release-video.ts'
import { clockText } from '../clock-text.ts'
import { IconButton } from '../layout/controls.tsx'
import { takeTurn } from '../sound/turns.ts'
import { createPlaybackMemory, isPlayRefusal } from './playback.ts'
import { useDownload } from './use-download.ts'
import './artifact.css'

export type ArtifactPreviewPlayerProps = {
  /** The name of what is shown. */
  label: string
  artifact?: WorkflowArtifact | null
  /** Has the controls of a picture while there is nothing yet. */
  cover?: boolean
  /** Lies on its side until its size is known, and fills the height that it is given. */
  horizontal?: boolean
  /** With times, and the way to full size in the corner of the picture. */
  effectsChrome?: boolean
  /** Larger, for a page that is about this result. */
  roomy?: boolean
  /**
   * Reported for videos only; a picture that fails just asks for recovery. 'ready' can come
   * several times for one element: at its metadata, when it can play and when it starts.
   */
  onPlaybackStateChange?(state: 'ready' | 'error'): void
}

/**
 * A kind in neither list makes the player pass null to `useSignedMediaUrl` instead of the
 * artifact.
 */
const videos = ['video', 'avatar', 'source']
const pictures = ['cover', 'outfit']
const stopped = { playing: false, time: 0, duration: 0 }

/** Shows a result of the workflow: a video with its controls, or a picture. */
export const ArtifactPreviewPlayer = (props: ArtifactPreviewPlayerProps) => (
  <Player key={props.artifact?.id ?? ''} {...props} />
)

/**
 * Holds all state for one artifact: the wrapper's key is the artifact's id, so another id mounts a
 * fresh player with nothing left over.
 */
function Player(props: ArtifactPreviewPlayerProps) {
  const { label, artifact, cover = false, horizontal, effectsChrome, roomy, onPlaybackStateChange } = props
  const isVideo = videos.includes(artifact?.kind ?? '')
  const isPicture = pictures.includes(artifact?.kind ?? '')
  const { source, revision, recover } = useSignedMediaUrl(isVideo || isPicture ? artifact : null)
  const [whole, setWhole] = useState(false)
  // Stored with its source, so that the measurements of an earlier address are not applied to a
  // new one. Until they match, the frame is 16:9 or 9:16.
  const [size, setSize] = useState<{ source?: string; width: number; height: number }>()
  const [{ playing, time, duration }, setPlayback] = useState(stopped)
  // Holds the link that failed rather than a flag: once the link changes, the message disappears
  // without being reset.
  const [failed, setFailed] = useState<string>()
  const [memory] = useState(createPlaybackMemory)
  const { downloading, download } = useDownload()
  const player = useRef<HTMLVideoElement>(null)
  const wholeButton = useRef<HTMLButtonElement>(null)
  // Must stay the same function between renders, or React would detach and attach the video's ref
  // each time.
  const hold = useCallback((element: HTMLVideoElement) => {
    player.current = element
    return () => {
      player.current = null
      // React also lets go of elements that stay, to take them up again at once.
      queueMicrotask(() => element.isConnected || releaseVideoElement(element))
    }
  }, [])

  /** Names the element: another address or another place makes a new one. */
  const link = `${whole}:${revision}:${source}`
  const canPlay = isVideo && source !== undefined
  const dimensions =
    size?.source === source && size ? size : horizontal ? { width: 16, height: 9 } : { width: 9, height: 16 }

  // Copies what the element reports into the memory and the controls. Events are dropped unless
  // they come from the current element and the memory follows its link.
  function follow({ currentTarget: video }: { currentTarget: HTMLVideoElement }) {
    // One that was replaced still reports that it stopped.
    if (player.current !== video || !memory.follows(link)) return
    memory.remember(link, video)
    setPlayback({ playing: !video.paused && !video.ended, time: video.currentTime, duration: video.duration })
  }
  // Runs once the metadata is there, since duration and picture size are unknown before. It puts a
  // new element where the previous one stopped.
  function begin(video: HTMLVideoElement) {
    const position = memory.begin(link, video.duration)
    setSize({ source, width: video.videoWidth, height: video.videoHeight })
    onPlaybackStateChange?.('ready')
    video.currentTime = position.time
    setPlayback({ ...position, duration: video.duration })
    // The state already says playing at this point, so a rejected start has to take that back.
    if (position.playing) video.play().catch(() => setPlayback(now => ({ ...now, playing: false })))
  }
  // Suspends the memory before recovery, which may replace the element, and resumes it if recovery
  // brings nothing. `onPause` skips `follow` for an element with an error, so that a stop caused
  // by the failure is not remembered as the user's.
  async function fail() {
    setFailed(link)
    onPlaybackStateChange?.('error')
    const resume = memory.suspend()
    if (!(await recover())) resume()
  }
  function works() {
    setFailed(undefined)
    onPlaybackStateChange?.('ready')
  }
  async function togglePlaying() {
    const video = player.current
    // Covers two cases: without an element nothing happens, and one that is not paused gets
    // paused.
    if (!video?.paused) return video?.pause()
    try {
      await video.play()
    } catch (error) {
      // A refused start is no fault of the address, so no recovery is begun for it.
      if (isPlayRefusal(error)) return
      memory.expectPlaying(video)
      void recover()
    }
  }
  // Takes a percentage: 25 in a video of 80 seconds goes to second 20.
  function seek(percent: number) {
    const video = player.current
    // The duration is NaN until the metadata is loaded, and a position computed from it could not
    // be set.
    if (!video || !Number.isFinite(video.duration)) return
    video.currentTime = (video.duration * percent) / 100
    // Shown at once, without waiting for the next time event.
    setPlayback(now => ({ ...now, time: video.currentTime }))
  }
  // Serves both the button and the dialog's own closing. The position is stored first, because
  // `setWhole` changes the link and thereby removes the element it is read from.
  function showWhole(next: boolean) {
    if (player.current) memory.remember(link, player.current)
    memory.suspend()
    setWhole(next)
  }

  const wholeSize = (
    <IconButton
      ref={wholeButton}
      label={whole ? '退出全屏' : '全屏预览'}
      disabled={!source}
      onClick={() => showWhole(!whole)}
    >
      {whole ? <Minimize className="icon" /> : <Maximize className="icon" />}
    </IconButton>
  )
  // The slider counts in percent: second 15 of 60 gives 25, and an unknown duration gives 0. With
  // `effectsChrome` the size button sits in the corner of the picture and joins this bar only at
  // full size.
  const controls = (
    <div className="media-bar">
      {(isVideo || !(isPicture || cover)) && (
        <>
          <IconButton
            label={playing ? '暂停媒体' : '播放媒体'}
            disabled={!canPlay}
            onClick={() => void togglePlaying()}
          >
            {playing ? <Pause className="icon" /> : <Play className="icon" />}
          </IconButton>
          {effectsChrome && (
            <span className="small">
              {clockText(time)} / {clockText(duration)}
            </span>
          )}
          <Slider
            aria-label="媒体播放进度"
            aria-valuetext={`${clockText(time)} / ${clockText(duration)}`}
            step={0.1}
            value={duration > 0 ? Math.min(100, (time / duration) * 100) : 0}
            disabled={!canPlay}
            onChange={seek}
          />
        </>
      )}
      {(whole || !effectsChrome) && wholeSize}
      <IconButton
        label="下载媒体"
        busy={downloading}
        disabled={!artifact?.downloadable || !source}
        onClick={() => artifact && void download(artifact)}
      >
        <Download className="icon" />
      </IconButton>
    </div>
  )

  // Placed either in the page or in the dialog, never in both, so there is one video element at a
  // time.
  const stage = (
    <AspectFitFrame
      dimensions={dimensions}
      label={`${label}预览`}
      frameClassName={classes('media-stage', playing && 'running')}
    >
      {!source && (
        <div className={artifact ? 'media-empty awaited' : 'media-empty'}>
          <Play className="icon" />
          <b>{label}</b>
          <span className="small">演示预览 · 无媒体源</span>
        </div>
      )}
      {source && isPicture && (
        <img
          src={source}
          alt={label}
          draggable={false}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
            setSize({ source, width, height })
          }
          onError={() => void recover()}
        />
      )}
      {source && isVideo && (
        // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for the user's own videos
        <video
          key={link}
          ref={hold}
          src={source}
          aria-label={label}
          playsInline
          preload="metadata"
          onClick={() => void togglePlaying()}
          onLoadedMetadata={event => begin(event.currentTarget)}
          onCanPlay={works}
          onPlay={event => {
            takeTurn(event.currentTarget)
            follow(event)
            // Makes the same check as `follow`, so that a start the memory does not follow cannot
            // clear the failure message.
            if (memory.follows(link)) works()
          }}
          onPause={event => event.currentTarget.error || follow(event)}
          onEnded={follow}
          onTimeUpdate={follow}
          onError={() => void fail()}
        />
      )}
      {failed === link && (
        <p className="media-failed phrases" role="alert">
          视频暂时无法播放，请重新打开预览
        </p>
      )}
      {effectsChrome && !whole && <div className="media-corner">{wholeSize}</div>}
      {controls}
    </AspectFitFrame>
  )
  // The first that applies wins: `horizontal` before `roomy` before `effectsChrome`. With none of
  // them the attribute is left out.
  const height = (horizontal && 'given') || (roomy && 'roomy') || (effectsChrome && 'effects')
  return (
    <div className="artifact-player" data-height={height || undefined}>
      {!whole && stage}
      <Dialog open={whole} onOpenChange={showWhole}>
        <DialogContent
          className="whole-media"
          style={{ '--ratio': aspectOf(dimensions, 1) } as CSSProperties}
          aria-describedby={undefined}
          onCloseAutoFocus={event => {
            // The button that opened the dialog was unmounted along with the stage. Focus
            // therefore goes to its successor, which the ref holds, and the page does not scroll.
            event.preventDefault()
            wholeButton.current?.focus({ preventScroll: true })
          }}
        >
          <DialogTitle className="only-spoken">全屏媒体预览</DialogTitle>
          {whole && stage}
        </DialogContent>
      </Dialog>
    </div>
  )
}
