import type { HistoryPage } from '#common/console/conversations.ts'

/** Where a page of a customer's history begins. */
export type Cursor = { conversation_id?: string; before_id?: string }

/** Where older messages begin: in the same conversation, or in the one before. */
export function olderThan({ conversation_id, before_id, previous_conversation_id }: HistoryPage): Cursor | undefined {
  if (conversation_id && before_id) return { conversation_id, before_id }
  return previous_conversation_id ? { conversation_id: previous_conversation_id } : undefined
}

/** The oldest first, each message once: the first place that it has counts. */
export function messagesOf(pages: readonly HistoryPage[]) {
  const seen = new Set<string>()
  return [...pages]
    .reverse()
    .flatMap(({ items }) => items)
    .filter(({ id }) => !seen.has(id) && seen.add(id))
}
