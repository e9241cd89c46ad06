/*
 * Turns the URL of a template thumbnail into a local address, downloading the image only when the
 * account's folder has no verified copy. `get` opens the folder, lets `identity` reduce the URL to
 * a key, then takes the result of `existing` or, under a limit, of `fetchThumbnail`; a fresh
 * download also starts `prune` in the background. Each entry is two files under one key, the image
 * and a JSON sidecar with its extension, hash and size, and an image without a valid sidecar
 * counts as absent.
 */
import { isHash, isRecord } from '#common/checks.ts'
import { type PictureType, pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { limiter, singleFlight } from '#common/queues.ts'
import { readCapped, usableFile } from '#platform/node/index.ts'
import { memorySink, transferResumable } from '../media/transfer.ts'
import { type DownloadHosts, downloadURL } from '../program/policy.ts'
import { sha256 as sha256Of } from '../sha256.ts'
import { type AccountFolder, accountFolders, type CacheDependencies, type CacheEntry } from './account-folder.ts'

const LIMIT = 10 * 1024 * 1024
const CACHE_LIMIT = 128 * 1024 * 1024

export type TemplatePreviewQuery = {
  ownerId: string
  url: string
  generation?: number
  /** The content that the caller expects; only covers are addressed by it. */
  sha256?: string
  /** Never ask the cloud. */
  localOnly?: boolean
}

/**
 * The cache key of a thumbnail, independent of the signature in its URL; `hash` where the URL contains the
 * content's.
 */
type Identity = { key: string; hash: string | null; url: string }

/** A cache for the posters of templates, verified by their hash at every use. */
export function createTemplatePreviewCache(dependencies: CacheDependencies) {
  const { allowedHosts, fetchMedia } = dependencies
  const open = accountFolders(dependencies)
  const limited = limiter(4)
  const pruning = singleFlight()

  // A stored copy that fails a comparison yields null rather than an error, so `get` downloads it
  // again, or reports none under `localOnly`. The cheap comparisons of hash and size come before
  // the whole file is read and hashed.
  async function existing(folder: AccountFolder, { key, hash }: Identity) {
    const sidecar = await folder.sidecar(key)
    if (!isSidecar(sidecar) || (hash !== null && sidecar.sha256 !== hash)) return null
    const path = folder.at(`${key}.${sidecar.extension}`)
    const status = await usableFile(path, LIMIT)
    if (status?.size !== sidecar.size) return null
    const bytes = await readCapped(path, LIMIT).catch(() => null)
    return bytes !== null && sha256Of(bytes) === sidecar.sha256 ? { path, cached: true } : null
  }

  async function fetchThumbnail(folder: AccountFolder, { key, hash, url }: Identity) {
    const sink = memorySink()
    await transferResumable({
      address: () => url,
      sink,
      attempts: 1,
      maxBytes: LIMIT,
      timeoutMs: 30_000,
      idleMs: 15_000,
      failed: '模板缩略图读取失败',
      check: folder.check,
      fetcher: fetchMedia,
    })
    const bytes = sink.bytes()
    const extension = pictureType(bytes)
    if (extension === null) throw new Error('模板缩略图格式无效')
    const sha256 = sha256Of(bytes)
    if (hash !== null && sha256 !== hash) throw new Error('模板缩略图完整性检查失败')
    const path = await folder.write(`${key}.${extension}`, bytes)
    // Goes last because `existing` starts from the sidecar: if writing the image fails, no new
    // sidecar describes it.
    await folder.write(`${key}.json`, JSON.stringify({ extension, sha256, size: bytes.length }))
    return { path, cached: false }
  }

  async function prune(folder: AccountFolder, added: string) {
    const entries: CacheEntry[] = []
    for (const { name, path, modifiedAt } of await folder.files(/^[0-9a-f]{64}\.json$/)) {
      const key = name.slice(0, 64)
      const sidecar = await folder.sidecar(key)
      if (!isSidecar(sidecar)) continue
      const image = folder.at(`${key}.${sidecar.extension}`)
      const status = await usableFile(image)
      // Only the image's bytes count towards `CACHE_LIMIT`, while the time of use comes from the
      // sidecar's modification time. Both files are listed as one entry.
      if (status) entries.push({ key, files: [image, path], size: status.size, usedAt: modifiedAt })
    }
    await folder.evict(entries, { added, most: CACHE_LIMIT })
  }

  return {
    /** A local URL of a thumbnail; null when only the copy on this machine was wanted and there is none. */
    async get({ ownerId, url, generation, sha256, localOnly }: TemplatePreviewQuery) {
      const folder = open({ ownerId, generation })
      const wanted = identity(url, allowedHosts)
      // A caller's hash can match only a cover URL: `wanted.hash` is null for the other kinds, so
      // giving `sha256` with one of those throws.
      if (sha256 !== undefined && sha256 !== wanted.hash) throw new Error('模板缩略图版本不匹配')

      const find = () => existing(folder, wanted)
      const entry =
        localOnly === true
          ? await find()
          : await folder.once(
              wanted.key,
              async () => (await find()) ?? (await limited(() => fetchThumbnail(folder, wanted))),
            )
      folder.check()
      if (entry === null) return null

      const address = await folder.address(entry.path, LIMIT)
      if (address === null) throw new Error('模板缩略图读取失败')
      await folder.markUsed(wanted.key)
      // Evicts in the background; the next eviction makes up for a failed one.
      if (!entry.cached) pruning(folder.ownerId, () => prune(folder, wanted.key)).catch(() => {})
      return { url: address, cached: entry.cached }
    },
  }
}

function isSidecar(value: unknown): value is { extension: PictureType; sha256?: unknown; size?: unknown } {
  return isRecord(value) && typeof value.extension === 'string' && Object.hasOwn(pictureMediaTypes, value.extension)
}

const coverPath = /^\/(?:media\/cover-templates|assets\/cover-library)\/([0-9a-f]{64})\.(?:png|jpg|webp)$/
const publishedPath = /^\/releases\/templates\/[0-9a-f]{64}\/[A-Za-z0-9_-]+\/poster\.(?:png|jpg|webp)$/
const routePath = /^\/v1\/templates\/[a-z][a-z0-9-]{0,127}\/preview\/poster$/

/**
 * Three kinds of path are accepted, and `key` is the hash of a name for each. A cover is named by
 * its content alone, so the same hash under `/media/cover-templates/` and `/assets/cover-library/`
 * shares one entry. A published poster drops its query; a route keeps just the `sha256` parameter
 * of it, so a new version gets a new key while a changed signature doesn't.
 */
function identity(value: string, allowedHosts: DownloadHosts): Identity {
  const url = downloadURL(value, allowedHosts)
  const { origin, pathname, searchParams } = new URL(url)
  const known = (name: string, hash: string | null = null) => ({ key: sha256Of(name), hash, url })
  // Looks at the text, because `URL.hash` is also empty for an address that ends in a bare `#`.
  if (!url.includes('#')) {
    const cover = coverPath.exec(pathname)?.[1]
    if (cover !== undefined) return known(`cover:${cover}`, cover)
    if (publishedPath.test(pathname)) return known(origin + pathname)
    const version = searchParams.get('sha256')
    if (routePath.test(pathname) && isHash(version)) return known(`${origin}${pathname}:${version}`)
  }
  throw new Error('模板缩略图地址无效')
}
