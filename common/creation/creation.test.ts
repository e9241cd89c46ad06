/*
 * Checks `deepEqual` with a table of value pairs, and the repair and validation of portrait
 * settings with stored values that are missing, malformed or out of range.
 */
import { expect, test } from 'vitest'
import { deepEqual } from './deep-equal.ts'
import {
  defaultPortraitConfig,
  isNormalizedPortraitConfig,
  portraitBeautyEnabled,
  restorePortraitConfig,
} from './portrait.ts'

// Null and undefined are equal as values, but a key that holds undefined differs from an absent
// key. The `constructor` and `toString` rows fail if inherited members are mistaken for own keys.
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
  // Swapping the arguments catches a comparison that looks only at the first value's keys.
  expect(deepEqual(b, a)).toBe(same)
})

test('portrait settings are whole whatever was stored, and none are sent', () => {
  const { preset: _, ...rest } = defaultPortraitConfig()
  for (const value of [undefined, [], 'x']) expect(restorePortraitConfig(value)).toEqual(defaultPortraitConfig())
  const odd = { head: -100, temperature: -60, smooth: '40', texture: 'constructor', more: 1 }
  const restored = restorePortraitConfig(odd)
  expect(restored).toMatchObject({ preset: 'none', head: -100, temperature: 0, smooth: 0, texture: 'none' })
  expect(
    [restored, rest, { ...restored, more: 1 }, { ...restored, head: 101 }, null].map(isNormalizedPortraitConfig),
  ).toEqual([...[true, false, false, false, false]])
  expect(portraitBeautyEnabled(true)).toBe(false)
})
