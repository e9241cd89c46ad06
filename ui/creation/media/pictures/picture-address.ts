import { useEffect, useState } from 'react'

/** `lasting`: a local file, whose URL is valid for the whole session. */
type FoundAddress = { url: string; lasting: boolean }

type Entry = { result: Promise<string>; until: number; url?: string }

type AddressMemo = ReturnType<typeof createAddressMemo>

const SIGNED_FOR = 60_000

/** A cache of picture URLs with at most `most` entries. Concurrent lookups of a key share one request. */
export function createAddressMemo(most: number) {
  const entries = new Map<string, Entry>()
  function live(key: string) {
    const entry = entries.get(key)
    return entry && entry.until > Date.now() ? entry : undefined
  }

  return {
    known: (key: string): string | undefined => live(key)?.url,
    forget: (key: string) => void entries.delete(key),
    clear: () => entries.clear(),
    resolve(key: string, lookUp: () => Promise<FoundAddress>): Promise<string> {
      const shared = live(key)
      if (shared) return shared.result
      const entry: Entry = {
        until: Date.now() + SIGNED_FOR,
        result: lookUp().then(
          ({ url, lasting }) => {
            entry.url = url
            if (lasting) entry.until = Number.POSITIVE_INFINITY
            return url
          },
          error => {
            if (entries.get(key) === entry) entries.delete(key)
            throw error
          },
        ),
      }
      entries.set(key, entry)
      const [oldest] = entries.keys()
      if (entries.size > most && oldest !== undefined) entries.delete(oldest)
      return entry.result
    },
  }
}

export type PictureAddress = {
  key: string
  url?: string
  failed?: boolean
  /** Marks the picture as failed. */
  fail(): void
  /** Drops the cached URL and looks it up again. */
  retry(): void
}

/** The URL of the picture under `key`, from the cache or from a memoised `resolve`. Without `resolve` it waits. */
export function usePictureAddress(memo: AddressMemo, key: string, resolve?: () => Promise<string>): PictureAddress {
  const [tries, setTries] = useState(0)
  const [found, setFound] = useState<{ key: string; url?: string; failedBy?: unknown }>(() => ({
    key,
    url: memo.known(key),
  }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: another try looks the URL up again
  useEffect(() => {
    let wanted = true
    resolve?.().then(
      url => wanted && setFound(shown => (shown.key === key && shown.url === url ? shown : { key, url })),
      () => wanted && setFound({ key, failedBy: resolve }),
    )
    return () => {
      wanted = false
    }
  }, [key, resolve, tries])

  const current = found.key === key
  return {
    key,
    url: current ? found.url : memo.known(key),
    failed: current && 'failedBy' in found && found.failedBy === resolve,
    fail() {
      memo.forget(key)
      setFound({ key, failedBy: resolve })
    },
    retry() {
      memo.forget(key)
      setFound({ key })
      setTries(tries + 1)
    },
  }
}
