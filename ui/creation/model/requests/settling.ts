import { isRecord } from '#common/checks.ts'
import type { GenerationJob, GenerationKind } from '#common/creation/jobs.ts'
import type { SettleTable } from '#common/send-once.ts'

/**
 * Somebody else may be signed in by now, or the sign-in couldn't be confirmed:
 * that says nothing about the request, whatever status comes with it.
 */
const accountFailures = {
  '401': 'unclear',
  AUTH_SESSION_EXPIRED: 'unclear',
  AUTH_SESSION_CHANGED: 'unclear',
  AUTH_STATE_CHANGING: 'unclear',
} as const satisfies SettleTable

const refusedBy = (...statuses: number[]): SettleTable => ({
  ...Object.fromEntries(statuses.map(status => [status, 'refused'])),
  ...accountFailures,
})

const anyRefusal: SettleTable = { '4xx': 'refused', ...accountFailures }

/**
 * Which answers end a request for certain, by what was asked for. Rows are codes, statuses or "4xx"; the first that
 * fits in this order counts, and what has no row leaves the request open.
 */
export const settling = {
  /** Voice, digital human, effects, cover and photo edit, one by one or in one go. */
  generation: anyRefusal,
  voicePreview: anyRefusal,
  /** Looked up by its key after any failure. */
  title: {},
  creationVideo: refusedBy(400, 402, 403, 404, 409, 410, 422),
  creationPrompt: refusedBy(400, 403, 404, 410, 422),
  remix: refusedBy(400, 403, 404, 409, 410, 422),
  remixText: refusedBy(400, 403, 410, 422),
  voiceCreation: refusedBy(400, 422),
} as const satisfies Record<string, SettleTable>

export type RequestFamily = keyof typeof settling

/** What a failed call says about its request. */
export function settlementOf(family: RequestFamily, error: unknown): 'refused' | 'unclear' {
  const { status, code } = isRecord(error) ? error : {}
  const table: SettleTable = settling[family]
  const rows = [code, status, `${Math.floor(Number(status) / 100)}xx`].map(String)
  const row = rows.find(name => Object.hasOwn(table, name))
  return (row !== undefined && table[row]) || 'unclear'
}

/** Whether a call failed because of the account and not because of what was asked. */
export function isAccountChangeError(error: unknown): boolean {
  const { status, code } = isRecord(error) ? error : {}
  return Object.hasOwn(accountFailures, String(code)) || status === 401
}

/** Whether a failed job may have made something after all: its request stays open, and asking again finds the same job. */
export const isUnclearJobOutcome = (kind: GenerationKind, { error }: Pick<GenerationJob, 'error'>) =>
  error === 'PROVIDER_SUBMISSION_UNKNOWN' ||
  (error === 'IMAGE_DOWNLOAD_FAILED' && (kind === 'outfit' || kind === 'cover'))
