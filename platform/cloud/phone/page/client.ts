import { useEffect, useState } from 'react'
import { Failure, messageOf } from '#common/failure.ts'
import { pause, within } from '#common/waiting.ts'
import { createPhoneClient } from '../client.ts'

export const client = createPhoneClient()

/** A value in the browser's storage, kept separately for each account. */
export function storedFor<Value>(owner: string, name: string) {
  const key = `morvia-phone-${name}:${owner}`
  return {
    read: (): Value | null => JSON.parse(localStorage.getItem(key) ?? 'null'),
    write: (value: Value) => localStorage.setItem(key, JSON.stringify(value)),
    forget: () => localStorage.removeItem(key),
  }
}

/** The timeout of a poll: on a dead connection an answer may never come. */
const TIMEOUT_MS = 30_000

/** Polls while the page is visible. The pause begins when the last poll has ended. */
export function usePolling(what: (signal: AbortSignal) => Promise<unknown>, everyMs: number, isWanted = true) {
  useEffect(() => {
    if (!isWanted) return
    const ending = new AbortController()
    const { signal } = ending
    const late = () => new Failure('网络连接中断，请稍后重试')
    const repeat = async () => {
      while (!signal.aborted) {
        if (document.visibilityState === 'visible') await within(TIMEOUT_MS, what(signal), late).catch(() => {})
        await pause(everyMs, signal)
      }
    }
    repeat().catch(() => {})
    return () => ending.abort()
  }, [what, everyMs, isWanted])
}

/** Runs one action at a time, with its pending state and failure message. */
export function useAction() {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  return {
    busy,
    failure,
    async run(what: () => Promise<unknown>) {
      if (busy) return
      setBusy(true)
      setFailure('')
      await what().catch(error => setFailure(messageOf(error)))
      setBusy(false)
    },
  }
}
