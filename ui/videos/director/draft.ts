import { isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { type DirectorResult, type DirectorScript, retimeShots } from '#ui/creation/model/form/director.ts'

/**
 * How far a plan has come: `submitting` from here, `pending` in the cloud, or at its end. The cloud doesn't know a
 * `not_found` one; an `interrupted` one ended after the pictures were looked at; of an `unknown` one nobody knows
 * whether it has arrived.
 */
export type PlanStatus =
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
