/*
 * Checks the calendar's date arithmetic at month ends, leap days and week borders.
 */
import { expect, test } from 'vitest'
import { monthGrid, shiftAnchor, weekOf } from './days.ts'

// February 2027 starts on a Monday and fills four weeks; March 2026 starts on a Sunday, so 6 + 31
// days need six.
test.each([
  ['2027-02-10', 28, '2027-02-01', '2027-02-28'],
  ['2026-12-27', 35, '2026-11-30', '2027-01-03'],
  ['2026-03-31', 42, '2026-02-23', '2026-04-05'],
])('the month of %s is drawn in %i days', (day, length, first, last) => {
  const days = monthGrid(day)
  expect([new Set(days).size, days[0], days.at(-1)]).toEqual([length, first, last])
})

// Month steps land on the 1st, so January 31 can't overflow into March.
test.each([
  ['2026-01-31', 'month', 1, '2026-02-01'],
  ['2026-01-31', 'month', -2, '2025-11-01'],
  ['2026-01-31', 'week', -1, '2026-01-24'],
  ['2024-02-28', 'day', 1, '2024-02-29'],
] as const)('from %s by one %s × %i', (day, span, steps, there) => {
  expect(shiftAnchor(day, span, steps)).toBe(there)
})

test('a week begins on Monday', () => {
  expect(weekOf('2026-03-01')).toEqual(weekOf('2026-02-23'))
})
