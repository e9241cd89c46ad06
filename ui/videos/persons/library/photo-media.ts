import type { MediaLink } from '#common/creation/media.ts'
import type { PortraitItem } from '#common/creation/persons.ts'
import type { PortraitPhoto } from '../records.ts'
import type { PhotoMedia } from '../rules.ts'

/** Addresses live for five minutes. */
const FRESH_MS = 120_000

/** Finds the photos of the looks; one that can't be read costs only itself. An address is kept while it is fresh: pictures don't flicker. */
export function createPhotoMedia({ media, now }: { media(assetId: string): Promise<MediaLink>; now(): number }) {
  const known = new Map<string, { at: number; link: MediaLink }>()

  async function linkOf(assetId: string): Promise<MediaLink> {
    const found = known.get(assetId)
    if (found && now() - found.at < FRESH_MS) return found.link
    const link = await media(assetId)
    known.set(assetId, { at: now(), link })
    return link
  }

  return async (items: readonly PortraitItem[]): Promise<PhotoMedia> => {
    const found = await Promise.all(
      items.map(async ({ asset_id }): Promise<[string, PortraitPhoto][]> => {
        const link = await linkOf(asset_id).catch(() => undefined)
        return link ? [[asset_id, { ...link.asset, url: link.url }]] : []
      }),
    )
    return new Map(found.flat())
  }
}
