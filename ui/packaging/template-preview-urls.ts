/*
 * Decides under which key a template preview is remembered and which URL is shown for it. Callers
 * build a key first and resolve with it; the resolver is asked only for cloud addresses, and its
 * answer is shared through one module-wide memo.
 */
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { createAddressMemo } from '#ui/creation/media/pictures/picture-address.ts'
import { developmentOrigin } from '#ui/kit/desktop/bridge.ts'

type Resolver = DovrelDesktop['getTemplatePreview']

export const templatePreviewUrlCache = createAddressMemo(2000)
export const cachedTemplatePreviewUrl = templatePreviewUrlCache.known
export const forgetTemplatePreviewUrl = templatePreviewUrlCache.forget

const publishedPath = /^\/(?:releases\/templates|media\/cover-templates|assets\/cover-library)\//
const posterPath = /^\/v1\/templates\/.+\/preview\/poster$/

/** The cache key of a preview, without the changing signature in its URL. */
export function templatePreviewCacheKey(scope: string, address: string, sha256?: string): string {
  // Tested before the hash, so a relative address is keyed by its own text even when `sha256` is
  // given.
  if (!URL.canParse(address)) return `${scope}:${address}`
  if (sha256) return `${scope}:${sha256}`
  const { origin, pathname, searchParams } = new URL(address)
  if (publishedPath.test(pathname)) return `${scope}:${origin}${pathname}`
  // A poster URL with `?sha256=b&sign=1` gets a key ending in `/preview/poster:b`; without
  // `sha256` the whole address, signature included, is the key.
  const version = posterPath.test(pathname) ? searchParams.get('sha256') : null
  return version === null ? `${scope}:${address}` : `${scope}:${origin}${pathname}:${version}`
}

function isFromCloud(url: string): boolean {
  if (url.startsWith('https://')) return true
  const origin = URL.canParse(url) && developmentOrigin()
  return Boolean(origin) && url.startsWith(`${origin}/`)
}

/** The URL to show: the local copy's where the program caches previews, else the given one. */
export const resolveTemplatePreviewUrl = (key: string, input: Parameters<Resolver>[0], resolver?: Resolver) =>
  templatePreviewUrlCache.resolve(key, async () => {
    // Only an answer from the resolver counts as lasting; the given URL, used as the fallback,
    // doesn't.
    const kept = resolver && isFromCloud(input.url) ? await resolver(input) : null
    return { url: kept?.url ?? input.url, lasting: Boolean(kept) }
  })
