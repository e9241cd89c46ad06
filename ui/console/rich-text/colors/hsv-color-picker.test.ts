/*
 * Checks the conversion between hex and HSV in both directions, and how the picker's state follows
 * a value from outside.
 */
import { expect, test } from 'vitest'
import { channelsOf, followColor, hexToHsv, hsvToHex } from './hsv-color-picker.tsx'

test('colours and back', () => {
  const { h, s, v } = hexToHsv('E03E2D')
  expect([h, s, v].map(value => Number(value.toFixed(4)))).toEqual([5.6983, 0.7991, 0.8784])
  expect(hsvToHex(h, s, v)).toBe('e03e2d')
  expect([hsvToHex(360, 1, 1), hsvToHex(210, 0.5, 0.8), hsvToHex(120, 1, 1)]).toEqual(['ff0000', '6699cc', '00ff00'])
})

test('greys keep the hue, and half a colour changes nothing', () => {
  const state = { h: 210, s: 1, v: 1 }
  // Equal channels have no saturation, so the hue comes from the old state.
  expect(followColor(state, '7f7f7f').h).toBe(210)
  expect(followColor(state, '12')).toBe(state)
  // "12" is hexadecimal for 18; the missing pairs count as 0.
  expect(channelsOf('12')).toEqual([18, 0, 0])
})
