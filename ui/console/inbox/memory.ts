import { serialQueue } from '#common/queues.ts'
import { createStore } from '#ui/kit/store.ts'
import { workspaceScopeKey } from '../shared/requests/request.ts'
import { accountMemory, createPendingMemory } from '../shared/requests/use-pending-request.ts'
import { createTypedTexts } from './talk/typed-texts.ts'

function createMemory(scope: string) {
  /** What keeps the inbox busy: a write goes on while another page is looked at. */
  const holders = createStore<Record<string, boolean>>({})
  const inOrder = serialQueue()
  let open = 0
  return {
    scope,
    typed: createTypedTexts(),
    sentTexts: createPendingMemory(),
    sentReplies: createPendingMemory(),
    holders,
    /** False when the account was signed out before its turn: the work must not run under another account. */
    async inTurn(work: () => Promise<void>): Promise<boolean> {
      open++
      holders.set({ run: true })
      try {
        return await inOrder(async () => {
          if (workspaceScopeKey() !== scope) return false
          await work()
          return true
        })
      } finally {
        open--
        if (open === 0) holders.set({ run: false })
      }
    },
  }
}
export type InboxMemory = ReturnType<typeof createMemory>

/**
 * The agent's drafts and pending messages, kept across page changes and sign-outs: without them a message of unknown
 * outcome would be typed again and could reach the customer twice.
 */
export const inboxMemory = accountMemory(createMemory)
