/*
 * Calls `onTimeout` once if a starting host reports no new phase within the time limit. The clock
 * starts on creation, `progress` restarts it for a later phase, and `stop` ends it for good. The
 * timer functions can be replaced by the caller.
 */
import { type StartupPhase, startupPhases } from '#common/agent/channel.ts'

/** "independent" phases don't extend the time limit. */
const phases: readonly StartupPhase[] = startupPhases.filter(phase => phase !== 'independent')

export type StartupWatchdog = { progress(phase: unknown): boolean; stop(): void }

/** Ends a boot without progress; each new phase restarts the time limit. */
export function createStartupWatchdog(options: {
  onTimeout(): void
  idleMs?: number
  setTimer?: (run: () => void, ms: number) => unknown
  clearTimer?: (timer: unknown) => void
}): StartupWatchdog {
  const { onTimeout, idleMs = 120_000 } = options
  const setTimer = options.setTimer ?? setTimeout
  const clearTimer = options.clearTimer ?? (timer => clearTimeout(timer as NodeJS.Timeout))
  if (typeof onTimeout !== 'function' || !Number.isFinite(idleMs) || idleMs < 1) {
    throw new Error('Invalid startup watchdog')
  }
  // Below the first place, so that the first phase counts as progress.
  let last = -1
  let stopped = false
  let arming = 0
  let timer: unknown

  function arm() {
    const mine = ++arming
    clearTimer(timer)
    timer = setTimer(() => {
      // A replaced timer may still fire.
      if (stopped || mine !== arming) return
      // Set before the callback, so `progress` already answers false while the callback runs.
      stopped = true
      onTimeout()
    }, idleMs)
  }
  arm()
  return {
    progress(phase) {
      // Unknown and "independent" phases give -1, which is never above `last`. Phases may be
      // skipped, but an earlier one can't follow a later one.
      const place = phases.indexOf(phase as StartupPhase)
      if (stopped || place <= last) return false
      last = place
      arm()
      return true
    },
    stop() {
      stopped = true
      clearTimer(timer)
    },
  }
}
