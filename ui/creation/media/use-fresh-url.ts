import { useState } from 'react'
import { cloudApi } from '../cloud/cloud-api.ts'

const ONCE_IN_MS = 60_000

/**
 * The address of a medium that a form holds. It may have ended since it was put there: whoever fails to load it asks
 * with `renew`, which answers whether there is another one now.
 */
export function useFreshUrl({ id, url = '' }: { id: string; url?: string }) {
  const [fresh, setFresh] = useState({ instead: '', url: '', at: 0 })
  async function renew(): Promise<boolean> {
    // What can't be loaded with a new address either is broken.
    if (!url || Date.now() - fresh.at < ONCE_IN_MS) return false
    const found = await cloudApi.media(id).catch(() => undefined)
    setFresh({ instead: url, url: found?.url ?? url, at: Date.now() })
    return found !== undefined && found.url !== url
  }
  return { url: fresh.instead === url ? fresh.url : url, renew }
}
