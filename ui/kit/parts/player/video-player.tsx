import { Maximize, Minimize, Pause, Play, Volume2, VolumeX } from 'lucide-react'
import { type ComponentProps, type ReactNode, type RefObject, useCallback, useId, useRef, useState } from 'react'
import { classes } from '../classes.ts'
import { Slider } from '../fields/fields.tsx'
import { Tool } from '../over/tooltips.tsx'
import { clockText, createPlaybackMemory, isPlayRefusal, releaseWhenGone, takeTurn } from './playback.ts'
import './player.css'

/** A medium that fills its box, with a bar of tools over its lower edge. */
export const MediaStage = ({ bar, className, children, ...rest }: ComponentProps<'div'> & { bar: ReactNode }) => (
  <div {...rest} className={classes('media-stage', className)}>
    {children}
    <div className="media-bar">{bar}</div>
  </div>
)

export type VideoPlayerProps = {
  label: string
  /**
   * Without a URL the controls are disabled. A changed URL continues at the same position: another video needs
   * another `key`.
   */
  src: string | undefined
  /** Reloads the same URL when it grows. */
  revision?: number
  poster?: string
  autoPlay?: boolean
  /** Begins without sound. */
  muted?: boolean
  loop?: boolean
  preload?: 'metadata' | 'auto'
  /** Shows position and length in the bar. */
  times?: boolean
  /** At the bar's end, in place of the buttons for sound and full screen. */
  tools?: ReactNode
  /** Drawn over the video. */
  children?: ReactNode
  /** Keeps the position, and whether it is muted, of a player that moves to another place of the page. */
  memory?: ReturnType<typeof createPlaybackMemory>
  /** Gets the video element for playing it in sync with another one; it then doesn't pause other players. */
  sharedAs?: RefObject<HTMLVideoElement | null>
  onSize?(size: { width: number; height: number }): void
  onReady?(): void
  onError?(): void
  /** Fetches a fresh URL; false when there is none. */
  recover?(): Promise<unknown>
}

/** A video with its controls, which fills its box. */
export function VideoPlayer(props: VideoPlayerProps) {
  const { label, src, revision = 0, poster, times, tools, children, onSize, onReady, onError, recover } = props
  const [memory] = useState(() => props.memory ?? createPlaybackMemory(props.autoPlay))
  const [{ playing, time, duration }, setPlayback] = useState({ playing: false, time: 0, duration: 0 })
  const [failed, setFailed] = useState<string>()
  const [muted, setMuted] = useState(props.muted ?? memory.muted)
  const [isWhole, setWhole] = useState(false)
  const stage = useRef<HTMLDivElement>(null)
  const own = useRef<HTMLVideoElement>(null)
  const player = props.sharedAs ?? own
  /** Identifies the element: another URL or another place in the page renders a new one. */
  const link = `${useId()}:${revision}:${src}`
  const hold = useCallback(
    (element: HTMLVideoElement) => {
      player.current = element
      return () => {
        player.current = null
        memory.remember(link, element)
        releaseWhenGone(element)
      }
    },
    [player, memory, link],
  )

  function follow({ currentTarget: video }: { currentTarget: HTMLVideoElement }) {
    // A replaced element still fires a pause event.
    if (player.current !== video || !memory.follows(link)) return
    memory.remember(link, video)
    setPlayback({ playing: !video.paused && !video.ended, time: video.currentTime, duration: video.duration })
  }
  function begin(video: HTMLVideoElement) {
    const position = memory.begin(link, video.duration)
    onSize?.({ width: video.videoWidth, height: video.videoHeight })
    onReady?.()
    // Seeking would remove the poster.
    if (position.time > 0 || !poster) video.currentTime = position.time
    setPlayback({ ...position, duration: video.duration })
    if (position.playing) video.play().catch(() => setPlayback(now => ({ ...now, playing: false })))
  }
  async function renew() {
    const resume = memory.suspend()
    if (!(await recover?.())) resume()
  }
  async function fail() {
    setFailed(link)
    onError?.()
    await renew()
  }
  function works() {
    setFailed(undefined)
    onReady?.()
  }
  async function togglePlaying() {
    const video = player.current
    if (!video?.paused) return video?.pause()
    try {
      await video.play()
    } catch (error) {
      if (isPlayRefusal(error)) return
      memory.expectPlaying(video)
      await renew()
    }
  }
  function seek(percent: number) {
    const video = player.current
    if (!video || !Number.isFinite(video.duration)) return
    video.currentTime = (video.duration * percent) / 100
    setPlayback(now => ({ ...now, time: video.currentTime }))
  }
  function toggleWhole() {
    const element = stage.current
    if (!element) return
    element.onfullscreenchange = () => setWhole(document.fullscreenElement === element)
    void (isWhole ? document.exitFullscreen() : element.requestFullscreen())
  }

  const clock = `${clockText(time)} / ${clockText(duration)}`
  const bar = (
    <>
      <Tool label={playing ? '暂停媒体' : '播放媒体'} disabled={!src} onClick={() => void togglePlaying()}>
        {playing ? <Pause className="icon" /> : <Play className="icon" />}
      </Tool>
      {times && <span className="small">{clock}</span>}
      <Slider
        aria-label="媒体播放进度"
        aria-valuetext={clock}
        step={0.1}
        value={duration > 0 ? Math.min(100, (time / duration) * 100) : 0}
        disabled={!src}
        onChange={seek}
      />
      {tools ?? (
        <>
          <Tool label={muted ? '打开声音' : '静音'} disabled={!src} onClick={() => setMuted(!muted)}>
            {muted ? <VolumeX className="icon" /> : <Volume2 className="icon" />}
          </Tool>
          {document.fullscreenEnabled && (
            <Tool label={isWhole ? '退出全屏' : '全屏'} disabled={!src} onClick={toggleWhole}>
              {isWhole ? <Minimize className="icon" /> : <Maximize className="icon" />}
            </Tool>
          )}
        </>
      )}
    </>
  )
  return (
    <MediaStage ref={stage} className={playing ? 'running' : undefined} bar={bar}>
      {src && (
        <video
          key={link}
          ref={hold}
          src={src}
          poster={poster}
          muted={muted}
          aria-label={label}
          playsInline
          loop={props.loop}
          preload={props.preload ?? 'metadata'}
          onClick={() => void togglePlaying()}
          onLoadedMetadata={event => begin(event.currentTarget)}
          onCanPlay={works}
          onPlay={event => {
            if (!props.sharedAs) takeTurn(event.currentTarget)
            follow(event)
            if (memory.follows(link)) works()
          }}
          onPause={event => event.currentTarget.error || follow(event)}
          onVolumeChange={event => {
            memory.muted = event.currentTarget.muted
            setMuted(memory.muted)
          }}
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
      {children}
    </MediaStage>
  )
}
