import { isRecord } from '#common/checks.ts'
import { type CloudPath, readAnswer } from '#common/cloud/contract.ts'
import { cleanBridgeError, codeOf, isGone, statusOf } from '#common/failure.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import { type CloudCall, CloudCallError, cloudCaller } from '#ui/kit/cloud/request.ts'
import { isMediaSubmission, mentionsLocalMedia } from '../model/media/local-media.ts'
import { withDeletedProjectsNoticed } from './deleted-project.ts'
import { loadDeferredMedia, loadMediaForRequest } from './local-media.ts'
import type { DeferredMedia } from './picked-files/store.ts'

const TEXTS: CloudPath<'POST'> = '/v1/text/generate'
/** The code of a request that wasn't sent, because its media couldn't be uploaded or the user didn't want it. */
const NOT_SUBMITTED = 'LOCAL_MEDIA_NOT_SUBMITTED'

type NamedMedia = {
  /** The part of the body in which ids stand for media. */
  value: unknown
  /** The body with this part replaced. */
  bodyWith(value: unknown): unknown
}

/** Where a request names local media; undefined if it names none. */
function namedMedia(method: string, path: string, body: unknown): NamedMedia | undefined {
  // A director's request names its pictures inside a JSON text.
  const isPlan = method === 'POST' && path === TEXTS && isRecord(body) && body.kind === 'commerce_director'
  if (!(isPlan || isMediaSubmission(method, path)) || !mentionsLocalMedia(body)) return undefined
  if (!isPlan) return { value: body, bodyWith: value => value }
  return { value: JSON.parse(String(body.text)), bodyWith: value => ({ ...body, text: JSON.stringify(value) }) }
}

/**
 * Uploads the local media that a request names, and replaces their local ids in its body by the cloud's. `load` is
 * called only when a body names such media.
 */
export const namedMediaUploader =
  (load: () => Promise<Pick<DeferredMedia, 'resolve'>>) =>
  async (method: string, path: string, body: unknown): Promise<unknown> => {
    const named = namedMedia(method, path, body)
    if (!named) return body
    const media = await load()
    try {
      return named.bodyWith(await media.resolve(named.value))
    } catch (error) {
      const message = cleanBridgeError(error, '素材上传失败，请重试')
      throw new CloudCallError({ status: 422, code: NOT_SUBMITTED, message })
    }
  }

/**
 * Sends a refused request once more if the cloud has deleted local media that it names: `call` uploads them again. The
 * key stays, since a refused request has created nothing.
 */
export const withDeletedMediaRenewed = (
  call: CloudCall,
  load: () => Promise<Pick<DeferredMedia, 'forgetDeleted'>>,
): CloudCall =>
  (async (...request: Parameters<CloudCall>) => {
    try {
      return await call(...request)
    } catch (error) {
      const [method, path, body] = request
      const isRefused = settlementBy(usualSettling, error) === 'refused' && codeOf(error) !== NOT_SUBMITTED
      const named = isRefused && namedMedia(method, path, body)
      const renew = async () => named && (await load()).forgetDeleted(named.value)
      if (!(await renew().catch(() => false))) throw error
    }
    return call(...request)
  }) as CloudCall

/** The page's one way to the cloud: uploads local media, then sends the request to main/bridge/cloud.ts. */
export const callCloud = withDeletedProjectsNoticed(
  withDeletedMediaRenewed(cloudCaller(namedMediaUploader(loadMediaForRequest), readAnswer), loadDeferredMedia),
)

/** Deletes idempotently: a 404 or 410 counts as success, since an earlier call may have lost its answer. */
export async function deleteOnce(path: CloudPath<'DELETE'>): Promise<void> {
  try {
    await callCloud('DELETE', path)
  } catch (error) {
    if (!isGone(error)) throw error
  }
}

/** The answer to a look-up by an order's key; `unknown` if the cloud has never seen it, which it may say by a 404. */
export const orderLookup = <Answer>(answer: Promise<Answer>) =>
  answer.catch((error): { status: 'unknown' } => {
    if (statusOf(error) === 404) return { status: 'unknown' }
    throw error
  })
