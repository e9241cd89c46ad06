/*
 * Checks how preview addresses turn into cache keys, which URL is shown for them, and what the
 * address memo keeps. The shared cache is emptied after each test, since the cases that resolve a
 * URL reuse the same key.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createAddressMemo } from '#ui/creation/media/pictures/picture-address.ts'
import {
  cachedTemplatePreviewUrl,
  resolveTemplatePreviewUrl,
  templatePreviewCacheKey,
  templatePreviewUrlCache,
} from './template-preview-urls.ts'

vi.stubGlobal('window', { dovrelDevelopment: { cloudApiBase: 'http://127.0.0.1:4000' } })
afterEach(() => {
  vi.useRealTimers()
  templatePreviewUrlCache.clear()
})

const host = 'https://cdn.example'

// A relative address ignores even a given hash, and an absolute one is replaced by it. Without a
// hash the signature is dropped from a published path, or from a poster URL that carries `sha256`;
// the last row has neither and keeps its whole query.
test.each([
  ['./covers/a.webp?v=1', 'hash', 'u:1:./covers/a.webp?v=1'],
  [`${host}/any.png?sign=1`, 'hash', 'u:1:hash'],
  [`${host}/media/cover-templates/a.png?sign=1`, undefined, `u:1:${host}/media/cover-templates/a.png`],
  [`${host}/v1/templates/t/preview/poster?sha256=b&sign=1`, undefined, `u:1:${host}/v1/templates/t/preview/poster:b`],
  [`${host}/v1/templates/t/preview/poster?sign=1`, undefined, `u:1:${host}/v1/templates/t/preview/poster?sign=1`],
])('the key of %s', (address, hash, key) => expect(templatePreviewCacheKey('u:1', address, hash)).toBe(key))

// Port 40001 begins with the same text as the development origin on port 4000, so a prefix
// comparison without the closing slash would wrongly accept it.
test.each([
  [`${host}/a.png`, 'kept', 'kept'],
  ['http://127.0.0.1:4000/a.png', 'kept', 'kept'],
  ['http://127.0.0.1:40001/a.png', 'http://127.0.0.1:40001/a.png', undefined],
  ['./a.png', './a.png', undefined],
])('%s is shown from %s, and after a minute still known as %s', async (url, shown, later) => {
  vi.useFakeTimers()
  const resolver = vi.fn(async () => ({ url: 'kept', cached: false }))
  const resolve = () => resolveTemplatePreviewUrl('key', { ownerId: 'u', url }, resolver)
  // Two calls at the same time must share one request to the resolver.
  expect(await Promise.all([resolve(), resolve()])).toEqual([shown, shown])
  expect(resolver).toHaveBeenCalledTimes(later ? 1 : 0)
  vi.advanceTimersByTime(60_000)
  expect(cachedTemplatePreviewUrl('key')).toBe(later)
})

test('a failure is not remembered, and the first key gives way to the newest', async () => {
  const memo = createAddressMemo(2)
  const found = (url: string) => async () => ({ url, lasting: true })
  await expect(memo.resolve('a', () => Promise.reject(new Error('lost')))).rejects.toThrow('lost')
  // With room for two keys, asking for `a` again doesn't renew its place: when `c` comes, `a` goes
  // and `b` stays.
  for (const key of 'abac') await memo.resolve(key, found(key))
  expect([...'abc'].map(memo.known)).toEqual([undefined, 'b', 'c'])
})
