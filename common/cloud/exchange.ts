import { isRecord } from '../checks.ts'
import { codeOf, messageOf, statusOf } from '../failure.ts'

/** The only form in which anybody addresses the cloud. `path` is relative to the API origin. */
export type CloudRequest = {
  method: string
  path: string
  body?: unknown
  idempotencyKey?: string
  workspaceId?: string
}

/** A failed cloud call as it is returned: never thrown. Status 0 means that no answer came. */
export type CloudError = { status: number; message: string; code?: string; details?: Record<string, unknown> }
export type CloudErrorEnvelope = { cloudError: CloudError }

export function isCloudError(value: unknown): value is CloudErrorEnvelope {
  return isRecord(value) && isRecord(value.cloudError)
}

export const cloudError = (status: number, message: string, code?: string): CloudErrorEnvelope => ({
  cloudError: code === undefined ? { status, message } : { status, message, code },
})

/** A failure in the form of an answer: a thrown one would lose its code and status on the way to the page. */
export const failedAnswer = (error: unknown) => cloudError(statusOf(error), messageOf(error), codeOf(error))

/** The answer of `GET /v1/assets/<id>/media`: where the asset's bytes can be fetched for a short while. */
export type MediaTicket = {
  asset: { id: string; kind: string; name?: string; size?: number; duration?: number; created_at?: number }
  url: string
}

/** The whole `localURL` contract: how a vetted file on this machine becomes an address that the page may load. */
export type LocalURL = (
  file: string,
  bytes: number,
  session: { user: { id: string } | null; generation: number },
) => Promise<string> | string

/** How long a body's JSON text may be where its path has no limit of its own. */
export const USUAL_BODY_LIMIT = 20_000
