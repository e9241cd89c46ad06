import { isRecord } from '#common/checks.ts'
import type { GenerationJob, GenerationKind } from '#common/creation/jobs.ts'
import { type SettleTable, settlementBy } from '#common/send-once.ts'

const refusedBy = (...statuses: number[]): SettleTable =>
  Object.fromEntries(statuses.map(status => [status, 'refused']))

const anyRefusal: SettleTable = { '4xx': 'refused' }

/** Which answers end a request for certain, by what was asked for. What has no row leaves the request open. */
export const settling = {
  /** Voice, digital human, effects, cover and photo edit, one by one or in one go. */
  generation: anyRefusal,
  voicePreview: anyRefusal,
  /** Looked up by its key after any failure. */
  title: {},
  /** The script of a product or store video: looked up, too. */
  director: {},
  creationVideo: refusedBy(400, 402, 403, 404, 409, 410, 422),
  creationPrompt: refusedBy(400, 403, 404, 410, 422),
  /** 402 as well: an open remix locks its whole editor, also for a user who can't pay now. */
  remix: refusedBy(400, 402, 403, 404, 409, 410, 422),
  remixText: refusedBy(400, 403, 410, 422),
  voiceCreation: refusedBy(400, 422),
  /** Binding accounts and publishing to them. */
  social: refusedBy(400, 401, 403, 404, 409, 410, 413, 415, 422, 429),
  /** Copies and their revisions. Its ledger reads this row itself: for it a 401 is definite, too. */
  text: refusedBy(400, 401, 403, 404, 410, 413, 422, 429),
  /** Looked up by its key at the next press, after any failure. */
  copyVariant: {},
  /** Searches of the video platform. Their client reads this row itself, and takes a broken connection for a no. */
  discovery: refusedBy(400, 401, 403, 409, 410, 413, 422, 429, 503),
} as const satisfies Record<string, SettleTable>

export type RequestFamily = keyof typeof settling

/** What a failed call says about its request. */
export const settlementOf = (family: RequestFamily, error: unknown) => settlementBy(settling[family], error)

const accountCodes: readonly unknown[] = ['AUTH_SESSION_EXPIRED', 'AUTH_SESSION_CHANGED', 'AUTH_STATE_CHANGING']

/** Whether a call failed because of the account and not because of what was asked. */
export const isAccountChangeError = (error: unknown): boolean =>
  isRecord(error) && (error.status === 401 || accountCodes.includes(error.code))

/** Whether a failed job may have made something after all: its request stays open, and asking again finds the same job. */
export const isUnclearJobOutcome = (kind: GenerationKind, { error }: Pick<GenerationJob, 'error'>) =>
  error === 'PROVIDER_SUBMISSION_UNKNOWN' ||
  (error === 'IMAGE_DOWNLOAD_FAILED' && (kind === 'outfit' || kind === 'cover'))
