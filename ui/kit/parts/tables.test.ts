/*
 * Checks the rules of cell editing without rendering: which key saves or cancels, which drafts are
 * stored, and that a session ends once.
 */
import { expect, test } from 'vitest'
import { cellKey, startCellSession } from './tables.tsx'

const key = (name: string, more = {}) => ({ key: name, ctrlKey: false, metaKey: false, isComposing: false, ...more })

// Escape and Enter do nothing during composition, when they belong to the input method.
test.each([
  ['Escape', {}, false, 'cancel'],
  ['Enter', {}, false, undefined],
  ['Enter', { ctrlKey: true }, false, 'save'],
  ['Enter', { metaKey: true }, false, 'save'],
  ['Enter', {}, true, 'save'],
  ['Enter', { isComposing: true }, true, undefined],
  ['Escape', { isComposing: true }, false, undefined],
])('%s %o (numeric: %s) does %s', (name, more, numeric, does) => {
  expect(cellKey(key(name, more), numeric)).toBe(does)
})

// Number() turns blanks into 0 and 1e999 into Infinity, so both are dropped.
test.each([
  [false, '', ['']],
  [true, '2.5', ['2.5']],
  [true, '0', []],
  [true, '-3', []],
  [true, 'abc', []],
  [true, '  ', []],
  [true, '1e999', []],
])('numeric %s: the draft "%s" stores %o', (numeric, draft, expected) => {
  const stored: string[] = []
  startCellSession({ numeric }).end(draft, value => stored.push(value))
  expect(stored).toEqual(expected)
})

test('the first end wins', () => {
  const stored: string[] = []
  const store = (value: string) => void stored.push(value)
  const saved = startCellSession({ numeric: false })
  expect([saved.end('一', store), saved.end('二', store)]).toEqual([true, false])
  // Cancelling with null also ends the session, so the later 三 isn't stored.
  const givenUp = startCellSession({ numeric: false })
  givenUp.end(null, store)
  givenUp.end('三', store)
  expect(stored).toEqual(['一'])
})
