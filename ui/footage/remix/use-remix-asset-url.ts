import { useAssetMedia } from '#ui/creation/media/use-asset-media-url.ts'
import { shownAsset } from '#ui/creation/pieces/index.ts'
import type { RemixAsset } from './model/draft.ts'
import { remixFailureText } from './model/job.ts'

type Shown = Pick<RemixAsset, 'id' | 'name' | 'created_at' | 'expires_at'> & { kind?: string }

/** Where something of a remix can be shown from, or why it can't. */
export function useRemixAssetUrl(asset: Shown | null | undefined): { url: string | undefined; error: string } {
  const { url, failed, error } = useAssetMedia(asset && shownAsset({ kind: 'video', ...asset }))
  return { url, error: failed && !url ? remixFailureText(error) : '' }
}
