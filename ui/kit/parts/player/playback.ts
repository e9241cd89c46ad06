type PlayerState = Pick<HTMLVideoElement, 'currentTime' | 'paused' | 'ended'>
type Position = { time: number; playing: boolean }

/**
 * Remembers the position of a video while its element is replaced, because its URL was renewed or because it moves
 * to another place. `link` identifies one element; its events count only once it has loaded the video's metadata.
 */
export function createPlaybackMemory(playing = false) {
  let position: Position = { time: 0, playing }
  let loaded: string | undefined

  return {
    /** Whether the user has switched the sound off. */
    muted: false,
    /** False for events of an element that is being replaced or hasn't loaded its video yet. */
    follows: (link: string) => loaded === link,
    remember(link: string, { currentTime, paused, ended }: PlayerState) {
      if (loaded === link) position = { time: currentTime, playing: !paused && !ended }
    },
    /** `play()` failed on this element; the next one starts playing by itself. */
    expectPlaying({ currentTime }: PlayerState) {
      position = { time: currentTime, playing: true }
    },
    /** The element has loaded its metadata. Returns the position to resume from. */
    begin(link: string, duration: number): Position {
      loaded = link
      return Number.isFinite(duration) ? { ...position, time: Math.min(position.time, duration) } : position
    },
    /** The element is about to be replaced. Returns a function that follows it again if it stays after all. */
    suspend(): () => void {
      const before = loaded
      loaded = undefined
      return () => {
        loaded ??= before
      }
    },
  }
}

/** The autoplay policy refused `play()`, or a pause interrupted it: the video's URL is fine. */
export const isPlayRefusal = (error: unknown) =>
  error instanceof Error && (error.name === 'NotAllowedError' || error.name === 'AbortError')

let current: { pause(): void } | undefined

/** Call it when a player starts to be heard: only one sounds at a time, so the previous one is paused. */
export function takeTurn(player: { pause(): void }): void {
  const before = current
  current = player
  if (before !== player) before?.pause()
}

/** Frees the file and stops the download of a video element that is being removed. */
export function releaseVideoElement(video: HTMLVideoElement): void {
  video.pause()
  video.removeAttribute('src')
  video.load()
}

/** For the clean-up of a `ref`: React also detaches refs of elements that stay, and attaches them again at once. */
export const releaseWhenGone = (video: HTMLVideoElement) =>
  queueMicrotask(() => video.isConnected || releaseVideoElement(video))

/** Seconds as a player shows them, such as "1:05". */
export function clockText(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.floor(seconds) : 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
