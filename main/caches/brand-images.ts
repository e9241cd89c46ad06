/*
 * Stores brand images in the account's folder, each as an image file, a JSON sidecar with its
 * record and, if one could be made, a PNG thumbnail. `get` looks for a stored copy first and
 * otherwise obtains a ticket, downloads into memory and passes the bytes to `store`;
 * `rememberUpload` enters at `store` with bytes it already has. `store` checks and writes them and
 * then makes room. `folder.check()` is repeated after waiting, because the account may change
 * meanwhile and the result must not reach another session.
 */
import type { UploadRequest } from '#common/bridge/records.ts'
import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { limiter } from '#common/queues.ts'
import { readCapped } from '#platform/node/index.ts'
import { type MediaSource, requestTicket } from '../media/tickets.ts'
import { carries, memorySink, transferResumable } from '../media/transfer.ts'
import { type AccountFolder, accountFolders, type CacheDependencies, type CacheEntry } from './account-folder.ts'

const LIMIT = 10 * 1024 * 1024
/**
 * Covers images, thumbnails and sidecars of one account folder together: room for 51 images of the
 * largest size.
 */
const CACHE_LIMIT = 512 * 1024 * 1024

export type BrandImageAsset = {
  id: string
  kind: 'brand_image'
  name: string
  size: number
  duration: 0
  created_at: number
  width?: number
  height?: number
  expires_at?: number
}

export type BrandImageQuery = {
  ownerId: string
  assetId: string
  generation?: number
  /** Also return the full image as a data URL. */
  data?: boolean
  /** Show the full image, not its thumbnail. */
  full?: boolean
  /** Never ask the cloud. */
  localOnly?: boolean
}

type BrandImageDependencies = CacheDependencies & {
  media: MediaSource
  /** A small PNG of a picture, or a failure. */
  thumbnail(bytes: Uint8Array): Promise<Uint8Array> | Uint8Array
}

