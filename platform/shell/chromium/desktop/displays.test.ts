/*
 * Counts with fake timers how often the display watcher asks for the browser, before and after its
 * only listener leaves.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Browser } from '../browser/launch.ts'
import { createDisplays } from './displays.ts'

test('displays are watched only while somebody listens: the browser may have ended since', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const main = vi.fn(async () => ({ send: async () => ({ screenInfos: [] }) }) as unknown as Browser)
  const stop = createDisplays({ main, firstBounds: async () => null }).onDisplays(() => {})
  await vi.advanceTimersByTimeAsync(4000)
  // With a look every 1500 ms, 4000 ms hold two: at 1500 and at 3000.
  expect(main).toHaveBeenCalledTimes(2)
  stop()
  await vi.advanceTimersByTimeAsync(4000)
  expect(main).toHaveBeenCalledTimes(2)
})
