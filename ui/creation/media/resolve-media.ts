import type { DovrelDesktop } from '#common/bridge/index.ts'
import { hasExpired, type MediaLink } from '#common/creation/media.ts'
import { Failure } from '#common/failure.ts'
import type { SignedLink } from '../model/media/signed-url.ts'

type Shown = { id: string; expiresAt?: number | null }

/** Where to load a result or an asset from: a copy on this machine before anything in the cloud. */
export async function resolveAssetMedia(
  { id, expiresAt }: Shown,
  userId: string | undefined,
  bridge: Partial<Pick<DovrelDesktop, 'getProjectMedia' | 'getSavedArtifacts'>>,
  fetchMedia: (id: string) => Promise<MediaLink>,
): Promise<SignedLink> {
  for (const findCopies of userId ? [bridge.getProjectMedia, bridge.getSavedArtifacts] : []) {
    const copies = await findCopies?.({ ownerId: String(userId), ids: [id] }).catch(() => [])
    const url = copies?.find(copy => copy.id === id)?.url
    if (url) return { url, expires_at: null }
  }
  if (hasExpired(expiresAt)) throw new Failure('素材已过期且本机没有副本', { status: 410 })
  return fetchMedia(id)
}
