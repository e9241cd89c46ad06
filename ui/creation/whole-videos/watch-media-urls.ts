import { hasExpired, type MediaAsset } from '#common/creation/media.ts'

const EVERY_MS = 240_000

type WatchedMedia = Pick<MediaAsset, 'id' | 'expires_at'> & { url?: string }

/**
 * Fetches an address for all media that have none yet. With `fresh` it fetches new ones before they end, and when the
 * user comes back to the window. Call the answered function to stop: no address is told after that.
 */
export function watchMediaUrls(
  items: () => readonly WatchedMedia[],
  fetchMedia: (id: string) => Promise<{ url: string }>,
  tell: (id: string, url: string) => void,
  fresh: boolean,
  page: Pick<EventTarget, 'addEventListener' | 'removeEventListener'> = window,
): () => void {
  const fetching = new Set<string>()
  let stopped = false

  async function renew(id: string) {
    fetching.add(id)
    try {
      const { url } = await fetchMedia(id)
      if (!stopped) tell(id, url)
    } catch {
      // The screen shows the medium without its picture; the next look tries again.
    }
    fetching.delete(id)
  }
  function look() {
    for (const { id, url, expires_at } of items())
      if (!fetching.has(id) && !hasExpired(expires_at) && (fresh || !url)) void renew(id)
  }

  look()
  const timer = fresh ? setInterval(look, EVERY_MS) : undefined
  if (fresh) page.addEventListener('focus', look)
  return () => {
    stopped = true
    clearInterval(timer)
    page.removeEventListener('focus', look)
  }
}
