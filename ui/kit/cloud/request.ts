import type { CallerOf, CloudRequests, readAnswer } from '#common/cloud/contract.ts'
import { type CloudErrorEnvelope, isCloudError } from '#common/cloud/exchange.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { codeOf, messageOf, statusOf } from '#common/failure.ts'
import { getDesktopBridge } from '../desktop/bridge.ts'
import { trackApiRequest } from './telemetry.ts'

/** A failed cloud call. `message` is shown to the user unchanged; status 0 means that the call never left this machine. */
export class CloudCallError extends Error {
  readonly status: number
  readonly code: string | undefined
  readonly details: unknown

  constructor({ status, message, code, details }: CloudErrorEnvelope['cloudError']) {
    super(message)
    this.name = 'CloudCallError'
    this.status = status
    this.code = typeof code === 'string' ? code : undefined
    this.details = details
  }
}

/** Returns the answer, or throws the error that it carries. */
export function unwrapCloudResult<Answer>(answer: Answer | CloudErrorEnvelope): Answer {
  if (isCloudError(answer)) throw new CloudCallError(answer.cloudError)
  return answer
}

export type { CloudMethod }

/** Calls the cloud. Calls that create something or cost money take an idempotency key. */
export type CloudCall = CallerOf<CloudRequests>

/**
 * Creates a function that calls the cloud. `prepare` may replace the request's body before it is sent; `read` parses
 * the answer.
 */
export const cloudCaller = (
  prepare = async (_: CloudMethod, __: string, body: unknown) => body,
  read: typeof readAnswer = (_, __, answer) => answer,
): CloudCall =>
  (async (method: CloudMethod, path: string, body?: unknown, idempotencyKey?: string) => {
    const start = performance.now()
    let answer: unknown
    try {
      const sent = body === undefined ? undefined : await prepare(method, path, body)
      const request = {
        method,
        path,
        ...(sent !== undefined && { body: sent }),
        ...(idempotencyKey && { idempotencyKey }),
      }
      answer = unwrapCloudResult(await getDesktopBridge().cloudRequest(request))
    } catch (error) {
      trackApiRequest(path, start, error instanceof CloudCallError ? 'error' : 'network')
      throw error
    }
    trackApiRequest(path, start, 'success')
    return readBy(read, method, path, answer)
  }) as CloudCall

/** An answer that can't be parsed counts as no answer: status 0. */
function readBy(read: typeof readAnswer, method: CloudMethod, path: string, answer: unknown): unknown {
  try {
    return read(method, path, answer)
  } catch (error) {
    throw new CloudCallError({ status: statusOf(error), message: messageOf(error), code: codeOf(error) })
  }
}

/** For requests whose body refers to no media files. The upload of media itself uses it, too. */
export const requestCloud = cloudCaller()
