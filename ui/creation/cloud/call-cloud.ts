import { cloudCaller } from '#ui/kit/cloud/request.ts'
import { loadDeferredMedia } from './local-media.ts'
import { namedMediaUploader } from './named-media.ts'

export { CloudCallError, type CloudMethod, unwrapCloudResult } from '#ui/kit/cloud/request.ts'

/** The page's one way to the cloud. Media that are only on this machine go there with the request that uses them. */
export const callCloud = cloudCaller(namedMediaUploader(loadDeferredMedia))