/** The user's logos, figures, products, shop photos and QR codes, each with a thumbnail for lists. */
export function createBrandImageCache(dependencies: BrandImageDependencies) {
  const { media, thumbnail, allowedHosts, fetchMedia } = dependencies
  const open = accountFolders(dependencies)
  // Created once per cache, so downloads for different accounts share the same three places.
  const limited = limiter(3)

  // A hit needs both files: a sidecar that names this id and kind, and an image in one of the
  // known formats. An image without its sidecar is a miss and is fetched again. A missing
  // thumbnail doesn't matter here.
  async function existing(folder: AccountFolder, assetId: string) {
    const asset = await folder.sidecar(assetId)
    if (!isRecord(asset) || asset.id !== assetId || asset.kind !== 'brand_image') return null
    const path = await folder.find(assetId, Object.keys(pictureMediaTypes), LIMIT)
    return path === null ? null : { asset: asset as BrandImageAsset, path, cached: true }
  }

  async function fetchImage(folder: AccountFolder, assetId: string) {
    const { asset, url } = await requestTicket(assetId, {
      media,
      allowedHosts,
      check: folder.check,
      kinds: ['brand_image'],
      unavailable: '图片资料读取失败',
      mismatch: '图片资料回执无效',
    })
    const sink = memorySink()
    // With a single attempt one ticket is enough, so `address` can return a fixed URL.
    await transferResumable({
      address: () => url,
      sink,
      attempts: 1,
      maxBytes: LIMIT,
      failed: '图片资料读取失败',
      oversized: '图片需在10MB以内',
      incomplete: '图片下载不完整',
      check: folder.check,
      fetcher: fetchMedia,
      // Looks only at the header, which may also be `application/octet-stream`. What the image
      // really is gets decided by its bytes in `store`.
      accept(response) {
        if (!carries(response, Object.values(pictureMediaTypes))) throw new Error('图片资料格式无效')
      },
    })
    return store(folder, assetId, asset, sink.bytes())
  }

  // The bytes choose the extension: a JPEG announced as `image/png` is stored as `.jpg`. The
  // sidecar follows the image, so if the second write fails for a new asset, `existing` doesn't
  // take the lone image for a complete entry.
  async function store(folder: AccountFolder, assetId: string, source: PlainRecord, bytes: Uint8Array) {
    folder.check()
    if (bytes.length === 0 || bytes.length > LIMIT) throw new Error('图片需在10MB以内')
    const type = pictureType(bytes)
    if (type === null) throw new Error('图片资料格式无效')
    const asset = assetRecord(assetId, source, bytes.length)
    const path = await folder.write(`${assetId}.${type}`, bytes)
    await folder.write(`${assetId}.json`, JSON.stringify(asset))
    // The image is already stored here, so a failure to make or write the thumbnail must not fail
    // the call. A changed account is different: `folder.check()` in the `catch` throws again and
    // ends the call.
    try {
      const small = await thumbnail(bytes)
      // The file name promises PNG and `get` reads it with the same limit, so another format or a
      // larger result is dropped.
      if (small.length <= LIMIT && pictureType(small) === 'png') await folder.write(thumbnailOf(assetId), small)
    } catch {
      // Lists show the full image then.
      folder.check()
    }
    await prune(folder, assetId)
    return { asset, path, cached: false }
  }

  // Groups files by the 32 digits of their id, so that an image, its thumbnail and its sidecar are
  // counted and evicted together. The sidecar's time stands for the last use; a group without one
  // keeps 0 and ranks as the oldest.
  async function prune(folder: AccountFolder, added: string) {
    const groups = new Map<string, CacheEntry>()
    for (const file of await folder.files(/^[0-9a-f]{32}(?:\.thumbnail)?\.(?:png|jpg|webp|json)$/)) {
      const key = file.name.slice(0, 32)
      const group = groups.get(key) ?? { key, files: [], size: 0, usedAt: 0 }
      groups.set(key, group)
      group.size += file.size
      if (file.name.endsWith('.json')) {
        group.usedAt = file.modifiedAt
        // Keeps the sidecar last, whatever order the files come in: json, jpg, thumbnail becomes
        // thumbnail, jpg, json.
        group.files.push(file.path)
      } else group.files.unshift(file.path)
    }
    await folder.evict([...groups.values()], { added, most: CACHE_LIMIT })
  }

  return {
    /** A local URL of a brand image; null when only the copy on this machine was wanted and there is none. */
    async get({ ownerId, assetId, generation, data, full, localOnly }: BrandImageQuery) {
      const folder = open({ ownerId, generation })
      // Types don't hold at run time: a string such as `'false'` would count as true, so anything
      // but a boolean or undefined is refused.
      const flags = [data, full, localOnly].every(flag => flag === undefined || typeof flag === 'boolean')
      if (!isId(assetId) || !flags) throw new Error('图片预览参数无效')

      const find = () => existing(folder, assetId)
      // The disk is searched inside `once`, so calls for the same asset share one search and one
      // download. Only the download waits for a place in `limited`; stored images are found
      // without queueing.
      const entry = localOnly
        ? await find()
        : await folder.once(assetId, async () => (await find()) ?? (await limited(() => fetchImage(folder, assetId))))
      folder.check()
      if (entry === null) return null

      const { asset, path, cached } = entry
      // Null either because the full image was wanted or because there is no usable thumbnail. In
      // both cases the next line takes the full image.
      const small = data || full ? null : await folder.address(folder.at(thumbnailOf(assetId)), LIMIT)
      const url = small ?? (await folder.address(path, LIMIT))
      if (url === null) throw new Error('图片缓存不可用，请刷新重试')
      // Comes after the address was found, so an image that can't be shown isn't marked as used.
      await folder.markUsed(assetId)
      const dataUrl = data ? await dataUrlOf(path) : undefined
      folder.check()
      return { asset, url, cached, ...(dataUrl !== undefined && { dataUrl }) }
    },

    /** Keeps the bytes of a brand image that has just been uploaded. */
    async rememberUpload(
      { kind, bytes, expectedSession }: Pick<UploadRequest, 'kind' | 'bytes' | 'expectedSession'>,
      result: unknown,
    ): Promise<void> {
      // Uploads of other kinds and results that don't fit are passed over silently. Once the
      // result fits, bytes that are empty, too large or no picture make `store` throw.
      if (kind !== 'brand_image' || !isRecord(result) || !isId(result.asset_id)) return
      const { asset_id: assetId, asset } = result
      if (!isRecord(asset) || asset.id !== assetId || asset.kind !== 'brand_image') return
      const folder = open(expectedSession ?? {})
      if (bytes instanceof Uint8Array) await store(folder, assetId, asset, bytes)
    },
  }
}

const thumbnailOf = (assetId: string) => `${assetId}.thumbnail.png`

/**
 * The media type comes from the bytes, not from the extension. A file that can't be read and one
 * that is no picture end in the same error.
 */
async function dataUrlOf(path: string): Promise<string> {
  const bytes = await readCapped(path, LIMIT).catch(() => null)
  const type = bytes && pictureType(bytes)
  if (!type) throw new Error('图片缓存不可用，请刷新重试')
  return `data:${pictureMediaTypes[type]};base64,${bytes.toString('base64')}`
}

/**
 * Builds the record field by field, so nothing else from the cloud's answer reaches the sidecar.
 * `size` is that of the actual bytes. Optional numbers are left out unless finite: width 40 with
 * height null yields only `width: 40`, and the string `'40'` would be dropped too.
 */
function assetRecord(id: string, source: PlainRecord, size: number): BrandImageAsset {
  const { name, created_at, width, height, expires_at } = source
  const numbers = Object.entries({ width, height, expires_at }).filter(([, value]) => Number.isFinite(value))
  return {
    id,
    kind: 'brand_image',
    name: typeof name === 'string' && name !== '' ? name : '图片资料',
    size,
    duration: 0,
    created_at: typeof created_at === 'number' ? created_at : 0,
    ...Object.fromEntries(numbers),
  }
}
