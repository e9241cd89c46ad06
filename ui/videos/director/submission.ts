import type { SnapshotSource } from '#common/account.ts'
import type { PlainRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import type { DirectorResult } from '#ui/creation/model/form/director.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'
import { canGoOn } from './draft.ts'

export type PlanNeeds = {
  snapshot: SnapshotSource
  /** Resolves once the project's draft, with the plan's key and body, would survive a kill of the program. */
  flush(): Promise<unknown>
  api: {
    director(request: PlainRecord, key: string): Promise<{ status?: string }>
    directorResult(key: string): Promise<DirectorResult>
  }
}

/** What is known of a plan after it was sent; `reason` says why that isn't more. */
export type Submitted = { result?: DirectorResult; reason: string }

export const LOOK_UP_FAILED = '查询未完成，请稍后查询原请求'

/** Has a script planned under its key, or finds what has become of that. Nothing when somebody else is signed in. */
export async function submitPlan(
  { snapshot, flush, api }: PlanNeeds,
  { key, body, isKnown }: { key: string; body: PlainRecord; isKnown: boolean },
): Promise<Submitted | undefined> {
  let found: DirectorResult | undefined
  async function find(): Promise<Found<DirectorResult>> {
    found = undefined
    try {
      found = await api.directorResult(key)
      return canGoOn(found) ? { state: 'none' } : { state: 'found', value: found }
    } catch (error) {
      return { state: 'unclear', error: { status: 0, message: cleanBridgeError(error, LOOK_UP_FAILED) } }
    }
  }
  async function send(): Promise<DirectorResult> {
    const { status } = await api.director(body, key)
    return status === 'pending' ? { requestKey: key, stage: 'visual', status } : api.directorResult(key)
  }

  try {
    await flush()
  } catch (error) {
    const result = { requestKey: key, stage: 'visual', status: 'not_found' } as const
    return { result, reason: cleanBridgeError(error, '策划未能保存，请重试') }
  }
  const orders = createSendOnce<DirectorResult>({
    snapshot,
    newKey: () => key,
    // The project's draft holds the request already, and goes on holding it.
    store: {
      read: async () => (isKnown ? { key, body: JSON.stringify(body), at: 0 } : null),
      write: async () => {},
      remove: async () => {},
    },
    send: () => send().catch(failedAnswer),
    find,
    settling: settling.director,
  })
  const outcome = await orders.send(key, body)
  if (outcome.state === 'changed') return undefined
  if (outcome.state === 'done') return { result: outcome.value, reason: '' }
  return { result: found, reason: outcome.error.message || '策划回执待核对，请查询原请求' }
}
