/*
 * Pins that `displayVersion` drops only a final zero patch number, keeps a prerelease whole, and
 * throws for text outside its strict pattern.
 */
import { expect, test } from 'vitest'
import { displayVersion } from './version.ts'

test.each([
  ['2.4.0', 'V2.4'],
  ['2.0.0', 'V2.0'],
  ['2.4.1', 'V2.4.1'],
  ['2.0.10', 'V2.0.10'],
  ['1.4.0-rc.1', 'V1.4.0-rc.1'],
])('%s is shown as %s', (version, shown) => {
  expect(displayVersion(version)).toBe(shown)
})

test.each(['2.4', 'v2.4.0', '2.04.0', '2.4.0-', '2.4.0 '])('%j is no version', version => {
  expect(() => displayVersion(version)).toThrow('客户端版本号无效')
})
