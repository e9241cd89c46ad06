import { loadDeferredMedia } from './cloud/local-media.ts'
import { namedMediaUploader } from './cloud/named-media.ts'
import { cloudCaller } from './cloud/request.ts'

export { CloudCallError, type CloudMethod, unwrapCloudResult } from './cloud/request.ts'

/** The page's one way to the cloud. Media that are only on this machine go there with the request that uses them. */
export const callCloud = cloudCaller(namedMediaUploader(loadDeferredMedia))
