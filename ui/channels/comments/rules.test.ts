/*
 * Checks that dates survive the round trip through a date input, and which day is searched after
 * midnight.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { defaultCommentFilter, searchOf, startOfDay, toDateInputValue } from './rules.ts'

afterEach(() => void vi.useRealTimers())

it.each(['0002-03-01', '2026-12-27'])('a date field gets back the day %s, also while its year is typed', day => {
  expect(toDateInputValue(startOfDay(day) ?? 0)).toBe(day)
})

it('a window left open over midnight asks for the new day where no day is shown, and else for the one that is', () => {
  vi.useFakeTimers({ now: new Date('2026-12-27T23:59:00') })
  // Both filters start on the 27th. searchOf replaces the day for wx_video only, so notes keep the
  // 27th.
  const [videos, notes] = [defaultCommentFilter('wx_video'), defaultCommentFilter('xiaohongshu')]
  vi.setSystemTime(new Date('2026-12-28T08:00:00'))
  expect([videos, notes].map(filter => toDateInputValue(searchOf(filter).start))).toEqual(['2026-12-28', '2026-12-27'])
})
