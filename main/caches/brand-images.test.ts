/*
 * Tries the brand image cache on a temporary account folder with a fake cloud and a fake media
 * server. `setUp` joins the two: `upload` fills the cache without a download, while
 * `server.answer` decides what a download receives. The tests then compare what `get` returns with
 * the requests that went out and the files that are left, so a refusal also has to show that
 * nothing was asked or kept.
 */
import { describe, expect, test } from 'vitest'
import { cloudError, type MediaTicket } from '#common/cloud/exchange.ts'
import { createBrandImageCache } from './brand-images.ts'
import { answer, cacheFixture, id, jpg, ownerId, png } from './fixture.ts'

const MiB = 1024 * 1024
const assetId = id('1')
const asset = { id: assetId, kind: 'brand_image', name: '门店', size: 999, created_at: 5, width: 40, height: null }

/**
 * The fake cloud has a ticket for `assetId` alone and answers 404 for another id. `kind` changes
 * only the ticket, which is how a mismatch is provoked. The default thumbnail is `png` itself, as
 * the cache keeps a thumbnail only if its bytes are PNG.
 */
async function setUp({ thumbnail = () => png as Uint8Array, kind = 'brand_image' } = {}) {
  const fixture = await cacheFixture()
  const images = createBrandImageCache({
    ...fixture.dependencies,
    thumbnail,
    media: async wanted =>
      wanted === assetId
        ? ({ asset: { ...asset, kind }, url: 'https://media.test/image' } as MediaTicket)
        : cloudError(404, ''),
  })
  const upload = (bytes: Uint8Array, assetId = asset.id) =>
    images.rememberUpload(
      { kind: 'brand_image', bytes, expectedSession: { ownerId, generation: 1 } },
      { asset_id: assetId, asset: { ...asset, id: assetId } },
    )
  return { ...fixture, images, upload }
}

describe('brand images', () => {
  test('an uploaded one is there at the first look: thumbnail, full image or data', async () => {
    const { images, upload, requests } = await setUp()
    await upload(jpg)
    // `size` is 6, the length of `jpg`, and not the 999 that the cloud reported. `height: null` is
    // gone because only finite numbers are copied.
    const record = { id: assetId, kind: 'brand_image', name: '门店', size: 6, duration: 0, created_at: 5, width: 40 }
    const small = await images.get({ ownerId, assetId, generation: 1, localOnly: true })
    expect(small).toEqual({ asset: record, url: `local:${assetId}.thumbnail.png`, cached: true })
    const full = { asset: record, url: `local:${assetId}.jpg`, cached: true }
    expect(await images.get({ ownerId, assetId, full: true })).toEqual(full)
    const dataUrl = `data:image/jpeg;base64,${jpg.toString('base64')}`
    expect(await images.get({ ownerId, assetId, data: true })).toEqual({ ...full, dataUrl })
    expect(requests).toEqual([])
  })

  test('a failed thumbnail does not lose the image', async () => {
    const { images, server, requests } = await setUp({
      thumbnail: () => {
        throw new Error('图片预览不可用')
      },
    })
    server.answer = () => answer(png, 'image/png')
    expect(await images.get({ ownerId, assetId })).toMatchObject({ url: `local:${assetId}.png`, cached: false })
    expect(await images.get({ ownerId, assetId })).toMatchObject({ url: `local:${assetId}.png`, cached: true })
    expect(requests).toHaveLength(1)
  })

  test('a look at this machine only asks nobody', async () => {
    const { images, requests } = await setUp()
    expect(await images.get({ ownerId, assetId, localOnly: true })).toBeNull()
    // The string would count as true in a plain condition, so the cache has to compare types to
    // refuse it.
    const wrong = { ownerId, assetId, localOnly: 'true' as unknown as boolean }
    await expect(images.get(wrong)).rejects.toThrow('图片预览参数无效')
    expect(requests).toEqual([])
  })

  // The first two cases fail at different steps: `text/html` at the header, `GIF89a` at the bytes
  // behind an acceptable header. The sizes are one byte off: 10 MiB + 1 is just too large, and
  // `png` has 11 bytes where 12 are announced.
  test.each([
    ['图片资料格式无效', () => answer(png, 'text/html')],
    ['图片资料格式无效', () => answer('GIF89a', 'image/png')],
    ['图片需在10MB以内', () => answer(png, 'image/png', { headers: { 'content-length': `${10 * MiB + 1}` } })],
    ['图片下载不完整', () => answer(png, 'image/png', { headers: { 'content-length': '12' } })],
    ['图片资料读取失败', () => answer('', 'image/png', { status: 503 })],
  ])('an unusable answer is refused and not kept: %s', async (sentence, reply) => {
    const { images, server, files } = await setUp()
    server.answer = reply
    await expect(images.get({ ownerId, assetId })).rejects.toThrow(sentence)
    expect(await files()).toEqual([])
  })

  test('an asset of another kind is refused', async () => {
    const { images, requests } = await setUp({ kind: 'photo' })
    await expect(images.get({ ownerId, assetId })).rejects.toThrow('图片资料回执无效')
    expect(requests).toEqual([])
  })

  // 52 images of 10 MiB make 520 MiB, above the limit of 512 MiB; without one of them 510 MiB
  // remain. The images all have the same age, so only the sidecars' times, 100 hours ago and
  // later, can give the order. Looking at the oldest renews it, and the second oldest goes
  // instead.
  test('the longest unused go as a whole when the room is used up', async () => {
    const { images, upload, put, files } = await setUp()
    const ids = Array.from({ length: 52 }, (_, index) => index.toString(16).padStart(32, '0'))
    for (const [index, id] of ids.entries()) {
      await put(`${id}.jpg`, 10 * MiB, 1)
      await put(`${id}.thumbnail.png`, 5, 1)
      await put(`${id}.json`, JSON.stringify({ id, kind: 'brand_image' }), 100 - index)
    }
    const [used = '', ...others] = ids
    await images.get({ ownerId, assetId: used })
    await upload(png)
    const left = new Set((await files()).map(name => name.slice(0, 32)))
    expect(left).toEqual(new Set([used, assetId, ...others.slice(1)]))
  })
})
