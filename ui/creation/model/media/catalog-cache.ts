/*
 * Caches cover and packaging catalogues per user in a key-value store, and offers the underlying
 * read and write to other catalogues. Each entry is wrapped with a schema number and the time of
 * saving; reading checks both before a catalogue's own parser sees the content. Failures on either
 * side are swallowed, so callers only have to handle undefined. After a fresh catalogue arrives,
 * its preview URLs can be merged with the cached ones.
 */
import { isRecord } from '#common/checks.ts'
import type { LegacyCoverTemplate, PackagingTemplate, StaticCoverTemplate } from '#common/creation/templates.ts'
import { type KeyValueStore, storageKeys } from '../projects/storage.ts'
import { parsePackagingTemplateCatalog } from '../templates/catalog.ts'
import { parseLegacyCoverTemplates, parseStaticCoverCatalog } from '../templates/cover-catalog.ts'

/** The covers of an account; `legacy` is absent where the cloud sends none. */
export type CoverCatalog = { items: readonly StaticCoverTemplate[]; legacy?: readonly LegacyCoverTemplate[] }
type Cached<Data> = Data & { savedAt: number }

type Reads = Pick<KeyValueStore, 'getItem'>
type Writes = Pick<KeyValueStore, 'setItem'>

const LONGEST_TEXT = 2_000_000
const MOST_ENTRIES = 500
const WEEK = 7 * 24 * 60 * 60 * 1000
/** Tolerance for records from the future, after a change of the clock. */
const AHEAD = 60_000

/** Reads a cache entry; undefined when it is older than a week or invalid. */
export function readCache<Data extends object>(
  storage: Reads,
  key: string,
  now: number,
  parse: (stored: Record<string, unknown>) => Data | undefined,
  longest = LONGEST_TEXT,
): Cached<Data> | undefined {
  // The block also covers `parse`, so a parser may throw on bad content, and the entry then counts
  // as missing.
  try {
    const text = storage.getItem(key)
    const stored: unknown = text && text.length <= longest ? JSON.parse(text) : undefined
    if (!isRecord(stored) || stored.schema !== 1 || !Number.isFinite(stored.savedAt)) return undefined
    const savedAt = Number(stored.savedAt)
    // Both ends are inclusive: an entry saved on day 10 is still served exactly on day 17, but not
    // a millisecond later. Outside the range `parse` is not called.
    const data = savedAt <= now + AHEAD && savedAt >= now - WEEK ? parse(stored) : undefined
    // `savedAt` comes last so that no field of the parsed data can replace it.
    return data && { ...data, savedAt }
  } catch {
    // An unreadable cache counts as empty.
    return undefined
  }
}

export function writeCache(storage: Writes, key: string, record: object, now: number): void {
  try {
    // The record is spread last, so it must not have a `schema` or `savedAt` of its own.
    storage.setItem(key, JSON.stringify({ schema: 1, savedAt: now, ...record }))
  } catch {
    // Without a cache the catalogue is loaded from the cloud.
  }
}

export const readCoverCatalogCache = (
  userId: string,
  storage: Reads,
  developmentOrigin: string | null,
  now = Date.now(),
) =>
  readCache(storage, storageKeys.coverCatalog(userId), now, ({ data }): { data: CoverCatalog } | undefined => {
    if (!isRecord(data) || !Array.isArray(data.items) || data.items.length > MOST_ENTRIES) return undefined
    const items = parseStaticCoverCatalog({ schema_version: 1, templates: data.items }, developmentOrigin)
    // A catalogue stored without `legacy` comes back with an empty list there, not with the field
    // absent.
    const legacy = parseLegacyCoverTemplates({ legacy_templates: data.legacy ?? [] }, developmentOrigin)
    return { data: { items, legacy } }
  })

/**
 * The content lies under `data` here but under `items` for packaging; each writer must match the
 * shape that its reader takes apart.
 */
export const writeCoverCatalogCache = (userId: string, data: CoverCatalog, storage: Writes, now = Date.now()) =>
  writeCache(storage, storageKeys.coverCatalog(userId), { data }, now)

export const readPackagingCatalogCache = (userId: string, storage: Reads, now = Date.now()) =>
  readCache(storage, storageKeys.packagingCatalog(userId), now, ({ items }) => ({
    items: parsePackagingTemplateCatalog({ schema_version: 1, templates: items }),
  }))

export const writePackagingCatalogCache = (
  userId: string,
  items: readonly PackagingTemplate[],
  storage: Writes,
  now = Date.now(),
) => writeCache(storage, storageKeys.packagingCatalog(userId), { items }, now)

type Listed = { id: string | number; preview_url?: string; preview_sha256?: string; preview_refresh_url?: string }

/** Keeps the old URL of an unchanged picture, for the browser's cache, unless that URL has failed. */
function keepAddresses<Entry extends Listed>(
  fresh: readonly Entry[],
  cached: readonly Entry[],
  failed: ReadonlySet<string>,
): Entry[] {
  // Ids are compared strictly, so 1 and '1' are different entries. If an id occurs twice, the
  // later entry wins.
  const before = new Map(cached.map(entry => [entry.id, entry]))
  return fresh.map(entry => {
    const { preview_url: url, preview_sha256: hash } = before.get(entry.id) ?? {}
    // Two missing hashes do not count as the same picture, since nothing proves that it is
    // unchanged.
    const isSame = hash !== undefined && hash === entry.preview_sha256
    return url && isSame && !failed.has(url)
      ? { ...entry, preview_url: url, preview_refresh_url: entry.preview_url }
      : entry
  })
}

/**
 * The fresh catalogue decides what exists: cached entries only lend their URLs, and `legacy`
 * appears only if the fresh one has it.
 */
export const mergeCachedPreviewUrls = (
  fresh: CoverCatalog,
  cached: CoverCatalog,
  failed: ReadonlySet<string>,
): CoverCatalog => ({
  items: keepAddresses(fresh.items, cached.items, failed),
  ...(fresh.legacy && { legacy: keepAddresses(fresh.legacy, cached.legacy ?? [], failed) }),
})
