/*
 * Shows sounds with a waveform, a play button and a seekable slider. `WaveformPlayer` creates one
 * controller with `createWaveform`, opens a WaveSurfer view in it for each `source` and renders
 * what the controller's store says. Commands go from the button and the keys to the controller,
 * and events of the view come back through the store, so the component keeps no playback state of
 * its own. The other two exported players find or choose the source and mostly hand it on to this
 * one.
 */
import { Pause, Play } from 'lucide-react'
import { type CSSProperties, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import WaveSurfer from 'wavesurfer.js'
import { isSound } from '#common/creation/media.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { clockText, takeTurn } from '#ui/kit/parts/player/playback.ts'
import { useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { IconButton } from '../layout/controls.tsx'
import { readSound } from './use-voice-sample.ts'
import { createWaveform, NOT_LOADED, scaleOf, type WaveEvents, type WaveformState, type WaveView } from './waveform.ts'
import './sound.css'

type WaveformPlayerProps = {
  /** The URL of the sound, if there is one. */
  source: string | undefined
  /** Why an existing sound has no URL yet. Without it the player says that the sound still has to be generated. */
  missing?: 'loading' | 'failed'
  /** Every new number pauses the sound. */
  pauseSignal?: number
  onPlay?(): void
}

/** An audio player with a waveform; click, drag or arrow keys seek in it. */
export function WaveformPlayer({ source, missing, pauseSignal = 0, onPlay }: WaveformPlayerProps) {
  // The controller is created once and would keep the `onPlay` of the first render; through this
  // function it reaches the current one.
  const played = useEffectEvent(() => onPlay?.())
  const [waveform] = useState(() => createWaveform({ read: readSound, onPlay: () => played() }))
  const wave = useRef<HTMLDivElement>(null)
  const own = useStore(waveform.store)
  // A failed lookup never opens a view, so no event could report it. The error is laid over the
  // state for display only, and the store stays untouched.
  const state = !source && missing === 'failed' ? { ...own, error: NOT_LOADED } : own
  // False only when there is neither a URL nor a reason for its absence; the player then shows
  // that the sound has yet to be generated.
  const exists = Boolean(source || missing)
  const { playing, ready, time, duration, error } = state

  useEffect(() => {
    const container = wave.current
    // `open` returns its own closing function, which serves as cleanup: a new source or an unmount
    // closes the old view before another opens. The container is rendered only with a source, so
    // both are present together.
    if (source && container) return waveform.open(source, events => openWaveView(container, events))
  }, [waveform, source])
  useEffect(() => {
    // The default 0 does nothing, so a player without the signal is not paused on mount.
    if (pauseSignal) waveform.pause()
  }, [waveform, pauseSignal])

  const timeText = `${clockText(time)} / ${clockText(duration)}`
  return (
    <section className="waveform" data-state={exists ? displayOf(state) : 'empty'} aria-label="配音播放器">
      <IconButton
        className="filled"
        label={playing ? '暂停配音' : '播放配音'}
        disabled={!ready}
        onClick={() => void waveform.toggle()}
      >
        {playing ? <Pause className="icon" /> : <Play className="icon" />}
      </IconButton>
      <p role="status">{exists ? statusOf(state) : '待生成配音'}</p>
      <span className="wave-time quiet">{timeText}</span>
      <div className="wave-place">
        {!ready && <PlaceholderWave label={exists ? undefined : '待生成配音的声纹图例'} />}
        {source && (
          <div
            ref={wave}
            role="slider"
            tabIndex={ready ? 0 : -1}
            title="点击或拖动声波定位播放时间"
            aria-label="配音播放进度"
            aria-disabled={!ready}
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={duration ? Math.min(100, (time / duration) * 100) : 0}
            aria-valuetext={timeText}
            onKeyDown={event => {
              // `press` returns true for the keys that seek, and only those lose their default
              // action, such as scrolling the page. Tab returns false and still moves the focus.
              if (waveform.press(event.key)) event.preventDefault()
            }}
          />
        )}
        {exists && !ready && <span className="wave-note">{error ? '声波不可用' : '正在读取声波…'}</span>}
      </div>
      <div className="wave-scale small quiet" aria-hidden="true">
        {ready &&
          scaleOf(duration).map(part => (
            <span key={part} style={{ '--at': part } as CSSProperties}>
              {clockText(duration * part)}
            </span>
          ))}
      </div>
      {error && (
        <p className="small trouble" role="alert">
          {error}
        </p>
      )}
    </section>
  )
}

function displayOf({ error, ready, playing }: WaveformState) {
  // An error outranks the rest here, whereas `statusOf` asks for `ready` first: a state with both
  // would be styled as an error but described as playable.
  if (error) return 'error'
  if (!ready) return 'loading'
  return playing ? 'playing' : 'paused'
}

function statusOf({ error, ready, playing }: WaveformState) {
  if (ready) return playing ? '正在播放' : '配音试听'
  return error ? '加载失败' : '正在加载配音…'
}

/**
 * Equals bar width 3 plus gap 2 of the real waveform, so the bars keep their spacing when the
 * sound replaces the placeholder. The 42 heights make a pattern 210 units wide, which repeats
 * across the place.
 */
const PITCH = 5
/** The bars of the placeholder, relative to its height: they look like three phrases with pauses. */
const heights = [
  ...[0.12, 0.3, 0.52, 0.44, 0.7, 0.92, 0.62, 0.8, 0.48, 0.34, 0.2, 0.08, 0.06, 0.24, 0.46, 0.66],
  ...[0.54, 0.38, 0.6, 0.84, 1, 0.72, 0.5, 0.64, 0.4, 0.26, 0.14, 0.06, 0.1, 0.32, 0.56, 0.42],
  ...[0.26, 0.5, 0.76, 0.58, 0.36, 0.46, 0.28, 0.16, 0.08, 0.06],
]

/** The placeholder while no sound is loaded. */
function PlaceholderWave({ label }: { label?: string }) {
  // `url(#…)` looks the pattern up in the whole document, so each placeholder needs an id of its
  // own.
  const id = useId()
  return (
    <svg className="placeholder-wave" role="img" aria-label={label} aria-hidden={label === undefined}>
      <pattern id={id} width={heights.length * PITCH} height="100%" patternUnits="userSpaceOnUse">
        {heights.map((part, index) => {
          // In percent: a part of 1 gives 90, and 0.06 would give 5.4 but is raised to 6 so that
          // the bar stays visible. `y` centres the bar: a part of 0.5 is 45 high and starts at
          // 27.5.
          const height = Math.max(6, part * 90)
          const x = index * PITCH
          return <rect key={x} x={x} y={`${(100 - height) / 2}%`} width={3} height={`${height}%`} rx={1.5} />
        })}
      </pattern>
      <rect width="100%" height="100%" fill={`url(#${id})`} />
    </svg>
  )
}

/** Connects the waveform library with `createWaveform`. */
function openWaveView(container: HTMLElement, events: WaveEvents): WaveView {
  // Read when the view opens, because the canvas cannot resolve CSS variables; a view that is
  // already open keeps its colours if the variables change.
  const colours = getComputedStyle(container)
  const view = WaveSurfer.create({
    container,
    height: 'auto',
    barWidth: 3,
    barGap: 2,
    barRadius: 2,
    normalize: true,
    waveColor: colours.getPropertyValue('--edge'),
    progressColor: colours.getPropertyValue('--ink'),
    cursorColor: colours.getPropertyValue('--ink'),
    cursorWidth: 2,
    dragToSeek: true,
    hideScrollbar: true,
  })
  view.on('ready', events.ready)
  view.on('timeupdate', events.time)
  view.on('play', events.play)
  view.on('pause', events.pause)
  view.on('finish', events.finish)
  view.on('error', events.error)
  return {
    // `readSound` yields an address or bytes, and the library has a method for each.
    load: sound => (typeof sound === 'string' ? view.load(sound) : view.loadBlob(sound)),
    playPause: () => view.playPause(),
    pause: () => view.pause(),
    setTime: seconds => view.setTime(seconds),
    destroy: () => view.destroy(),
  }
}

/** Plays a sound of the user's library. */
export function VoiceReferencePlayer({ id }: { id: string }) {
  // The id is stored with the URL so that a result can be matched to the current prop. Right after
  // a change of `id` the old entry no longer fits, and the player shows loading instead of the
  // previous voice.
  const [found, setFound] = useState<{ id: string; url?: string }>()
  useEffect(() => {
    let current = true
    cloudApi.media(id).then(
      ({ url }) => current && setFound({ id, url }),
      () => current && setFound({ id }),
    )
    return () => {
      // Answers that arrive after a change of id or an unmount are dropped, so a slow earlier
      // request cannot overwrite a later one.
      current = false
    }
  }, [id])
  return found?.id === id ? (
    <WaveformPlayer source={found.url} />
  ) : (
    <WaveformPlayer source={undefined} missing="loading" />
  )
}

/** Plays the sound source of a creation: an audio file, or the sound track of a video. */
export function SourceAudioPreview({ source, kind }: { source: string | undefined; kind: string }) {
  // A sound gets the waveform, which shows loading until its address is there. For other kinds an
  // audio element plays the sound track; it pauses the other players by `takeTurn`, and reports an
  // error only once there is an address.
  if (isSound(kind)) return <WaveformPlayer source={source} missing="loading" />
  return (
    // biome-ignore lint/a11y/useMediaCaption: the user's own sounds have no captions
    <audio
      controls
      preload="metadata"
      src={source}
      aria-label="声音来源试听"
      onPlay={({ currentTarget }) => takeTurn(currentTarget)}
      onError={() => source && toast.error('声音来源暂时无法播放，请重新打开预览')}
    />
  )
}
