/*
 * Turns chosen brand images into files, one after another. The current asset list is read once,
 * each choice is compared with it, and only then is its picture fetched, from `getBrandImage`
 * first and from `poster` as the fallback. A single failure rejects the whole call, so no partial
 * list comes back.
 */
import type { SessionScope } from '#common/account.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord } from '#common/checks.ts'
import type { BrandAsset } from '#common/creation/media.ts'
import { unwrapCloudResult } from '#ui/kit/cloud/request.ts'
import { isAccountTrouble } from '../cloud/asset-media.ts'
import { dataUrlToImageFile } from '../model/media/brand-images.ts'
import { fileMatchesAccept } from '../model/media/local-media.ts'

type Needs = {
  bridge: Partial<Pick<DovrelDesktop, 'getBrandImage' | 'poster'>>
  account: SessionScope
  brandAssets(): Promise<{ items: readonly BrandAsset[] }>
  /** The types that the file input takes; empty: all. */
  accept: string
  /** False once the dialog is closed. */
  isCurrent(): boolean
}

/** The chosen brand images as files, or null when the dialog was closed meanwhile. */
export async function brandImageFiles(
  chosen: readonly BrandAsset[],
  { bridge: { getBrandImage, poster }, account, brandAssets, accept, isCurrent }: Needs,
): Promise<File[] | null> {
  if (!getBrandImage && !poster) throw new Error('请更新客户端后使用图片资料')

  async function pictureOf(assetId: string): Promise<string> {
    // Without `getBrandImage` the whole chain, `catch` included, gives undefined and `poster` is
    // asked. A failed read falls through to it as well, but account trouble is rethrown.
    const kept = await getBrandImage?.({ ...account, assetId, data: true }).catch(error => {
      if (!poster || isAccountTrouble(error)) throw error
      return null
    })
    const picture = kept ?? unwrapCloudResult(await poster?.({ action: 'image', asset_id: assetId }))
    const { asset, dataUrl } = isRecord(picture) ? picture : {}
    if (!isRecord(asset) || asset.id !== assetId || typeof dataUrl !== 'string') throw new Error('图片读取失败，请重试')
    return dataUrl
  }

  const { items } = await brandAssets()
  const files: File[] = []
  for (const { id, asset_id, revision, name } of chosen) {
    if (!isCurrent()) return null
    const now = items.find(item => item.id === id)
    // A choice missing from the list leaves `now` undefined, so the first comparison differs and
    // `now.revision` is not read.
    if (now?.asset_id !== asset_id || now.revision !== revision) throw new Error('所选图片已变更，请刷新后重新选择')
    if (now.asset.available === false) throw new Error('所选图片已不可用，请刷新后重新选择')
    const file = dataUrlToImageFile(name, await pictureOf(asset_id))
    if (accept && !fileMatchesAccept(accept, file)) throw new Error(`“${name}”的格式不适用于此功能，请选择 ${accept}`)
    files.push(file)
  }
  // The dialog may have closed during the last picture, after the check in the loop.
  return isCurrent() ? files : null
}
