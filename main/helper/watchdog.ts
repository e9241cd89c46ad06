import { type StartupPhase, startupPhases } from '#common/agent/channel.ts'

/** "independent" is reported, too, but gives the boot no more time. */
const phases: readonly StartupPhase[] = startupPhases.filter(phase => phase !== 'independent')

export type StartupWatchdog = { progress(phase: unknown): boolean; stop(): void }

/** Ends a boot that has stood still for too long; each new phase gives it the whole time again. */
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
  let last = -1
  let stopped = false
  let arming = 0
  let timer: unknown

  function arm() {
    const mine = ++arming
    clearTimer(timer)
    timer = setTimer(() => {
      // A timer that was replaced may still come.
      if (stopped || mine !== arming) return
      stopped = true
      onTimeout()
    }, idleMs)
  }
  arm()
  return {
    progress(phase) {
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
