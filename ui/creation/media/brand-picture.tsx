import { useQuery } from '@tanstack/react-query'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { LazyPicture } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import type { BrandAsset } from '../model/media/brand-images.ts'
import { useNear } from './use-near.ts'

/** A small picture of a brand image, looked up when it comes near the visible area. */
export function BrandPicture({ item: { asset_id: assetId } }: { item: BrandAsset }) {
  const { user, generation } = useSession()
  const { near, watch } = useNear()
  const { data, isError } = useQuery({
    queryKey: ['brand-picture', user?.id ?? 'browser', generation, assetId],
    async queryFn() {
      const scope = user && { ownerId: user.id, generation }
      const kept =
        scope &&
        (await getDesktopBridge()
          .getBrandImage?.({ ...scope, assetId })
          .catch(() => null))
      return (kept ?? (await cloudApi.media(assetId))).url
    },
    networkMode: 'always',
    enabled: near,
    staleTime: 60_000,
    retry: 1,
  })
  return (
    <span ref={watch}>
      {/* The name stands below; a picture that can't be had shows the sign for that. */}
      <LazyPicture src={isError ? 'data:,' : data} alt="" ratio="1 / 1" />
    </span>
  )
}
