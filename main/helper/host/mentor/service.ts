import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { createCompanionStore } from '../plugins/ip-mentor/store.ts'
import { openMentorIndex } from './mentor-index.ts'
import { createOperations, type Operations } from './operations.ts'

export type MentorService = { execute(operation: string, fields: Record<string, unknown>): Promise<unknown> }

/**
 * Has the mentor answer questions of the program's screens. A question is asked once, by its key: what became of it is
 * read from the conversation's log, however often somebody wants to know.
 */
export function createMentorHostService(ctx: HostContext, home: string): MentorService {
  const inOrder = serialQueue()
  const calendar = createCompanionStore(home)
  let opened: Operations | null = null

  async function operations(): Promise<Operations> {
    // One that can't be read isn't kept: it is tried again, and never written over.
    opened ??= createOperations({ ctx, index: await openMentorIndex(home) })
    return opened
  }

  // Hundreds of old conversations take seconds: no operation waits for them. An index that can't be read is reported to
  // the first one that needs it.
  inOrder(operations)
    .then(mentor => mentor.tidy())
    .catch(() => {})

  return {
    execute: (operation, { id, text, key, action, input }) =>
      inOrder(async () => {
        if (operation === 'companion') return calendar.execute(action, input)
        const mentor = await operations()
        switch (operation) {
          case 'list':
          case 'workspace':
          case 'create':
            return mentor[operation]()
          case 'read':
            return mentor.read(String(id))
          case 'request':
            return mentor.request(String(key))
          case 'ask':
            return mentor.ask(String(id), String(text), String(key))
          default:
            throw new Failure('导师操作无效')
        }
      }),
  }
}
