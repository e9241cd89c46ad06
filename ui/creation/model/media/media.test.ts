/*
 * Tests the link refresher, the handling of local media ids, the catalogue caches and the brand
 * image checks. The refresher runs on a fake clock with a single timer, so minutes pass without
 * waiting; the caches get a Map as storage and an explicit time. Many expectations sit exactly on
 * a limit and one step beyond it, so changing a constant in the tested code is likely to break
 * them.
 */
import { expect, test, vi } from 'vitest'
import type { BrandAsset } from '#common/creation/media.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import {
  checkBrandImageFile,
  dataUrlToImageFile,
  foundBrandImages,
  readBrandCatalogCache,
  writeBrandCatalogCache,
} from './brand-images.ts'
import { mergeCachedPreviewUrls, readCoverCatalogCache, writeCoverCatalogCache } from './catalog-cache.ts'
import { collectLocalMediaIds, fileMatchesAccept, isMediaSubmission, replaceMediaIds } from './local-media.ts'
import { createSignedUrlRefresher, type SignedLink } from './signed-url.ts'

/** A refresher with a fake clock and timer. */
function refresherWith(read: () => Promise<SignedLink>, more = {}) {
  // This is second 1000 in Unix time, so an expiry of 1020 in a link lies 20 seconds ahead.
  let ms = 1_000_000
  let timer: { at: number; work(): void } | undefined
  const published: (string | undefined)[] = []
  const refresher = createSignedUrlRefresher({
    read,
    publish: (url, revision) => published.push(`${url} ${revision}`),
    now: () => ms,
    schedule(work, wait) {
      // One slot is enough because the refresher cancels its old timer before it schedules a new
      // one.
      timer = { at: ms + wait, work }
      return timer
    },
    cancel: old => {
      if (old === timer) timer = undefined
    },
    ...more,
  })
  // `setImmediate` fires after the pending promise callbacks, so a read that resolves at once has
  // been fully handled by then.
  const settle = () => new Promise(resolve => setImmediate(resolve))
  return {
    refresher,
    published,
    settle,
    wait: () => timer && timer.at - ms,
    async pass(seconds: number) {
      ms += seconds * 1000
      // Fires the timer at most once per call, however much time passes, and at the new time
      // rather than at the time it was due.
      if (timer && timer.at <= ms) timer.work()
      await settle()
    },
  }
}

test('a link is renewed in reserve and changes only when its player asks', async () => {
  let count = 0
  const read = vi.fn(async () => ({ url: `link${++count}` }))
  const { refresher, published, settle, wait, pass } = refresherWith(read)
  await settle()
  // The first publish happens before any link is read. The first link fills the gap without
  // raising the revision, as it replaces nothing.
  expect(published).toEqual(['undefined 0', 'link1 0'])
  // Without an expiry a link is taken to last 300 seconds, and it is renewed 30 seconds earlier.
  expect(wait()).toBe(270_000)
  await pass(270)
  expect(read).toHaveBeenCalledTimes(2)
  expect(published).toHaveLength(2)
  // `link2` has been waiting since the renewal, so this recovery needs no read.
  expect(await refresher.recover()).toBe(true)
  expect(published.at(-1)).toBe('link2 1')
  // Simultaneous calls share one recovery. The reserve is already in use, so a third link is read,
  // and the revision rises by one only.
  expect(await Promise.all([refresher.recover(), refresher.recover()])).toEqual([true, true])
  expect(published.at(-1)).toBe('link3 2')
  // Two recoveries have started within the last minute, which is the maximum. After 61 seconds
  // both are forgotten.
  expect(await refresher.recover()).toBe(false)
  await pass(61)
  expect(await refresher.recover()).toBe(true)
  refresher.stop()
  expect(await refresher.recover()).toBe(false)
})

