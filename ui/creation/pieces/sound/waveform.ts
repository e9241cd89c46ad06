import { takeTurn } from '#ui/kit/parts/player/playback.ts'
import { createStore } from '#ui/kit/store.ts'

/** A player that draws the waveform. */
export type WaveView = {
  load(sound: Blob | string): Promise<void>
  playPause(): Promise<void>
  pause(): void
  setTime(seconds: number): void
  destroy(): void
}

export type WaveEvents = {
  ready(duration: number): void
  time(seconds: number): void
  play(): void
  pause(): void
  finish(): void
  error(): void
}

type WaveformNeeds = {
  read(address: string): Promise<Blob | string>
  onPlay(): void
}

/** `ready`: the sound is decoded, and its length known. Times are in seconds. */
export type WaveformState = { playing: boolean; ready: boolean; time: number; duration: number; error: string }

const silent: WaveformState = { playing: false, ready: false, time: 0, duration: 0, error: '' }
const STEP = 5
export const NOT_LOADED = '配音声波加载失败，请重新打开此页面'

/** The time that a key seeks to; undefined for other keys. */
function seekTarget(key: string, { time, duration }: Pick<WaveformState, 'time' | 'duration'>) {
  const targets: Record<string, number> = {
    ArrowLeft: time - STEP,
    ArrowDown: time - STEP,
    ArrowRight: time + STEP,
    ArrowUp: time + STEP,
    Home: 0,
    End: duration,
  }
  const target = targets[key]
  return target === undefined ? undefined : Math.min(duration, Math.max(0, target))
}

/** The ticks of the time scale, as fractions of the length. */
export const scaleOf = (duration: number) => (duration >= 4 ? [0, 0.25, 0.5, 0.75, 1] : [0, 1])

/** The controller of a waveform player. */
export function createWaveform({ read, onPlay }: WaveformNeeds) {
  const store = createStore(silent)
  let view: WaveView | undefined

  const player = { pause: () => view?.pause() }
  const seek = (time: number) => {
    view?.setTime(time)
    store.set({ time })
  }

  return {
    store,
    pause: player.pause,
    /** Loads a sound. Returns a function that closes it: later events of its view are ignored. */
    open(address: string, openView: (events: WaveEvents) => WaveView): () => void {
      let current = true
      const heard =
        <Values extends unknown[]>(react: (...values: Values) => void) =>
        (...values: Values) => {
          if (current) react(...values)
        }
      const fail = heard(() => {
        own.pause()
        store.set({ playing: false, ready: false, error: NOT_LOADED })
      })
      const own = openView({
        ready: heard(duration => store.set({ ready: true, duration })),
        time: heard(time => store.set({ time })),
        play: heard(() => {
          takeTurn(player)
          store.set({ playing: true })
          onPlay()
        }),
        pause: heard(() => store.set({ playing: false })),
        finish: heard(() => {
          seek(0)
          store.set({ playing: false })
        }),
        error: fail,
      })
      view = own
      read(address).then(
        heard(sound => void own.load(sound).catch(fail)),
        fail,
      )
      return () => {
        current = false
        view = undefined
        own.destroy()
        store.set(silent)
      }
    },
    async toggle() {
      const pressed = view
      store.set({ error: '' })
      await pressed?.playPause().catch(() => {
        if (view === pressed) store.set({ error: '配音播放失败，请重试' })
      })
    },
    /** Seeks by keyboard. Returns whether the key was handled. */
    press(key: string): boolean {
      const { ready, ...now } = store.read()
      const target = ready ? seekTarget(key, now) : undefined
      if (target === undefined) return false
      seek(target)
      return true
    },
  }
}
