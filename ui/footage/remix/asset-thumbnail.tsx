import { AudioLines, Film } from 'lucide-react'
import { memo } from 'react'
import { isSound } from '#common/creation/media.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import { releaseWhenGone } from '#ui/kit/parts/player/index.ts'
import type { RemixAsset } from './model/draft.ts'
import { isPicture } from './model/words.ts'
import { useRemixAssetUrl } from './use-remix-asset-url.ts'

const hold = (video: HTMLVideoElement) => () => releaseWhenGone(video)

type Thumbnailed = Pick<RemixAsset, 'id' | 'name' | 'created_at' | 'expires_at' | 'kind'>

/** A small picture of a medium, loaded when it comes near. */
export const RemixAssetThumbnail = memo(({ asset }: { asset: Thumbnailed }) => {
  const { near, watch } = useNear()
  const silent = isSound(asset.kind)
  const { url, error } = useRemixAssetUrl(near && !silent ? asset : undefined)
  function content() {
    if (silent) return <AudioLines className="icon" role="img" aria-label="音频" />
    if (error) return <small>预览不可用</small>
    if (!url) return <Film className="icon" aria-hidden="true" />
    if (isPicture(asset.kind)) return <img src={url} alt="" draggable={false} />
    return <video ref={hold} src={url} muted playsInline preload="metadata" />
  }
  return (
    <span ref={watch} className="picture remix-thumbnail">
      {content()}
    </span>
  )
})
