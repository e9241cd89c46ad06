import type { SnapshotSource } from '#common/account.ts'
import { isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import { hasEnded } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import { type DirectorResult, retimeShots } from '#ui/creation/model/form/director.ts'
import type { DirectorScript } from '#ui/creation/model/form/form.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'

/**
 * The state of a plan: `submitting` is being sent, `pending` is in the cloud. `not_found`: the cloud has no such plan;
 * `interrupted`: it ended after the analysis of the pictures; `unknown`: the request may have arrived or not;
 * `cancelled`: the user no longer waits for it.
 */
type PlanStatus =
  | 'submitting'
  | 'pending'
  | 'succeeded'
  | 'failed'
  | 'cancelled'
  | 'not_found'
  | 'interrupted'
  | 'unknown'
  | (string & {})

/** The plan of a project's video. It is stored in the project's draft before anything is sent. */
export type CommerceDirectorDraft = {
  key: string
  /** The `directorFingerprint` of the form that it was planned for. */
  source: string
  body: PlainRecord
  status: PlanStatus
  /** The cloud's last answer. */
  result?: DirectorResult
  /** The script, with the user's edits. */
  script?: DirectorScript
  edited?: boolean
  message: string
  /** The plan with the script that this one has replaced, without a `previous` of its own. */
  previous?: Omit<CommerceDirectorDraft, 'previous'>
}

export const directorDraftOf = ({ draft: { commerceDirector: stored } }: Pick<CreationProject, 'draft'>) =>
  isRecord(stored) && isKey(stored.key) && isRecord(stored.body) && typeof stored.status === 'string'
    ? (stored as CommerceDirectorDraft)
    : null

/** Whether the request has ended without a script, and can be resumed under its own key. */
export const canGoOn = ({ status }: Pick<CommerceDirectorDraft, 'status'>) =>
  status === 'not_found' || status === 'interrupted'

/** Whether the outcome of the request is still unknown: there must not be a second one. */
export const isOpenPlan = (draft: CommerceDirectorDraft | null) => draft !== null && !hasEnded(draft) && !canGoOn(draft)

/** Whether the user is waiting for the plan. */
export const isPlanning = (draft: CommerceDirectorDraft | null) => isOpenPlan(draft) && draft?.status !== 'unknown'

export const isDirectorScriptEdited = ({ edited, script, result }: CommerceDirectorDraft): boolean =>
  edited ?? (script !== undefined && JSON.stringify(script) !== JSON.stringify(result?.script))

/** Fits an unedited script to the duration that was ordered. */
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

/** The outcome of a submission; `reason` says why there is no result, or only an unfinished one. */
export type Submitted = { result?: DirectorResult; reason: string }

export const LOOK_UP_FAILED = '查询未完成，请稍后查询原请求'

/** Submits a plan under its idempotency key, or looks it up. Undefined when another account has signed in. */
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
    // The project's draft has stored the request already, and keeps it.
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
