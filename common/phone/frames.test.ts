/*
 * Pins down which paths a request may name and which base64 texts a frame may carry, mostly at the
 * edges of both rules.
 */
import { expect, it } from 'vitest'
import { CHUNK, frameBytes, MAX_PATH, validPath } from './frames.ts'

// '/helper/' has 8 characters, so MAX_PATH - 8 more reach the limit exactly. Only the part before
// "?" is decoded, hence '%zz' passes behind it.
it.each([
  ['/helper/', true],
  ['/helper/api/session.list?path=/../%zz//', true],
  [`/helper/${'a'.repeat(MAX_PATH - 8)}`, true],
  [`/helper/${'a'.repeat(MAX_PATH - 7)}`, false],
  ['/helper', false],
  ['/other/', false],
  ['/helper//127.0.0.1/', false],
  ['/helper/%2f127.0.0.1/', false],
  ['/helper/a/%2e%2e%2f%2e%2e', false],
  ['/helper/./a', false],
  ['/helper/%5c', false],
  ['/helper/?\\', false],
  ['/helper/%09', false],
  ['/helper/%zz', false],
])('the path %.40s may be asked for: %s', (path, may) => expect(validPath(path)).toBe(may))

it('reads bytes in their one spelling only, and no more than fit a frame', () => {
  const most = Buffer.alloc(CHUNK, 7)
  expect(most.equals(frameBytes(most.toString('base64')))).toBe(true)
  expect(frameBytes('')).toHaveLength(0)
  const more = Buffer.alloc(CHUNK + 1).toString('base64')
  // 'YR==' decodes to the same byte as 'YQ==', but encoding that byte gives 'YQ=='.
  for (const data of [more, 'YQ', 'YR==', 'YWJj\n', 'YW_j', null])
    expect(() => frameBytes(data)).toThrow('实时消息正文无效')
})
