/*
 * Checks with a faked clock that a find lying in the future doesn't count.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { wasJustFound } from './just-found.ts'

afterEach(() => void vi.useRealTimers())

test('a clock that is set back after an order was found keeps no press from ordering', () => {
  vi.useFakeTimers({ now: 3_600_000 })
  const foundAt = Date.now()
  expect(wasJustFound(foundAt)).toBe(true)
  // Now 3,600,000 is still greater than 0 - 2000, so only the comparison with the present time can
  // answer false.
  vi.setSystemTime(0)
  expect(wasJustFound(foundAt)).toBe(false)
})
