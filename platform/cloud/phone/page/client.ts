import { useState } from 'react'
import { messageOf } from '#common/failure.ts'
import { createPhoneClient } from '../client.ts'

export const client = createPhoneClient()

/** What outlives the page. Another account on the same phone never reads it. */
export function keptFor<Value>(owner: string, name: string) {
  const key = `morvia-phone-${name}:${owner}`
  return {
    read: (): Value | null => JSON.parse(localStorage.getItem(key) ?? 'null'),
    write: (value: Value) => localStorage.setItem(key, JSON.stringify(value)),
    forget: () => localStorage.removeItem(key),
  }
}

/** One thing at a time, and the sentence of its failure. */
export function useWork() {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  return {
    busy,
    failure,
    async work(what: () => Promise<unknown>) {
      if (busy) return
      setBusy(true)
      setFailure('')
      await what().catch(error => setFailure(messageOf(error)))
      setBusy(false)
    },
  }
}
