import { useEffect } from 'react'
import { pause } from '#common/waiting.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

type Poll = {
  /** What is followed; while it is empty nothing is asked, and another one ends the asking for the earlier. */
  of: string | null | undefined | false
  everyMs: number
  /** Asks only after one period. */
  later?: boolean
  /** `isStill` tells after a wait whether the answer is still wanted. */
  ask(isStill: () => boolean): Promise<unknown>
}

/** Asks again and again how something stands, one question at a time. A question that fails is put again. */
export function usePoll({ of, everyMs, later = false, ask }: Poll): void {
  const latest = useLatest(ask)
  useEffect(() => {
    if (!of) return
    const stop = new AbortController()
    const { signal } = stop
    async function follow() {
      if (later) await pause(everyMs, signal)
      while (!signal.aborted) {
        await latest.current(() => !signal.aborted).catch(() => {})
        await pause(everyMs, signal)
      }
    }
    follow().catch(() => {})
    return () => stop.abort()
  }, [of, everyMs, later])
}
