/*
 * Checks the Beijing formatter with and without the time of day.
 */
import { expect, test } from 'vitest'
import { formatBeijingTime } from './dates.ts'

test('a time in China is the same on every computer', () => {
  expect([formatBeijingTime(0), formatBeijingTime(0, true)]).toEqual(['1970-01-01', '1970-01-01 08:00:00'])
  // One second before 2025 begins in Beijing; in UTC it is still 15:59:59.
  expect(formatBeijingTime(1_735_660_799, true)).toBe('2024-12-31 23:59:59')
})
