import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { takeTurn } from '#ui/kit/parts/player/playback.ts'
import { createStore } from '#ui/kit/store.ts'

/** The part of an audio element that is used here. */
type SamplePlayer = Pick<HTMLAudioElement, 'play' | 'pause' | 'paused' | 'currentTime'> & {
  onplay: unknown
  onpause: unknown
  onended: unknown
}

type Needs = {
  media(id: string): Promise<{ url: string }>
  read(address: string): Promise<Blob | string>
  /** Creates a player for the sound; `release` frees both. */
  open(sound: Blob | string): { player: SamplePlayer; release(): void }
}

/** The ids of the playing voice and of the one whose sample is loading. */
const quiet = { playing: '', loading: '' }

/** Plays voice samples; a new one cancels the previous one. `failed` is the message for unknown errors. */
export function createVoiceSample({ media, read, open }: Needs, failed = '声音试听失败，请重试') {
  const store = createStore(quiet)
  let sample: { voiceId: string; player: SamplePlayer; release(): void } | undefined
  let newest = 0

  function stop() {
    newest++
    sample?.release()
    sample = undefined
    store.set(quiet)
  }

  /** Returns false when loading has failed or was cancelled by another sample. */
  async function load(voiceId: string): Promise<boolean> {
    stop()
    const mine = newest
    store.set({ loading: voiceId })
    try {
      const { url } = await media(voiceId)
      const sound = await read(url)
      if (mine !== newest) return false
      const { player, release } = open(sound)
      player.onplay = () => store.set({ playing: voiceId })
      player.onpause = () => store.set({ playing: '' })
      player.onended = () => {
        player.currentTime = 0
      }
      sample = { voiceId, player, release }
      store.set({ loading: '' })
      return true
    } catch (error) {
      if (mine !== newest) return false
      stop()
      toast.error(cleanBridgeError(error, failed))
      return false
    }
  }

  const turn = { pause: stop }
  return {
    store,
    stop,
    /** Plays, pauses or resumes the sample of a voice. */
    async toggle(voiceId: string): Promise<void> {
      if (sample?.voiceId === voiceId && !sample.player.paused) return sample.player.pause()
      takeTurn(turn)
      if (sample?.voiceId !== voiceId && !(await load(voiceId))) return
      const started = sample
      await started?.player.play().catch(error => {
        if (started !== sample || error?.name === 'AbortError') return
        stop()
        toast.error(failed)
      })
    },
  }
}
