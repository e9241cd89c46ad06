import { Failure } from '#common/failure.ts'
import type { PosterBrandAsset } from '#common/posters/frame.ts'
import { api } from '../host.ts'
import { state } from '../state/state.ts'

/** The account's picture library, for the pickers. */

export async function readLibrary(): Promise<PosterBrandAsset[]> {
  const { items } = await api({ action: 'brand_assets' })
  return Array.isArray(items) ? items : []
}

/** Preloads the library. Failures are ignored, as the pickers load it again when they open. */
export async function refreshBrandAssets(): Promise<void> {
  state.brandAssets = await readLibrary().catch(() => [])
}

/** Reloads an entry, as the picture may have been deleted or replaced since the list was loaded. */
export async function freshEntry(id: string): Promise<PosterBrandAsset | undefined> {
  state.brandAssets = await readLibrary()
  return state.brandAssets.find(asset => asset.id === id)
}
export const changedFailure = () => new Failure('这张图片已变化，请重新选择。')

type Read = { picture: Promise<string>; dataUrl?: string; hasFailed?: boolean }
const reads = new Map<string, Read>()

/** Loads a library picture as a data URL, cached. A failed one is loaded again at the next call. */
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

/** The cached data URL of a picture; null after a failure, undefined while loading. */
export const knownImage = (assetId: string): string | null | undefined => {
  const read = reads.get(assetId)
  return read?.hasFailed ? null : read?.dataUrl
}
