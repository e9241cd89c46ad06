/*
 * Shows one brand image, whose URL is looked up only once the placeholder has come near the
 * viewport and a user is signed in. The shared cache may already know the URL, and then the
 * picture appears without waiting for either.
 */
import { useMemo } from 'react'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useNear } from '../use-near.ts'
import { AddressedPicture } from './addressed-picture.tsx'
import { brandImageKey, brandImageUrl, brandImageUrls } from './brand-image-url.ts'
import { usePictureAddress } from './picture-address.ts'

type Props = { assetId: string; name: string; full?: boolean; className?: string }

/** A lazily loaded brand image: a thumbnail, or with `full` the original. */
export function BrandImageThumbnail({ assetId, name, full = false, className }: Props) {
  const session = useSession()
  const { near, watch } = useNear()
  const ownerKey = accountKey(session)
  const userId = session.user?.id
  const { generation } = session
  // Must stay the same function between renders: usePictureAddress looks up again for a new one
  // and ties a failure to the one that failed.
  const resolve = useMemo(
    () => (near && userId ? () => brandImageUrl(ownerKey, userId, generation, assetId, full) : undefined),
    [near, ownerKey, userId, generation, assetId, full],
  )
  const address = usePictureAddress(brandImageUrls, brandImageKey(ownerKey, assetId, full), resolve)
  return (
    <AddressedPicture
      ref={watch}
      address={address}
      className={className}
      alt={name}
      waitingText="图片加载中…"
      failedText="图片暂不可预览"
    />
  )
}
