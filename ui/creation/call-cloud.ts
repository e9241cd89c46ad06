import { type CloudErrorEnvelope, isCloudError } from '#common/cloud/exchange.ts'
import { getDesktopBridge } from '#ui/frame/desktop/bridge.ts'
import { trackApiRequest } from './telemetry.ts'

/** A failed cloud call. `message` is shown to the user unchanged; status 0 means that no answer came. */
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

/** The answer itself, or the failure that it carries, thrown. */
export function unwrapCloudResult<Answer>(answer: Answer | CloudErrorEnvelope): Answer {
  if (isCloudError(answer)) throw new CloudCallError(answer.cloudError)
  return answer
}

export type CloudMethod = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** The page's one way to the cloud. */
export async function callCloud<Answer>(
  method: CloudMethod,
  path: string,
  body?: unknown,
  idempotencyKey?: string,
): Promise<Answer> {
  const start = performance.now()
  const request = { method, path, ...(body !== undefined && { body }), ...(idempotencyKey && { idempotencyKey }) }
  try {
    const answer = unwrapCloudResult(await getDesktopBridge().cloudRequest(request)) as Answer
    trackApiRequest(path, start, 'success')
    return answer
  } catch (error) {
    trackApiRequest(path, start, error instanceof CloudCallError ? 'error' : 'network')
    throw error
  }
}
