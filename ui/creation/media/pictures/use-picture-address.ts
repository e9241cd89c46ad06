import { useEffect, useState } from 'react'
import type { AddressMemo } from './address-memo.ts'

export type PictureAddress = {
  key: string
  url?: string
  failed?: boolean
  /** Gives the picture up. */
  fail(): void
  /** Forgets where it was found and looks again. */
  retry(): void
}

/** The address of the picture under `key`. `resolve` goes through the memo; another one looks again, none waits. */
export function usePictureAddress(memo: AddressMemo, key: string, resolve?: () => Promise<string>): PictureAddress {
  const [tries, setTries] = useState(0)
  const [found, setFound] = useState<{ key: string; url?: string; failedBy?: unknown }>(() => ({
    key,
    url: memo.known(key),
  }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: a further try is a reason to look again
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
