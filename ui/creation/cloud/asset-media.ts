import type { DovrelDesktop } from '#common/bridge/index.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountIfAny } from './account.ts'
import { callCloud } from './call-cloud.ts'
import { localMedia } from './local-media.ts'

/** `dataUrl` and `cached` come with brand images, which this machine keeps. */
type AssetMedia = MediaLink & { cached?: boolean; dataUrl?: string }

type MediaNeeds = {
  bridge(): Pick<DovrelDesktop, 'getSession'> & Partial<Pick<DovrelDesktop, 'getBrandImage'>>
  call: CloudCall
  localMedia(id: string): Promise<MediaLink>
}

export const isAccountTrouble = (error: unknown) => error instanceof Error && /账号已变化|请先登录/.test(error.message)

/** Finds the URL that an asset can be loaded from: a copy on this machine first, then the cloud. */
export const createMediaLookup =
  ({ bridge, call, localMedia }: MediaNeeds) =>
  async (id: string): Promise<AssetMedia> => {
    if (id.startsWith('local-')) return localMedia(id)
    const readLink = (): Promise<AssetMedia> => call('GET', `/v1/assets/${id}/media`)
    const { getBrandImage, getSession } = bridge()
    const account = getBrandImage ? await accountIfAny(getSession) : null
    if (!getBrandImage || !account) return readLink()
    const own = account.bind({ getBrandImage, readLink })

    /** The picture from this machine's cache. When the cache fails, the cloud's URL is used. */
    const keptImage = async (localOnly: boolean) => {
      const wanted = { ...account.scope, assetId: id, full: true, ...(localOnly && { localOnly }) }
      const kept = await own.getBrandImage(wanted).catch(error => {
        if (isAccountTrouble(error)) throw error
        return null
      })
      return kept as AssetMedia | null
    }
    const stored = await keptImage(true)
    if (stored) return stored
    const link = await own.readLink()
    return (link.asset.kind === 'brand_image' && (await keptImage(false))) || link
  }

export const assetMedia = createMediaLookup({ bridge: getDesktopBridge, call: callCloud, localMedia: localMedia.media })
