/*
 * Finds the URL of a brand image through a cache that is emptied as soon as another account asks.
 * A look-up tries the desktop bridge first and then the cloud, and makes sure after each wait that
 * its account is still the current one.
 */
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { isAccountTrouble } from '../../cloud/asset-media.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { createAddressMemo } from './picture-address.ts'

type Needs = {
  bridge(): Partial<Pick<DovrelDesktop, 'getBrandImage'>>
  media(assetId: string): Promise<{ url: string }>
}

export const brandImageKey = (ownerKey: string, assetId: string, full: boolean) => `${ownerKey}:${assetId}:${full}`

/** URLs of brand images: this machine's copy, else the cloud's. The cache holds those of one account. */
export function createBrandImageUrls({ bridge, media }: Needs) {
  const memo = createAddressMemo(500)
  let owner = ''

  function url(ownerKey: string, userId: string, generation: number, assetId: string, full: boolean): Promise<string> {
    if (ownerKey !== owner) memo.clear()
    owner = ownerKey
    const check = () => {
      if (owner !== ownerKey) throw new Error('登录账号已变化')
    }
    return memo.resolve(brandImageKey(ownerKey, assetId, full), async () => {
      const kept = await bridge()
        .getBrandImage?.({ ownerId: userId, generation, assetId, full })
        .catch(error => {
          // Account trouble must not fall through to the cloud; other read errors count as having
          // no copy.
          if (isAccountTrouble(error)) throw error
          return null
        })
      check()
      if (kept) return { url: kept.url, lasting: true }
      const link = await media(assetId)
      check()
      // A cloud link is cached for 60 seconds from the start of its look-up, a local copy without
      // a limit.
      return { url: link.url, lasting: false }
    })
  }
  return { memo, url }
}

/**
 * One instance for the whole app, so thumbnails of the same picture share its look-up.
 */
export const { memo: brandImageUrls, url: brandImageUrl } = createBrandImageUrls({
  bridge: getDesktopBridge,
  media: id => cloudApi.media(id),
})