test('trouble keeps the link, a definite end withdraws it', async () => {
  const read = vi.fn(async (): Promise<SignedLink> => ({ url: 'a', ticket_expires_at: 1020, expires_at: null }))
  const { refresher, published, settle, wait, pass } = refresherWith(read)
  await settle()
  // The ticket ends in 20 seconds, so its renewal would already be overdue; the minimum wait of 30
  // seconds prevents a rush of reads.
  expect(wait()).toBe(30_000)
  read.mockRejectedValueOnce({ status: 503 })
  await pass(30)
  expect(wait()).toBe(30_000)
  read.mockRejectedValueOnce({ status: 503 })
  expect(await refresher.recover()).toBe(false)
  // The recovery has failed, so the next URL is published as soon as it arrives.
  await pass(30)
  // The revision rises although the URL is the same, so the player can tell that it should load it
  // again.
  expect(published.at(-1)).toBe('a 1')
  read.mockRejectedValueOnce({ status: 404 })
  await pass(30)
  // Unlike 503, a 404 is final: the URL is withdrawn and the timer cancelled, so the hour that
  // follows brings no read.
  expect(published.at(-1)).toBe('undefined 2')
  const reads = read.mock.calls.length
  await pass(3600)
  expect(read).toHaveBeenCalledTimes(reads)
})

test('an asset that ends soon is withdrawn on time, and a hidden page reads nothing', async () => {
  const ending = refresherWith(async () => ({ url: 'a', expires_at: 1005 }))
  await ending.settle()
  // The end of the asset, 5 seconds away, overrides the usual wait of 270.
  expect(ending.wait()).toBe(5000)
  await ending.pass(5)
  expect(ending.published.at(-1)).toBe('undefined 1')

  const read = vi.fn(async () => ({ url: 'a' }))
  const hidden = refresherWith(read, { visible: () => false })
  await hidden.settle()
  await hidden.pass(270)
  // The first read does not ask for visibility. When the timer fires on a hidden page, it only
  // looks again a minute later.
  expect(hidden.wait()).toBe(60_000)
  expect(read).toHaveBeenCalledTimes(1)
})

const local = (digit: string) => `local-${digit.repeat(32)}`

test('media of this machine are found and replaced wherever a request names them', () => {
  const body = {
    refs: [{ asset_id: local('a') }, { asset_id: local('b') }],
    [local('c')]: `x${local('a')}`,
    again: local('a'),
  }
  // Only values that are an id as a whole count: neither the key nor the id inside a longer string
  // is found, and the repeated one is listed once.
  expect([...collectLocalMediaIds(body)]).toEqual([local('a'), local('b')])
  expect(replaceMediaIds(body, new Map([[local('a'), 'cloud']]))).toEqual({
    refs: [{ asset_id: 'cloud' }, { asset_id: local('b') }],
    [local('c')]: `x${local('a')}`,
    again: 'cloud',
  })
  const paths = ['/v1/jobs', `/v1/creation/projects/${'a'.repeat(32)}/source`, '/v1/templates/news_1/apply']
  expect(paths.every(path => isMediaSubmission('POST', path))).toBe(true)
  // The patterns cover the whole path, so a query string is enough to prevent a match.
  expect(
    ['/v1/jobs?x=1', '/v1/creation/projects', '/v1/text/generate'].some(path => isMediaSubmission('POST', path)),
  ).toBe(false)
  expect(isMediaSubmission('GET', '/v1/jobs')).toBe(false)
})

test('a file input takes what it lists', () => {
  const png = { name: 'LOGO.PNG', type: 'image/png' }
  // Spaces and case in the list do not matter, endings are compared with the name, and an empty
  // list accepts nothing.
  expect(
    ['image/*', 'image/jpeg, Image/PNG', '.jpg,.png', '.jpg', ''].map(accept => fileMatchesAccept(accept, png)),
  ).toEqual([true, true, true, false, false])
})

/**
 * The cover must satisfy the catalogue parser and come back unchanged, or the comparison after
 * reading fails.
 */
const cover = (more: Partial<StaticCoverTemplate> = {}): StaticCoverTemplate => ({
  id: 'purchased-cover-67-s02-v1',
  name: '金字',
  kind: 'static',
  source_mode: 'original-pixels',
  definition_sha256: '5'.repeat(64),
  requires_foreground: false,
  preview_sha256: '6'.repeat(64),
  text_slots: [{ key: 'headline', label: '标题', max_length: 9, multiline: false }],
  ...more,
})

