import { useRef, useState } from 'react'

/** Runs one piece of work at a time: `alone` returns null without starting anything while other work runs. */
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
