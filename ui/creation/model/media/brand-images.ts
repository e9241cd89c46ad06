/*
 * Filters brand images for display, checks picked files, caches the list per account and turns
 * data URLs into files. Picked and converted files share the size limit and the pattern for name
 * endings. The cache goes through the general catalogue cache, and a list read from it is accepted
 * only as a whole: one malformed entry discards it.
 */
import { bytesOfBase64 } from '#common/base64.ts'
import type { BrandImageCategory } from '#common/bridge/records.ts'
import { isId, isRecord, isWhole, searchedText } from '#common/checks.ts'
import type { BrandAsset } from '#common/creation/media.ts'
import { type KeyValueStore, storageKeys } from '../projects/storage.ts'
import { readCache, writeCache } from './catalog-cache.ts'

export const BRAND_IMAGE_CATEGORIES: readonly { id: BrandImageCategory; label: string }[] = [
  { id: 'logo', label: 'Logo' },
  { id: 'ip', label: 'IP形象' },
  { id: 'product', label: '产品图' },
  { id: 'store', label: '门店图' },
  { id: 'qr', label: '二维码' },
  { id: 'other', label: '其它' },
]

/** The images in a category, by a part of their name. The chosen ones always stay: they are the ones that get used. */
export function foundBrandImages(
  images: readonly BrandAsset[],
  category: string,
  words: string,
  chosen: readonly BrandAsset[],
): readonly BrandAsset[] {
  const wanted = searchedText(words).toLowerCase()
  const fits = (image: BrandAsset) =>
    (category === 'all' || image.category === category) && image.name.toLowerCase().includes(wanted)
  // Chosen images are recognised by object identity, so they must be the same objects as in
  // `images`. The order of the list stays, and a chosen image that is not in it is not added.
  return images.filter(image => chosen.includes(image) || fits(image))
}

const MAX_BYTES = 10 * 1024 * 1024
const ending = /\.(?:png|jpe?g|webp)$/i
const types = ['image/png', 'image/jpeg', 'image/webp']

/** Why a file is refused as brand image, or undefined. */
export function checkBrandImageFile({ name, type, size }: Pick<File, 'name' | 'type' | 'size'>): string | undefined {
  if (size === 0) return '图片文件为空，请重新选择'
  if (size > MAX_BYTES) return '图片不得超过10MB'
  // The name must always have a fitting ending. An empty type passes, because browsers leave it
  // empty when they cannot tell the type.
  return ending.test(name) && (type === '' || types.includes(type)) ? undefined : '请选择 JPG、PNG 或 WebP 图片'
}

/**
 * The revision may be any safe whole number, even a negative one. The nested asset must carry the
 * same id as `asset_id`, so that the two cannot point to different files.
 */
const isBrandAsset = (item: unknown): item is BrandAsset =>
  isRecord(item) &&
  isId(item.id) &&
  isId(item.asset_id) &&
  typeof item.name === 'string' &&
  isWhole(item.revision, Number.MIN_SAFE_INTEGER) &&
  isRecord(item.asset) &&
  item.asset.id === item.asset_id &&
  item.asset.kind === 'brand_image'

/** The cached list of brand images; undefined without an account. */
export const readBrandCatalogCache = (
  owner: string | undefined,
  storage: Pick<KeyValueStore, 'getItem'>,
  now = Date.now(),
): readonly BrandAsset[] | undefined =>
  owner
    ? readCache(
        storage,
        storageKeys.brandCatalog(owner),
        now,
        ({ items }) =>
          Array.isArray(items) && items.length <= 5000 && [...items].every(isBrandAsset) ? { items } : undefined,
        4_000_000,
      )?.items
    : undefined

export function writeBrandCatalogCache(
  owner: string | undefined,
  items: readonly BrandAsset[],
  storage: Pick<KeyValueStore, 'setItem'>,
  now = Date.now(),
): void {
  if (owner) writeCache(storage, storageKeys.brandCatalog(owner), { items }, now)
}

/** Converts a picture from a data URL to a file. */
export function dataUrlToImageFile(name: string, dataUrl: string): File {
  const [, type, text] = /^data:(image\/(?:png|jpeg|webp));base64,([A-Za-z0-9+/]+={0,2})$/.exec(dataUrl) ?? []
  // A cheap bound before decoding. Base64 takes 4 characters for 3 bytes, so 10 MiB need
  // 13,981,016 characters, which fit; the exact limit is checked on the decoded bytes.
  if (!type || !text || text.length > 14_680_064) throw new Error('图片格式或大小不支持')
  const bytes = bytesOfBase64(text)
  if (bytes.length === 0 || bytes.length > MAX_BYTES) throw new Error('图片需在10MB以内')
  const extension = type === 'image/jpeg' ? 'jpg' : type.slice('image/'.length)
  // The old ending goes first, so a JPEG named `a.png` becomes `a.jpg`. The name is cut to 140
  // characters before the extension is added, which therefore survives.
  return new File([bytes], `${name.replace(ending, '').slice(0, 140)}.${extension}`, { type })
}
