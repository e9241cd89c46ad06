import { hasExpired, type MediaAsset } from '#common/creation/media.ts'

const EVERY_MS = 240_000

type WatchedMedia = Pick<MediaAsset, 'id' | 'expires_at'> & { url?: string }

/**
 * Fetches a URL for all media that have none yet. With `fresh` it also renews them regularly, and when the window
 * gets the focus. Returns a function that stops it: `tell` isn't called after that.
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
      // Retried with the next look; until then the screen shows a placeholder.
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
