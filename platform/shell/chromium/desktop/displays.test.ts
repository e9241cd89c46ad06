import { expect, onTestFinished, test, vi } from 'vitest'
import type { Browser } from '../browser/launch.ts'
import { createDisplays } from './displays.ts'

test('displays are watched only while somebody listens: the browser may have ended since', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const browser = vi.fn(async () => ({ send: async () => ({ screenInfos: [] }) }) as unknown as Browser)
  const stop = createDisplays({ canPoint: false, browser }).onDisplays(() => {})
  await vi.advanceTimersByTimeAsync(4000)
  expect(browser).toHaveBeenCalledTimes(2)
  stop()
  await vi.advanceTimersByTimeAsync(4000)
  expect(browser).toHaveBeenCalledTimes(2)
})
