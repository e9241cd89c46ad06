/*
 * Checks the date and figure rules against fixed inputs; the current time is passed in, so the
 * results don't depend on the day of the run.
 */
import { expect, test } from 'vitest'
import { formatReportValue, lastDaysRange, periodChange, pickDay } from './rules.ts'

test('ranges are days of the calendar', () => {
  // Months count from 0, so this is the afternoon of 1 March 2025, and the day before it is 28
  // February.
  const now = new Date(2025, 2, 1, 15)
  expect(lastDaysRange(1, 1, now)).toEqual({ from: new Date(2025, 1, 28), to: new Date(2025, 1, 28) })
  expect(lastDaysRange(7, 0, now)).toEqual({ from: new Date(2025, 1, 23), to: new Date(2025, 2, 1) })
})

test('two days make the same range in either order', () => {
  const [early, late] = [new Date(2025, 0, 3), new Date(2025, 0, 9)]
  expect(pickDay(null, late)).toEqual({ begun: late, range: null })
  expect(pickDay(late, early).range).toEqual({ from: early, to: late })
  expect(pickDay(early, late).range).toEqual({ from: early, to: late })
})

test('figures and their change', () => {
  // 12 against 10 is a fifth more; a previous value of 0 allows no percentage and gives a dash.
  expect([periodChange(12, 10), periodChange(1, 3), periodChange(5, 5), periodChange(5, 0)]).toEqual([
    '+20%',
    '-66.67%',
    '+0%',
    '—',
  ])
  expect([
    formatReportValue('opened_rate', 12.5),
    formatReportValue('reply', 8),
    formatReportValue('total_count', undefined),
  ]).toEqual(['12.5%', '8 秒', '0'])
})
