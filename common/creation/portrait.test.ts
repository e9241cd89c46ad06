/*
 * Checks that portrait settings of any shape are repaired, that only complete and exact ones count
 * as normalized, and that requests may not contain them.
 */
import { expect, test } from 'vitest'
import {
  defaultPortraitConfig,
  isNormalizedPortraitConfig,
  portraitBeautyEnabled,
  restorePortraitConfig,
} from './portrait.ts'

test('portrait settings are whole whatever was stored, and none are sent', () => {
  const { preset: _, ...rest } = defaultPortraitConfig()
  for (const value of [undefined, [], 'x']) expect(restorePortraitConfig(value)).toEqual(defaultPortraitConfig())
  // Only `head` fits its control: -60 is below -50, '40' is text, and 'constructor' is no option.
  const odd = { head: -100, temperature: -60, smooth: '40', texture: 'constructor', more: 1 }
  const restored = restorePortraitConfig(odd)
  expect(restored).toMatchObject({ preset: 'none', head: -100, temperature: 0, smooth: 0, texture: 'none' })
  expect(
    [restored, rest, { ...restored, more: 1 }, { ...restored, head: 101 }, null].map(isNormalizedPortraitConfig),
  ).toEqual([...[true, false, false, false, false]])
  expect(portraitBeautyEnabled(true)).toBe(false)
})
