import type { MediaLink } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import type { HeartfeltOptions } from '#common/heartfelt/options.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { takeTurn } from '#ui/kit/parts/player/playback.ts'
import { createStore } from '#ui/kit/store.ts'

/** Nearer to the end than this (s), playback restarts from the beginning. */
const END = 0.05

const still = { playing: false, wanted: false, auditioning: false }

type Needs = {
  /** The present settings. */
  read(): Pick<HeartfeltOptions, 'musicId' | 'music_start' | 'volume' | 'duration'>
  media(id: string): Promise<Pick<MediaLink, 'url'>>
  /** The audio element for the music. */
  music: HTMLAudioElement
}

/** Plays the video on the stage: the finished one, or the clip with the chosen music. */
export function createPlayback({ read, media, music }: Needs) {
  const store = createStore({
    ...still,
    /** Seconds. */
    position: 0,
    /** The subtitles can be moved: the stage shows the clip with them, and not the finished video. */
    editing: false,
  })
  let stage: { film: HTMLVideoElement; finished: boolean } | undefined
  /** Cancel counter: what was started under a lower count is dropped. */
  let turn = 0

  function stop() {
    turn++
    stage?.film.pause()
    music.pause()
    store.set(still)
  }
  const player = { pause: stop }
  music.onended = () => store.set({ auditioning: false })

  /** The chosen track, ready to play from there at the video's volume; undefined when it was cancelled meanwhile. */
  async function readyMusic(from: number): Promise<HTMLAudioElement | undefined> {
    const mine = turn
    const { musicId, volume } = read()
    const { url } = await media(musicId)
    if (mine !== turn) return undefined
    if (music.src !== url) music.src = url
    music.volume = volume
    music.currentTime = from
    return music
  }

  function follow() {
    if (!stage || !store.read().playing) return
    const { currentTime, ended } = stage.film
    const { duration } = read()
    store.set({ position: Math.min(currentTime, duration) })
    if (ended || currentTime >= duration) stop()
  }
  /** `timeupdate` comes only four times a second, too rarely for the change to the second screen. */
  function followClosely(mine: number) {
    if (mine !== turn) return
    follow()
    requestAnimationFrame(() => followClosely(mine))
  }

  /** Starts playback. A video that hasn't loaded yet is started by `load`. */
  async function begin() {
    if (!stage?.film.isConnected) return
    const mine = turn
    const { film, finished } = stage
    const { musicId, music_start } = read()
    try {
      if (!finished && musicId) await (await readyMusic(music_start + store.read().position))?.play()
    } catch {
      if (mine === turn) toast.error('当前配乐无法试听')
    }
    if (mine !== turn) return
    try {
      await film.play()
      if (mine !== turn) return
      store.set({ playing: true, wanted: false })
      followClosely(mine)
    } catch {
      // A video that was removed from the stage can't start; its successor does.
      if (mine !== turn || !film.isConnected) return
      stop()
      toast.error('视频暂时无法播放')
    }
  }

  function show(position: number) {
    if (stage) stage.film.currentTime = position
    store.set({ position })
  }

  return {
    store,
    stop,
    follow,
    seek(position: number): void {
      stop()
      show(position)
    },
    edit: (editing: boolean) => store.read().editing !== editing && store.set({ editing }),

    /** Another video has loaded on the stage. Playback goes on with it. */
    load(film: HTMLVideoElement, finished: boolean): void {
      const { playing, wanted } = store.read()
      const goesOn = playing || wanted
      if (goesOn) stop()
      stage = { film, finished }
      store.set({ position: 0, wanted: goesOn })
      if (goesOn) void begin()
    },

    /** `finished`: there is a finished video. While the subtitles are edited, the stage shows the clip instead. */
    async toggle(finished: boolean): Promise<void> {
      const { playing, wanted, editing, position } = store.read()
      stop()
      if (playing || wanted) return
      takeTurn(player)
      store.set({ wanted: true, editing: false })
      // The stage loads the finished video, which then begins.
      if (finished && editing) return
      if (position > read().duration - END) show(0)
      await begin()
    },

    /** Plays the track that was just chosen. */
    async audition(from: number): Promise<void> {
      stop()
      takeTurn(player)
      const mine = turn
      const ready = await readyMusic(from).catch(error => {
        if (mine === turn) toast.error(cleanBridgeError(error, '音乐试听失败'))
      })
      if (!ready) return
      store.set({ auditioning: true })
      ready.play().catch(() => mine === turn && store.set({ auditioning: false }))
    },
    setVolume(volume: number): void {
      music.volume = volume
    },

    close(): void {
      stop()
      music.removeAttribute('src')
      music.load()
    },
  }
}
