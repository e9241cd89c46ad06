import { isSound } from '#common/creation/media.ts'
import { useAssetMedia } from '#ui/creation/media/use-asset-media-url.ts'
import type { RemixAsset } from './model/draft.ts'
import { remixFailureText } from './model/job.ts'

type Shown = Pick<RemixAsset, 'id' | 'name' | 'created_at' | 'expires_at'> & { kind?: string }

/** Where something of a remix can be shown from, or why it can't. */
export function useRemixAssetUrl(asset: Shown | null | undefined): { url: string | undefined; error: string } {
  const { url, failed, error } = useAssetMedia(
    asset && {
      ...{ id: asset.id, label: asset.name, demo: false, downloadable: false, snapshot: {} },
      kind: isSound(asset.kind ?? '') ? 'audio' : 'source',
      createdAt: '',
      expiresAt: asset.expires_at ?? undefined,
    },
  )
  return { url, error: failed && !url ? remixFailureText(error) : '' }
}
