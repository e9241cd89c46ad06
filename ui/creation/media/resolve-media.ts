import type { DovrelDesktop } from '#common/bridge/index.ts'
import { hasExpired, type MediaLink } from '#common/creation/media.ts'
import { Failure } from '#common/failure.ts'
import type { SignedLink } from '../model/media/signed-url.ts'

type Shown = { id: string; expiresAt?: number | null }

type Copies = Partial<Pick<DovrelDesktop, 'getProjectMedia' | 'getSavedArtifacts'>>
type FetchMedia = (id: string) => Promise<MediaLink>

async function savedCopy(id: string, ownerId: string, bridge: Copies): Promise<SignedLink | undefined> {
  for (const findCopies of [bridge.getProjectMedia, bridge.getSavedArtifacts]) {
    const copies = await findCopies?.({ ownerId, ids: [id] }).catch(() => [])
    const url = copies?.find(copy => copy.id === id)?.url
    if (url) return { url, expires_at: null }
  }
  return undefined
}

async function inCloud({ id, expiresAt }: Shown, fetchMedia: FetchMedia): Promise<SignedLink> {
  if (hasExpired(expiresAt)) throw new Failure('素材已过期且本机没有副本', { status: 410 })
  return fetchMedia(id)
}

/** Where to load a result or an asset from: a copy on this machine before anything in the cloud. */
export const resolveAssetMedia = async (
  shown: Shown,
  userId: string | undefined,
  bridge: Copies,
  fetchMedia: FetchMedia,
): Promise<SignedLink> => (userId && (await savedCopy(shown.id, userId, bridge))) || inCloud(shown, fetchMedia)

/** The same for a video that a screen is about: it is fetched whole to this machine first, and plays without a stop. */
export async function resolveArtifactUrl(
  shown: Shown,
  userId: string | undefined,
  bridge: Copies & Partial<Pick<DovrelDesktop, 'getPreviewMedia'>>,
  fetchMedia: FetchMedia,
): Promise<SignedLink> {
  const preview = async (ownerId: string) =>
    bridge.getPreviewMedia?.({ ownerId, assetId: shown.id }).catch(() => undefined)
  const near = userId && ((await savedCopy(shown.id, userId, bridge)) ?? (await preview(userId)))
  return near || inCloud(shown, fetchMedia)
}
