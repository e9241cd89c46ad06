/*
 * Checks that keepRows finds a row by its id on whichever page it has moved to.
 */
import { expect, test } from 'vitest'
import { keepRows } from './use-paged-list.ts'

test('rows that have moved stay what they were, and only a changed one is new', () => {
  // The first character is the id and the whole string the content, so 'c!' is row c with a
  // changed text.
  const pagesOf = (...pages: string[][]) => ({
    pageParams: pages.map((_, at) => at),
    pages: pages.map(rows => ({ items: rows.map(row => ({ id: row.charAt(0), data: { text: row } })) })),
  })
  const before = pagesOf(['a', 'b'], ['c', 'd'])
  const after = keepRows(before, pagesOf(['e', 'a'], ['b', 'c!'])) as typeof before
  const [a, b, c] = before.pages.flatMap(({ items }) => items)
  const rows = after.pages.flatMap(({ items }) => items)
  expect([rows[1] === a, rows[2] === b, rows[3] === c]).toEqual([true, true, false])
  expect(rows.map(({ data }) => data.text)).toEqual(['e', 'a', 'b', 'c!'])
})
