/*
 * Checks deepEqual on pairs of values in both directions, since it walks the members of its first
 * argument only and could answer differently when they are swapped.
 */
import { expect, test } from 'vitest'
import { deepEqual } from './deep-equal.ts'

test.each<[same: boolean, a: unknown, b: unknown]>([
  [true, null, undefined],
  [false, null, 0],
  [true, { a: 1, b: [{ c: null }] }, { b: [{ c: undefined }], a: 1 }],
  [false, { a: undefined }, {}],
  [false, { b: ['x', 'y'] }, { b: ['y', 'x'] }],
  [false, [1], { 0: 1 }],
  [false, { constructor: 1 }, { a: 1 }],
  [false, { toString: undefined }, { a: undefined }],
])('the same is %s for %o and %o', (same, a, b) => {
  expect(deepEqual(a, b)).toBe(same)
  expect(deepEqual(b, a)).toBe(same)
})
