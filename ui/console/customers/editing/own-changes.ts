import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { type SerialQueue, serialQueue } from '#common/queues.ts'
import { workspaceScopeKey } from '../../shared/requests/request.ts'
import { accountMemory } from '../../shared/requests/use-pending-request.ts'

/** What a change of one part has made of the customer's version. */
type Step = { part: string; from: number; to: number }

const customers = accountMemory(() => new Map<string, { inOrder: SerialQueue; steps: Step[] }>())

/**
 * Changes of a customer one after another. A phone number and a tag that follow each other at once are both based on the
 * version that is on the screen; the second one would be refused as if a colleague had been quicker. `write` is therefore
 * given the version that the changes of other parts have led to. The same part stays with its own version: its new value
 * was made of the old one.
 */
export async function changeInOrder(
  { id, part, version }: { id: string; part: string; version: number },
  write: (version: number) => Promise<unknown>,
): Promise<void> {
  const scope = workspaceScopeKey()
  const all = customers()
  const own = all.get(id) ?? { inOrder: serialQueue(), steps: [] }
  all.set(id, own)
  await own.inOrder(async () => {
    if (workspaceScopeKey() !== scope)
      throw new Failure('登录账号已变化', { code: 'AUTH_SESSION_CHANGED', status: 401 })
    const from = own.steps.reduce((now, step) => (step.from === now && step.part !== part ? step.to : now), version)
    const stored = await write(from)
    if (isRecord(stored) && stored.id === id && typeof stored.version === 'number')
      own.steps.push({ part, from, to: stored.version })
  })
}
