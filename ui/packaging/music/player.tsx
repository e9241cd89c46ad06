/*
 * Plays music with its own controls, from an address or from the id of an asset.
 * `MusicPreviewPlayer` counts the attempts in the key of `AssetPlayer`, which waits for the
 * asset's link and then shows `MusicPlayer`, or a failure with a retry button. `MusicPlayer`
 * copies time, duration and playing from the events of the audio element, so its controls follow
 * the element even when something else pauses it. A playback failure goes up through `onError`,
 * and a retry mounts everything below anew.
 */
import { Pause, Play } from 'lucide-react'
import { type ComponentProps, type RefObject, useEffect, useRef, useState } from 'react'
import { Button, Failure, Slider, Spinner, Tool } from '#ui/kit/parts/index.ts'
import { clockText, takeTurn } from '#ui/kit/parts/player/playback.ts'
import './music.css'
import { useMediaLink } from '../effect-choice.tsx'

/**
 * `ref` is required here, because `Sound` itself reaches through it to set the volume and to
 * pause.
 */
type SoundProps = Omit<ComponentProps<'audio'>, 'ref'> & {
  ref: RefObject<HTMLAudioElement | null>
  /** Percent. */
  volume: number
}

/**
 * The audio element of all music players: as loud as in the video, it stops other sounds, and pauses when it is
 * unmounted.
 */
export function Sound({ ref, volume, onPlay, ...rest }: SoundProps) {
  useEffect(() => {
    // 45 becomes 0.45, 5 is raised to 0.1 and 130 is cut to 1. The element throws on a volume
    // outside 0 to 1.
    if (ref.current) ref.current.volume = Math.min(1, Math.max(0.1, volume / 100))
  }, [ref, volume])
  useEffect(() => {
    // Kept in a variable, because React has already cleared the ref when this cleanup runs on
    // unmounting. An element taken off the page would otherwise play on.
    const audio = ref.current
    return () => audio?.pause()
  }, [ref])
  return (
    <audio
      ref={ref}
      preload="metadata"
      {...rest}
      onPlay={event => {
        takeTurn(event.currentTarget)
        onPlay?.(event)
      }}
    />
  )
}

/** Whether `play()` was rejected only because a pause came first. */
export const wasInterrupted = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

type MusicPlayerProps = {
  src: string
  label: string
  /** Percent. */
  volume?: number
  /** Pauses when this turns off. */
  active?: boolean
  onError(): void
}

/** Plays a sound, with controls. Give it a new `key` with every new `src`. */
export function MusicPlayer({ src, label, volume = 100, active = true, onError }: MusicPlayerProps) {
  const audio = useRef<HTMLAudioElement>(null)
  const [playing, setPlaying] = useState(false)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)
  useEffect(() => {
    // Only pauses: turning `active` on again doesn't resume the sound.
    if (!active) audio.current?.pause()
  }, [active])

  function toggle() {
    const sound = audio.current
    if (!sound) return
    // Asks the element and not `playing`, which only changes with the next event and render.
    if (!sound.paused) return sound.pause()
    // An element that has failed stays so until it is loaded again.
    if (sound.error) sound.load()
    // A pause while the sound is still starting rejects the promise too, and that is no failure to
    // report.
    sound.play().catch(error => wasInterrupted(error) || onError())
  }
  function seek(seconds: number) {
    if (audio.current) audio.current.currentTime = seconds
    // Moves the slider at once, without waiting for the element's next time update.
    setTime(seconds)
  }

  const timeText = `${clockText(time)} / ${clockText(duration)}`
  return (
    <section className="music-player" aria-label={label}>
      <Sound
        ref={audio}
        src={src}
        volume={volume}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onTimeUpdate={({ currentTarget }) => setTime(currentTarget.currentTime)}
        onDurationChange={({ currentTarget: { duration } }) => setDuration(Number.isFinite(duration) ? duration : 0)}
        onError={({ currentTarget }) => {
          currentTarget.pause()
          setPlaying(false)
          onError()
        }}
      />
      <Tool className="filled" label={playing ? '暂停试听' : '播放试听'} onClick={toggle}>
        {playing ? <Pause className="icon" /> : <Play className="icon" />}
      </Tool>
      <Slider
        aria-label="播放进度"
        aria-valuetext={timeText}
        step="any"
        max={duration}
        value={Math.min(time, duration)}
        disabled={duration === 0}
        onChange={seek}
      />
      <span className="small quiet">{timeText}</span>
    </section>
  )
}

type MusicPreviewPlayerProps = Pick<MusicPlayerProps, 'label' | 'active'> & { assetId: string; volume: number }

/** Plays music of the user's library. */
export function MusicPreviewPlayer(props: MusicPreviewPlayerProps) {
  const [attempt, setAttempt] = useState(0)
  return <AssetPlayer key={`${props.assetId}:${attempt}`} {...props} onRetry={() => setAttempt(attempt + 1)} />
}

function AssetPlayer({ assetId, onRetry, ...player }: MusicPreviewPlayerProps & { onRetry(): void }) {
  const { media, failed } = useMediaLink(assetId)
  const [unplayable, setUnplayable] = useState(false)
  // A missing link goes before a playback error. With neither, this is `false` and the player or
  // the spinner is shown.
  const error = failed ? '音乐暂不可用，请重试或重新选择。' : unplayable && '音乐无法播放，请重试或重新选择。'

  if (error) {
    const retry = (
      <Button variant="outline" size="sm" onClick={onRetry}>
        重试试听
      </Button>
    )
    return <Failure className="music-failure" title={error} action={retry} />
  }
  if (media) return <MusicPlayer src={media.url} {...player} onError={() => setUnplayable(true)} />
  return (
    <p className="music-player quiet" role="status">
      <Spinner />
      正在加载试听…
    </p>
  )
}
