import { Failure } from '#common/failure.ts'
import type { PosterBrandAsset } from '#common/posters/frame.ts'
import { api } from '../host.ts'
import { state } from '../state/state.ts'

/** The account's image library, as the pickers need it. */

export async function readLibrary(): Promise<PosterBrandAsset[]> {
  const { items } = await api({ action: 'brand_assets' })
  return Array.isArray(items) ? items : []
}

/** Reads the account's image library. The pickers read it again when they open, so a failure here costs nothing. */
export async function refreshBrandAssets(): Promise<void> {
  state.brandAssets = await readLibrary().catch(() => [])
}

/** The entry as it is now. What the page holds is a preview: the picture may be gone since, or be another one. */
export async function freshEntry(id: string): Promise<PosterBrandAsset | undefined> {
  state.brandAssets = await readLibrary()
  return state.brandAssets.find(asset => asset.id === id)
}
export const changedFailure = () => new Failure('这张图片已变化，请重新选择。')

type Read = { picture: Promise<string>; dataUrl?: string; hasFailed?: boolean }
const reads = new Map<string, Read>()

/** A library picture as a data address, read once. One that failed is read again when it is needed next. */
export function brandImage(assetId: string): Promise<string> {
  const known = reads.get(assetId)
  if (known && !known.hasFailed) return known.picture
  const read: Read = { picture: api({ action: 'image', asset_id: assetId }).then(({ dataUrl }) => dataUrl) }
  reads.set(assetId, read)
  read.picture.then(
    dataUrl => (read.dataUrl = dataUrl),
    () => (read.hasFailed = true),
  )
  return read.picture
}

/** What is known of the picture without waiting: its data address, `null` after a failure. */
export const knownImage = (assetId: string): string | null | undefined => {
  const read = reads.get(assetId)
  return read?.hasFailed ? null : read?.dataUrl
}
