/** The part of a video element that is used here. */
export type Player = Pick<
  HTMLVideoElement,
  | 'currentTime'
  | 'duration'
  | 'paused'
  | 'ended'
  | 'seeking'
  | 'readyState'
  | 'muted'
  | 'playbackRate'
  | 'play'
  | 'pause'
  | 'addEventListener'
  | 'removeEventListener'
>

/**
 * Below this `readyState` a player has no data beyond its current position, so `follow` leaves the
 * reference alone.
 */
const HAS_FUTURE_DATA = 3

/**
 * Synchronises two video players: the result leads, the muted reference follows. It starts disabled. Pauses, seeks and
 * rate changes from here fire the same events as the user's, so they are recorded and ignored when their event arrives.
 */
export function syncComparisonPlayers(
  reference: Player,
  result: Player,
  onPlayingChange: (playing: boolean) => void,
  onFailure: () => void,
  now: () => number = () => performance.now(),
) {
  const players = [reference, result]
  const mutedBefore = reference.muted
  let enabled = false
  let destroyed = false
  /** Both players should be playing, though one may still be buffering. */
  let wanted = false
  /** Cancel counter: a start under a lower count is ignored when its `play()` resolves. */
  let start = 0
  // Lets the very first jump through, whatever the clock says.
  let jumpedAt = Number.NEGATIVE_INFINITY
  const waiting = new Set<Player>()
  // Pauses are counted because several of their events may be outstanding; for seeks and rates
  // only the latest value is kept.
  const ownPauses = new Map<Player, number>()
  const ownSeeks = new Map<Player, number>()
  const ownRates = new Map<Player, number>()

  const otherThan = (player: Player) => (player === result ? reference : result)
  // A duration is NaN until the metadata is loaded; it then counts as unlimited. With 10 and 8
  // seconds the result is 8.
  const commonEnd = () =>
    Math.min(...players.map(({ duration }) => (duration > 0 ? duration : Number.POSITIVE_INFINITY)))

  function seek(player: Player, time: number) {
    ownSeeks.set(player, time)
    player.currentTime = time
  }
  function align(time: number) {
    const target = Math.max(0, Math.min(time, commonEnd()))
    // Differences up to 0.06 s are left alone, which spares both players a needless seek.
    for (const player of players) if (Math.abs(player.currentTime - target) > 0.06) seek(player, target)
  }
  function setRate(player: Player, rate: number) {
    // Setting an equal rate fires no event, so its record would be left over for a later change.
    if (Math.abs(player.playbackRate - rate) <= 0.001) return
    ownRates.set(player, rate)
    player.playbackRate = rate
  }

  function pauseBoth() {
    // Raised even if both are paused already, to cancel a start whose `play()` is still pending.
    start++
    for (const player of players) {
      // A paused player fires no `pause` event; counting one would swallow the user's next pause.
      if (player.paused) continue
      ownPauses.set(player, (ownPauses.get(player) ?? 0) + 1)
      player.pause()
    }
  }
  function stop() {
    wanted = false
    pauseBoth()
    onPlayingChange(false)
  }
  function fail() {
    stop()
    onFailure()
  }
  async function tryStart() {
    if (!enabled || !wanted || destroyed || waiting.size > 0) return
    const own = start
    try {
      // Pausing rejects a pending `play()`. The count has changed by then, so that rejection isn't
      // reported as a failure.
      await Promise.all(players.filter(({ paused }) => paused).map(player => player.play()))
      if (own === start && wanted) onPlayingChange(true)
    } catch {
      if (own === start) fail()
    }
  }
  function startFrom(player: Player) {
    if (!enabled || destroyed) return
    // The `play` events of players started from here come back to this function; `wanted` is true
    // by then, so they don't align again. With a common end of 8, a start at 7.96 counts as over
    // and begins at 0.
    if (!wanted) {
      const isOver = player.ended || player.currentTime >= commonEnd() - 0.05
      align(isOver ? 0 : player.currentTime)
      for (const each of players) setRate(each, player.playbackRate)
    }
    wanted = true
    void tryStart()
  }

  /** Corrects the drift of the reference: by its playback rate while it is small, by seeking when it is large. */
  function follow() {
    if (waiting.size > 0 || players.some(({ seeking }) => seeking) || reference.readyState < HAS_FUTURE_DATA) return
    const drift = result.currentTime - reference.currentTime
    if (Math.abs(drift) > 1.5 && now() - jumpedAt > 2000) {
      jumpedAt = now()
      seek(reference, result.currentTime)
    } else {
      // If the result plays at rate 2 and is 0.3 s ahead, the reference gets 2.2 until the drift
      // is 0.18 s or less.
      const pull = drift > 0.18 ? 1.1 : drift < -0.18 ? 0.9 : 1
      setRate(reference, result.playbackRate * pull)
    }
  }

  const onReady = (player: Player) => {
    waiting.delete(player)
    void tryStart()
  }
  const answers: Partial<Record<keyof HTMLMediaElementEventMap, (player: Player) => void>> = {
    play: startFrom,
    pause(player) {
      const own = ownPauses.get(player) ?? 0
      if (own > 0) ownPauses.set(player, own - 1)
      else if (wanted) stop()
    },
    // A position within 0.12 s of the recorded target is our own seek. Any other is the user's:
    // both players go there, but not past the common end, so 9.5 becomes 8 for a shorter video of
    // 8 s. Setting `jumpedAt` holds back a jump by `follow` for two seconds.
    seeking(player) {
      const target = ownSeeks.get(player)
      if (target !== undefined && Math.abs(player.currentTime - target) <= 0.12) return
      ownSeeks.delete(player)
      jumpedAt = now()
      align(player.currentTime)
    },
    seeked: player => void ownSeeks.delete(player),
    ratechange(player) {
      const own = ownRates.get(player)
      ownRates.delete(player)
      if (own === undefined || Math.abs(player.playbackRate - own) > 0.001)
        setRate(otherThan(player), player.playbackRate)
    },
    // Muting fires this event once more; the check ends the round.
    volumechange() {
      if (!reference.muted) reference.muted = true
    },
    timeupdate(player) {
      if (!wanted) return
      // Either player can reach the end, but only the result triggers corrections, as the
      // reference is the one being corrected.
      if (player.currentTime >= commonEnd() - 0.02) {
        align(commonEnd())
        stop()
      } else if (player === result) follow()
    },
    ended: stop,
    waiting(player) {
      waiting.add(player)
      // `wanted` is kept, so `onReady` can resume both once neither is waiting.
      pauseBoth()
      onPlayingChange(wanted)
    },
    canplay: onReady,
    playing: onReady,
    error: fail,
  }
  const subscriptions = players.flatMap(player =>
    Object.entries(answers).map(([name, answer]) => {
      const listener = () => enabled && answer(player)
      player.addEventListener(name, listener)
      return () => player.removeEventListener(name, listener)
    }),
  )

  return {
    play: () => startFrom(result),
    pause: stop,
    replay() {
      // Clears `wanted`, without which `startFrom` would skip copying the rate.
      stop()
      align(0)
      startFrom(result)
    },
    /** While disabled, each player is controlled alone. */
    setEnabled(on: boolean) {
      // Repeating the same state must not stop a running playback.
      if (on !== enabled) {
        stop()
        for (const memory of [waiting, ownPauses, ownSeeks, ownRates]) memory.clear()
        enabled = on
        reference.muted = on || mutedBefore
        if (on) align(result.currentTime)
      }
      setRate(reference, result.playbackRate)
    },
    /** Unsubscribes and restores the reference's sound. */
    destroy() {
      destroyed = true
      stop()
      // Must precede the restoring of the sound, or the `volumechange` answer could mute the
      // reference again.
      for (const unsubscribe of subscriptions) unsubscribe()
      reference.muted = mutedBefore
    },
  }
}
