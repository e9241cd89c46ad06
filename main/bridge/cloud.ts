/*
 * Builds the handlers that reach the cloud or open an address in the browser. Plain requests go
 * straight to the cloud client, uploads are also offered to the local caches, and private-customer
 * requests need a policy row before they are sent. Addresses for the browser come from the support
 * service or have to pass promotionURL first. Several entries are bare method references that the
 * guard calls without a receiver, so those methods must not depend on `this`.
 */
import { cloudError, isCloudError } from '#common/cloud/exchange.ts'
import { consoleRow } from '#common/cloud/policies/private-customer-policy.ts'
import { webSiteOrigins } from '#common/product.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { Services } from '../services.ts'
import type { Handlers } from './guard.ts'

/** Calls to the cloud, uploads, and URLs that open in the user's browser. */
export function cloudChannels({
  shell,
  cloud,
  services,
  warn = console.warn,
}: {
  shell: Pick<DesktopShell, 'openAddress'>
  cloud: CloudClient
  services: Pick<Services, 'readAudio' | 'portrait' | 'previewMedia' | 'brandImages' | 'support' | 'customerConsole'>
  warn?(message: string, error: unknown): void
}) {
  const { portrait, previewMedia, brandImages, support, customerConsole } = services
  /** The caches that keep a copy of an upload, with the warning for a failed copy: the upload itself has succeeded. */
  const uploadCaches = [
    [portrait, '原片本地缓存未完成，预览时会重新读取'],
    [previewMedia, '参考视频本地缓存未完成，预览时会重新读取'],
    [brandImages, '图片资料本地缓存未完成，预览时会重新读取'],
  ] as const

  return {
    'dovrel:cloud-request': request => cloud.request(request),
    'dovrel:cloud-upload': async input => {
      // A failed upload rejects here, before any cache is touched. Afterwards the caches are tried
      // one after the other, and each rejection is caught on its own, so one full disk neither
      // stops the next cache nor loses the asset.
      const asset = await cloud.upload(input)
      for (const [cache, warning] of uploadCaches)
        await cache.rememberUpload(input, asset).catch((error: unknown) => warn(warning, error))
      return asset
    },
    'dovrel:avatar-pair-prepare': cloud.prepareAvatarPair,
    'dovrel:avatar-pair-release': cloud.releaseAvatarPair,
    'dovrel:read-audio': services.readAudio,
    'dovrel:support-entries': support.entries,
    'dovrel:open-customer-service': async input => shell.openAddress(support.officialUrl(input?.url)),
    'dovrel:open-promotion': async input => shell.openAddress(promotionURL(input?.url, cloud.origin)),

    'dovrel:private-customer-request': async request => {
      // The row both permits the request and may carry a converter for its answer. Without a row
      // nothing is sent, and the page gets a 422 as a returned value, not as an exception.
      const row = consoleRow(request)
      if (!row) return cloudError(422, '请求参数不符合要求，未发送。请检查表单或更新客户端')
      const answer = await cloud.request(request)
      // Errors bypass the converter, so their null fields reach the page unchanged.
      return row.answer && !isCloudError(answer) ? row.answer(answer) : answer
    },
    'dovrel:private-customer-homepage': customerConsole.openHomepage,
    'dovrel:private-customer-channel-entry': customerConsole.openChannelEntry,
    'dovrel:private-customer-download': customerConsole.download,
    'dovrel:private-customer-export-download': customerConsole.downloadExport,
    'dovrel:private-customer-report-download': customerConsole.downloadReport,
  } satisfies Partial<Handlers>
}

const templates = ['brand', 'industry', 'friend']
const parameters = ['ref', 'template', 'product', 'campaign']

/** A referral landing link that may be opened in the user's browser. */
export function promotionURL(value: string, apiOrigin: string): string {
  // Throws for a missing or malformed address, so the calling handler rejects before the shell is
  // asked to open anything.
  const url = new URL(value)
  // Only host names are compared, which is why the scheme and port need their own conditions
  // below. The API's host counts as a landing host too.
  const hosts = [...webSiteOrigins, apiOrigin].map(origin => new URL(origin).hostname)
  const isLanding =
    url.protocol === 'https:' &&
    !url.username &&
    !url.password &&
    url.port === '' &&
    hosts.includes(url.hostname) &&
    url.pathname === '/r' &&
    url.hash === ''
  if (!isLanding) throw new Error('推广页面地址无效')

  const keys = [...url.searchParams.keys()]
  // get returns only the first value of a name, so a repeated name would bring in an unchecked
  // second one. With ref, template and ref again there are three keys but a set of two, and the
  // link is refused. A missing ref or template fails its own test; product and campaign are
  // optional and their values are not examined.
  const fits =
    /^R-[0-9A-F]{12}$/.test(url.searchParams.get('ref') ?? '') &&
    templates.includes(url.searchParams.get('template') ?? '') &&
    keys.every(key => parameters.includes(key)) &&
    new Set(keys).size === keys.length
  if (!fits) throw new Error('推广页面参数无效')
  return url.href
}
