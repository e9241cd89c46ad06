import { useEffect, useMemo, useState } from 'react'
import type { Conversation, ResponseReminder } from '#common/console/conversations.ts'

const EVERY = 1000

/** Whether a customer has waited too long: the cloud said so, or the time since its answer makes it so. */
export const isLate = (reminder: ResponseReminder, receivedAt: number, now: number): boolean =>
  reminder.overdue || reminder.elapsed_seconds + Math.max(0, now - receivedAt) / 1000 >= reminder.threshold_seconds

type Page = { items: readonly Conversation[]; received_at: number }

/** The conversations that have waited too long; marks appear without a new answer of the cloud. */
export function useLate(pages: readonly Page[]): ReadonlySet<string> {
  const [clock, setClock] = useState(() => performance.now())
  const { late, waits } = useMemo(() => {
    const late = new Set<string>()
    let waits = false
    for (const { items, received_at } of pages)
      for (const { id, response_reminder } of items)
        if (!response_reminder) late.delete(id)
        else if (isLate(response_reminder, received_at, clock)) late.add(id)
        else waits = true
    return { late, waits }
  }, [pages, clock])

  useEffect(() => {
    if (!waits) return
    const ticker = setInterval(() => setClock(performance.now()), EVERY)
    return () => clearInterval(ticker)
  }, [waits])
  return late
}