test('a cached catalogue serves a week, and never when its clock is ahead or it is damaged', () => {
  const day = 86_400_000
  const stored = new Map<string, string>()
  // `set` needs its Map as `this`, hence the binding. A missing key gives null, as in browser
  // storage.
  const storage = { getItem: (key: string) => stored.get(key) ?? null, setItem: stored.set.bind(stored) }
  writeCoverCatalogCache('u', { items: [cover()] }, storage, 10 * day)
  const read = (now: number) => readCoverCatalogCache('u', storage, null, now)
  expect(read(17 * day)).toEqual({ savedAt: 10 * day, data: { items: [cover()], legacy: [] } })
  // One millisecond past the week, and one past the tolerated minute ahead.
  expect([read(17 * day + 1), read(10 * day - 60_001)]).toEqual([undefined, undefined])
  // One entry more than allowed rejects the whole catalogue instead of shortening it.
  writeCoverCatalogCache('u', { items: Array(501).fill(cover()) }, storage, day)
  expect(read(day)).toBeUndefined()
  stored.forEach((_, key) => void stored.set(key, '{'))
  expect(read(day)).toBeUndefined()
})

test('a picture keeps the address that it was loaded from while it is the same and loads', () => {
  const cached = { items: [cover({ preview_url: 'https://m/old' })] }
  const fresh = { items: [cover({ preview_url: 'https://m/new' })] }
  const urls = (failed: string[], items = fresh.items) =>
    mergeCachedPreviewUrls({ items }, cached, new Set(failed)).items.map(item => [
      item.preview_url,
      item.preview_refresh_url,
    ])
  // The old address stays in use while the new one is kept for a refresh. A failed address or a
  // different hash leaves the fresh entry as it is.
  expect(urls([])).toEqual([['https://m/old', 'https://m/new']])
  expect(urls(['https://m/old'])).toEqual([['https://m/new', undefined]])
  expect(urls([], [cover({ preview_url: 'https://m/new', preview_sha256: '7'.repeat(64) })])).toEqual([
    ['https://m/new', undefined],
  ])
})

test('brand images are checked as files and as they were cached', () => {
  // The size is exactly 10 MiB, which still passes, and the type is empty, so the name alone
  // decides.
  const file = { name: 'Logo.JPEG', type: '', size: 10_485_760 }
  const troubles = [{}, { size: 0 }, { size: 10_485_761 }, { name: 'logo.gif' }, { type: 'image/gif' }]
  expect(troubles.map(more => checkBrandImageFile({ ...file, ...more }))).toEqual([
    ...[undefined, '图片文件为空，请重新选择', '图片不得超过10MB'],
    ...['请选择 JPG、PNG 或 WebP 图片', '请选择 JPG、PNG 或 WebP 图片'],
  ])
  expect(() => dataUrlToImageFile('a', 'data:image/gif;base64,aGk=')).toThrow('图片格式或大小不支持')
  // The extension follows the type in the data URL, not the old name.
  expect(dataUrlToImageFile('门头.png', 'data:image/jpeg;base64,aGk=').name).toBe('门头.jpg')

  const stored = new Map<string, string>()
  const storage = { getItem: (key: string) => stored.get(key) ?? null, setItem: stored.set.bind(stored) }
  const id = 'a'.repeat(32)
  const item = {
    id,
    asset_id: id,
    name: 'Logo',
    category: 'logo',
    revision: 1,
    asset: { id, kind: 'brand_image' },
  } as const
  writeBrandCatalogCache('u', [item], storage, 0)
  expect(readBrandCatalogCache('u', storage, 0)).toEqual([item])
  expect(readBrandCatalogCache('v', storage, 0)).toBeUndefined()
  // The nested id no longer matches `asset_id`, which makes the whole cached list invalid.
  writeBrandCatalogCache('u', [{ ...item, asset: { ...item.asset, id: 'b'.repeat(32) } }], storage, 0)
  expect(readBrandCatalogCache('u', storage, 0)).toBeUndefined()
})

test('the brand image that gets used stays in the list, whatever is searched for', () => {
  // The cast is enough because the filter reads nothing but the name and the category.
  const [logo, door, bread] = [
    ['门店标志', 'logo'],
    ['门头', 'store'],
    ['面包 A', 'product'],
  ].map(([name, category]) => ({ name, category }) as BrandAsset) as [BrandAsset, BrandAsset, BrandAsset]
  const found = (category: string, words: string, ...chosen: BrandAsset[]) =>
    foundBrandImages([logo, door, bread], category, words, chosen)
  expect(found('all', '面包 a\t')).toEqual([bread])
  expect(found('store', '门')).toEqual([door])
  // `bread` fits neither the category nor the words and stays only because it is chosen. It keeps
  // its place in the list.
  expect(found('store', '门', bread)).toEqual([door, bread])
  expect(found('all', '没有', logo)).toEqual([logo])
})
