import { isRecord } from '../checks.ts'
import { codeOf, messageOf, statusOf } from '../failure.ts'

/** A request to the cloud. `path` is relative to the API origin. */
export type CloudRequest = {
  method: string
  path: string
  body?: unknown
  idempotencyKey?: string
  workspaceId?: string
}

/** A failed call. It is returned and never thrown. Status 0: it never left this machine; a lost connection is a 503. */
export type CloudError = { status: number; message: string; code?: string; details?: Record<string, unknown> }
export type CloudErrorEnvelope = { cloudError: CloudError }

export function isCloudError(value: unknown): value is CloudErrorEnvelope {
  return isRecord(value) && isRecord(value.cloudError)
}

export const cloudError = (status: number, message: string, code?: string): CloudErrorEnvelope => ({
  cloudError: code === undefined ? { status, message } : { status, message, code },
})

/** The code of a 404 that the cloud didn't write itself. Its status is 502. */
export const NO_SUCH_SERVICE = 'CLOUD_SERVICE_NOT_FOUND'

/**
 * Whether a cloud older than this program may lack what was asked for. Only for reads that can do without it: a
 * gateway's passing page looks the same.
 */
export const lacksService = (error: unknown): boolean => statusOf(error) === 404 || codeOf(error) === NO_SUCH_SERVICE

/** Converts an error to an envelope: a thrown error would lose its code and status on the way to the page. */
export const failedAnswer = (error: unknown) => cloudError(statusOf(error), messageOf(error), codeOf(error))

/** The answer of `GET /v1/assets/<id>/media`: a short-lived download URL. */
export type MediaTicket = {
  asset: { id: string; kind: string; name?: string; size?: number; duration?: number; created_at?: number }
  url: string
}

/** Gives the page a URL for a file on this machine. The file must have been checked before. */
export type LocalURL = (
  file: string,
  bytes: number,
  session: { user: { id: string } | null; generation: number },
) => Promise<string> | string

/** What the page is told about a body over its limit, which was never sent: a thrown error's code doesn't reach it. */
export const BODY_TOO_LARGE = '请求内容过大'

/** The longest JSON of a body, for paths without a limit of their own. */
export const USUAL_BODY_LIMIT = 20_000
