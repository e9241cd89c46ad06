import { isRecord } from '#common/checks.ts'
import { type CloudPath, readAnswer } from '#common/cloud/contract.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { CloudCallError, cloudCaller } from '#ui/kit/cloud/request.ts'
import { isMediaSubmission, mentionsLocalMedia } from '../model/media/local-media.ts'
import { loadDeferredMedia } from './local-media.ts'
import type { DeferredMedia } from './picked-files/store.ts'

const TEXTS: CloudPath<'POST'> = '/v1/text/generate'

/**
 * Uploads the local media that a request names, and replaces their local ids in its body by the cloud's. `load` is
 * called only when a body names such media.
 */
export const namedMediaUploader =
  (load: () => Promise<Pick<DeferredMedia, 'resolve'>>) =>
  async (method: string, path: string, body: unknown): Promise<unknown> => {
    // A director's request names its pictures inside a JSON text.
    const isPlan = method === 'POST' && path === TEXTS && isRecord(body) && body.kind === 'commerce_director'
    if (!(isPlan || isMediaSubmission(method, path)) || !mentionsLocalMedia(body)) return body
    const media = await load()
    try {
      if (!isPlan) return await media.resolve(body)
      return { ...body, text: JSON.stringify(await media.resolve(JSON.parse(String(body.text)))) }
    } catch (error) {
      const message = cleanBridgeError(error, '素材上传失败，请重试')
      throw new CloudCallError({ status: 422, code: 'LOCAL_MEDIA_NOT_SUBMITTED', message })
    }
  }

/** The page's one way to the cloud: uploads local media, then sends the request to main/bridge/cloud.ts. */
export const callCloud = cloudCaller(namedMediaUploader(loadDeferredMedia), readAnswer)

/** Deletes idempotently: a 404 or 410 counts as success, since an earlier call may have lost its answer. */
export async function deleteOnce(path: CloudPath<'DELETE'>): Promise<void> {
  try {
    await callCloud('DELETE', path)
  } catch (error) {
    if (!isGone(error)) throw error
  }
}
