import { type CloudPath, readAnswer } from '#common/cloud/contract.ts'
import { isGone } from '#common/failure.ts'
import { cloudCaller } from '#ui/kit/cloud/request.ts'
import { loadDeferredMedia } from './local-media.ts'
import { namedMediaUploader } from './named-media.ts'

export { CloudCallError, type CloudMethod, unwrapCloudResult } from '#ui/kit/cloud/request.ts'

/** The page's one way to the cloud. Media that are only on this machine go there with the request that uses them. */
export const callCloud = cloudCaller(namedMediaUploader(loadDeferredMedia), readAnswer)

/** What is gone already was deleted on another device, or by an earlier press whose answer was lost: it is as it was wanted. */
export async function deleteOnce(path: CloudPath<'DELETE'>): Promise<void> {
  try {
    await callCloud('DELETE', path)
  } catch (error) {
    if (!isGone(error)) throw error
  }
}
