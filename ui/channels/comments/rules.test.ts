import { expect, it } from 'vitest'
import { startOfDay, toDateInputValue } from './rules.ts'

it.each(['0002-03-01', '2026-12-27'])('a date field gets back the day %s, also while its year is typed', day => {
  expect(toDateInputValue(startOfDay(day) ?? 0)).toBe(day)
})
