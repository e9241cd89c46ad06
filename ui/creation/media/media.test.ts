/*
 * Pins down, with fakes for the bridge, the cloud and the clock, in which order the sources of a
 * medium are tried, when a followed address is read again, and how chosen brand images become
 * files or a refusal. The first two tests are sequences over shared mocks: a one-off rejection
 * hits the next call of that mock, and call counts run on until they are cleared, so their steps
 * can't be reordered freely.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BrandAsset } from '#common/creation/media.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { brandImageFiles } from './brand-image-files.ts'
import { followAssetAddress, resolveArtifactUrl, resolveAssetMedia } from './media-url.ts'

// The fake clock also drives Date.now, so minutes of waiting can be stepped through exactly.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('copies on this machine come before the cloud, which is not asked for what has expired', async () => {
  // Builds a bridge call that answers the same copies whatever ids it is asked for, so the code
  // under test has to pick the one with the matching id.
  const copies = (...ids: string[]) => vi.fn(async () => ids.map(id => ({ id, path: '', url: `local ${id}` })))
  const fetchMedia = vi.fn(async (id: string) => ({ asset: {} as never, url: `cloud ${id}` }))
  const bridge = { getProjectMedia: copies('a'), getSavedArtifacts: copies('a', 'b') }
  const find = (id: string, expiresAt?: number) => resolveAssetMedia({ id, expiresAt }, 'u', bridge, fetchMedia)
  // The 1 is an expiry long past, yet a local copy is still served, and without an expiry of its
  // own.
  expect(await find('a', 1)).toEqual({ url: 'local a', expires_at: null })
  expect((await find('b')).url).toBe('local b')
  expect((await find('c')).url).toBe('cloud c')
  // The look-up of c above did reach the cloud; without clearing, the check that an expired c
  // stays off the network would fail.
  fetchMedia.mockClear()
  await expect(find('c', 1)).rejects.toMatchObject({ status: 410 })
  expect(fetchMedia).not.toHaveBeenCalled()
  // The first source fails once. Since a is in the saved artifacts too, the error is swallowed and
  // the second source answers.
  bridge.getProjectMedia.mockRejectedValueOnce(new Error('damaged'))
  expect((await find('a')).url).toBe('local a')

  const getPreviewMedia = vi.fn(async () => ({ url: 'preview', cached: true }))
  const watch = (id: string) =>
    resolveArtifactUrl({ id, expiresAt: 1 }, 'u', { ...bridge, getPreviewMedia }, fetchMedia)
  // Both ids count as expired here: b is found among the saved copies, while c has none and comes
  // from the preview.
  expect([(await watch('b')).url, (await watch('c')).url]).toEqual(['local b', 'preview'])
  // A failed preview is dropped as well, so what surfaces is the 410 for the expiry and not the
  // preview's own message.
  getPreviewMedia.mockRejectedValueOnce(new Error('预览文件未能缓存'))
  await expect(watch('c')).rejects.toMatchObject({ status: 410 })
})

test('an address is renewed while somebody looks, kept in trouble, and withdrawn when the asset is gone', async () => {
  let visible = true
  const read = vi.fn(async () => ({ url: 'a' }))
  const publish = vi.fn()
  const follow = (renews: boolean) => followAssetAddress({ read, publish, renews, visible: () => visible })
  const address = follow(true)
  // After 59 seconds a renewal is still ignored, so only the initial read counts; one second
  // later, at 60, it goes through.
  await vi.advanceTimersByTimeAsync(59_000)
  address.renew()
  expect(read).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1000)
  address.renew()
  await vi.advanceTimersByTimeAsync(0)
  expect(read).toHaveBeenCalledTimes(2)
  // The timed read within the next 180 seconds takes this rejection. A 503 says nothing about the
  // asset, so the last published address stays a.
  read.mockRejectedValueOnce(new CloudCallError({ status: 503, message: '' }))
  await vi.advanceTimersByTimeAsync(180_000)
  expect(read).toHaveBeenCalledTimes(3)
  expect(publish.mock.lastCall).toEqual(['a'])
  // While hidden, 240 seconds pass without a read, though 180 were enough for one before.
  visible = false
  await vi.advanceTimersByTimeAsync(240_000)
  expect(read).toHaveBeenCalledTimes(3)
  visible = true
  // A 404 means that the asset is gone, so undefined is published in place of the old address.
  read.mockRejectedValueOnce(new CloudCallError({ status: 404, message: '' }))
  address.renew()
  await vi.advanceTimersByTimeAsync(0)
  expect(publish.mock.lastCall).toEqual([undefined])
  address.stop()
  read.mockClear()
  // Without renewal there is the one initial read: neither 500 seconds nor an explicit renew adds
  // another.
  const sound = follow(false)
  await vi.advanceTimersByTimeAsync(500_000)
  sound.renew()
  expect(read).toHaveBeenCalledTimes(1)
  sound.stop()
})

const hex = (digit: string) => digit.repeat(32)
const image = (more: Partial<BrandAsset> = {}): BrandAsset => ({
  id: hex('1'),
  asset_id: hex('2'),
  name: '门头.png',
  category: 'store',
  revision: 1,
  asset: { id: hex('2'), kind: 'brand_image' },
  ...more,
})

type Bridge = Parameters<typeof brandImageFiles>[1]['bridge']
const picture = { asset: { id: hex('2') }, url: '', cached: true, dataUrl: 'data:image/png;base64,aGk=' }

test('chosen brand images become files, those of an older program through the posters', async () => {
  const needs = {
    account: { ownerId: hex('a'), generation: 1 },
    accept: 'image/png',
    isCurrent: () => true,
    brandAssets: async () => ({ items: [image()] }),
  }
  // Entries of `more` are spread last, so a case can replace the format, the listing or the
  // currency check.
  const take = (bridge: Bridge, more = {}) => brandImageFiles([image()], { ...needs, bridge, ...more })
  const [file] = (await take({ getBrandImage: async () => picture })) ?? []
  expect([file?.name, file?.type, await file?.text()]).toEqual(['门头.png', 'image/png', 'hi'])

  const broken = async () => Promise.reject(new Error('读取失败'))
  // The direct read fails, but a poster stands in and still yields one file; without a poster the
  // same failure is thrown, as the table below shows.
  expect(await take({ getBrandImage: broken, poster: async () => picture })).toHaveLength(1)
  // An outdated request answers null instead of throwing, which is why the first call above needs
  // its fallback to an empty list.
  expect(await take({ getBrandImage: async () => picture }, { isCurrent: () => false })).toBeNull()

  const listing = (...items: BrandAsset[]) => ({ brandAssets: async () => ({ items }) })
  const unavailable = { asset: { id: hex('2'), kind: 'brand_image', available: false } } as const
  // Expected sentence, bridge, and overrides. The chosen image has revision 1, so a listing with
  // revision 2 or with no items counts as changed.
  const refused: [string, Bridge, object?][] = [
    ['请更新客户端后使用图片资料', {}],
    ['读取失败', { getBrandImage: broken }],
    ['图片读取失败，请重试', { getBrandImage: async () => null }],
    ['所选图片已变更，请刷新后重新选择', { getBrandImage: async () => picture }, listing(image({ revision: 2 }))],
    ['所选图片已变更，请刷新后重新选择', { getBrandImage: async () => picture }, listing()],
    ['所选图片已不可用，请刷新后重新选择', { getBrandImage: async () => picture }, listing(image(unavailable))],
    [
      '“门头.png”的格式不适用于此功能，请选择 image/jpeg',
      { getBrandImage: async () => picture },
      { accept: 'image/jpeg' },
    ],
  ]
  for (const [sentence, bridge, more] of refused) await expect(take(bridge, more)).rejects.toThrow(sentence)
})
