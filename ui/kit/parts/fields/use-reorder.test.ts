/*
 * Checks the order `movedTo` returns and when it returns null.
 */
import { expect, test } from 'vitest'
import { movedTo } from './use-reorder.ts'

test('what is fixed neither moves nor gives way', () => {
  const isFixed = (item: string) => item === 'a'
  expect(movedTo(['a', 'b', 'c', 'd'], 1, 3, isFixed)).toEqual(['a', 'c', 'd', 'b'])
  expect(movedTo(['a', 'b', 'c', 'd'], 3, 1, isFixed)).toEqual(['a', 'd', 'b', 'c'])
  // In turn: onto the fixed item, the fixed item itself, no move, past the end.
  for (const [from, to] of [
    [1, 0],
    [0, 2],
    [2, 2],
    [3, 4],
  ])
    expect(movedTo(['a', 'b', 'c', 'd'], from ?? 0, to ?? 0, isFixed)).toBeNull()
})
