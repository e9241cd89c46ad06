type Player = Pick<HTMLVideoElement, 'currentTime' | 'paused' | 'ended'>
type Position = { time: number; playing: boolean }

/**
 * Where a video stands while the element that plays it is replaced, because its address was renewed or because it
 * moves to another place. `link` names one element; only what an element says after its video was found counts.
 */
export function createPlaybackMemory(playing = false) {
  let position: Position = { time: 0, playing }
  let loaded: string | undefined

  return {
    /** Whether events of this element tell about the video, and not about its end. */
    follows: (link: string) => loaded === link,
    remember(link: string, { currentTime, paused, ended }: Player) {
      if (loaded === link) position = { time: currentTime, playing: !paused && !ended }
    },
    /** Playing couldn't start here; the next element shall. */
    expectPlaying({ currentTime }: Player) {
      position = { time: currentTime, playing: true }
    },
    /** The element has found its video. Answers where to go on. */
    begin(link: string, duration: number): Position {
      loaded = link
      return Number.isFinite(duration) ? { ...position, time: Math.min(position.time, duration) } : position
    },
    /** The element is about to be replaced. Answers how to go on with it after all. */
    suspend(): () => void {
      const before = loaded
      loaded = undefined
      return () => {
        loaded ??= before
      }
    },
  }
}

/** The platform didn't let a video start, or it was stopped at once: there is nothing wrong with its address. */
export const isPlayRefusal = (error: unknown) =>
  error instanceof Error && (error.name === 'NotAllowedError' || error.name === 'AbortError')
