/*
 * Checks with fake timers that a phase extends the time limit only if it comes later than the last
 * one accepted, and that an expired watchdog takes no more progress.
 */
import { expect, test, vi } from 'vitest'
import { createStartupWatchdog } from './watchdog.ts'

test('only a later phase gives the boot more time', () => {
  vi.useFakeTimers()
  const onTimeout = vi.fn()
  const watchdog = createStartupWatchdog({ onTimeout, idleMs: 100 })
  const after = (ms: number, phase: string) => {
    vi.advanceTimersByTime(ms)
    return watchdog.progress(phase)
  }
  // 'context' arrives at 180 ms and restarts the limit of 100, so the timeout is due at 280:
  // nothing at 279, one call a millisecond later.
  expect([after(90, 'brand'), after(90, 'model'), after(0, 'independent'), after(0, 'context')]).toEqual([
    true,
    false,
    false,
    true,
  ])
  vi.advanceTimersByTime(99)
  expect(onTimeout).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(onTimeout).toHaveBeenCalledOnce()
  expect(watchdog.progress('host')).toBe(false)
  vi.useRealTimers()
})
