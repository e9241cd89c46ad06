import { useRef, useState } from 'react'

/** One thing at a time: work that is asked for while other work runs isn't begun, and its answer is null. */
export function useAlone() {
  const running = useRef(false)
  const [busy, setBusy] = useState(false)

  async function alone<Answer>(work: () => Promise<Answer>): Promise<Answer | null> {
    if (running.current) return null
    running.current = true
    setBusy(true)
    try {
      return await work()
    } finally {
      running.current = false
      setBusy(false)
    }
  }
  return { busy, alone }
}
