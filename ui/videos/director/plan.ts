import type { SnapshotSource } from '#common/account.ts'
import { isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import { type DirectorResult, type DirectorScript, retimeShots } from '#ui/creation/model/form/director.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'

/**
 * How far a plan has come: `submitting` from here, `pending` in the cloud, or at its end. The cloud doesn't know a
 * `not_found` one; an `interrupted` one ended after the pictures were looked at; of an `unknown` one nobody knows
 * whether it has arrived.
 */
type PlanStatus =
  'submitting' | 'pending' | 'succeeded' | 'failed' | 'not_found' | 'interrupted' | 'unknown' | (string & {})

/** The plan of a project's video. It stands in the project's draft before anything is sent. */
export type CommerceDirectorDraft = {
  key: string
  /** The `directorFingerprint` of the form that it was planned for. */
  source: string
  body: PlainRecord
  status: PlanStatus
  /** What the cloud has said last. */
  result?: DirectorResult
  /** As the user has left it. */
  script?: DirectorScript
  edited?: boolean
  message: string
  /** The last one that had a script, without the one before that. */
  previous?: Omit<CommerceDirectorDraft, 'previous'>
}

export const directorDraftOf = ({ draft: { commerceDirector: stored } }: Pick<CreationProject, 'draft'>) =>
  isRecord(stored) && isKey(stored.key) && isRecord(stored.body) && typeof stored.status === 'string'
    ? (stored as CommerceDirectorDraft)
    : null

/** The user waits for the plan. */
export const isPlanning = (draft: CommerceDirectorDraft | null) =>
  draft?.status === 'submitting' || draft?.status === 'pending'

/** Nobody knows yet what becomes of the request: there must not be a second one. */
export const isOpenPlan = (draft: CommerceDirectorDraft | null) => isPlanning(draft) || draft?.status === 'unknown'

/** The request hasn't led to a script, and can go on under its own key. */
export const canGoOn = ({ status }: Pick<CommerceDirectorDraft, 'status'>) =>
  status === 'not_found' || status === 'interrupted'

export const isDirectorScriptEdited = ({ edited, script, result }: CommerceDirectorDraft): boolean =>
  edited ?? (script !== undefined && JSON.stringify(script) !== JSON.stringify(result?.script))

/** A script that nobody has touched fills the video that was ordered. */
export function fitDirectorDraft(draft: CommerceDirectorDraft): CommerceDirectorDraft {
  const { script, body } = draft
  const seconds = isRecord(body.params) ? Number(body.params.duration) : 0
  if (!script || !seconds || isDirectorScriptEdited(draft)) return draft
  const fitted = retimeShots(script, seconds)
  return fitted === script ? draft : { ...draft, script: fitted, edited: false }
}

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
