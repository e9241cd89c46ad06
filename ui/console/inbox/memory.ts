import { createStore } from '#ui/kit/store.ts'
import { workspaceScopeKey } from '../shared/requests/request.ts'
import { createPendingMemory } from '../shared/requests/use-pending-request.ts'

const createMemory = (scope: string) => ({
  scope,
  /** What is typed and not sent, by conversation. */
  texts: createStore<Record<string, string>>({}),
  sentTexts: createPendingMemory(),
  sentReplies: createPendingMemory(),
  /** Who keeps the inbox busy: a write goes on while another page is looked at. */
  holders: createStore<Record<string, boolean>>({}),
})
export type InboxMemory = ReturnType<typeof createMemory>

let memory = createMemory('')

/**
 * What an agent has typed, and sent without an answer. It outlives a look at another page: whoever came back to an
 * empty box would write the message anew, and the customer might get it twice. Another account or enterprise ends it.
 */
export function inboxMemory(): InboxMemory {
  const scope = workspaceScopeKey()
  if (memory.scope !== scope) memory = createMemory(scope)
  return memory
}
