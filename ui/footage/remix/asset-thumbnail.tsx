/*
 * Draws an asset as an icon, an image or a muted video. A URL is asked for only once the element
 * is near and the asset isn't a sound; it then passes through `useFreshUrl`, and a loading error
 * asks that hook to renew it. `useRemixAssetUrl` does the lookup and turns a failure into text.
 */
import { AudioLines, Film } from 'lucide-react'
import { memo, useState } from 'react'
import { isSound } from '#common/creation/media.ts'
import { useAssetMedia, useFreshUrl } from '#ui/creation/media/media-url.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import { shownAsset } from '#ui/creation/pieces/index.ts'
import { releaseWhenGone } from '#ui/kit/parts/player/index.ts'
import type { RemixAsset } from './model/draft.ts'
import { remixFailureText } from './model/job.ts'
import { isPicture } from './model/words.ts'

/**
 * React calls the returned function when the video element is detached. It is defined outside the
 * component to keep its identity: a new function at each render would release a video that is
 * still on show.
 */
const hold = (video: HTMLVideoElement) => () => releaseWhenGone(video)

type Thumbnailed = Pick<RemixAsset, 'id' | 'name' | 'created_at' | 'expires_at' | 'kind'>

/** A lazily loaded thumbnail. */
export const RemixAssetThumbnail = memo(({ asset }: { asset: Thumbnailed }) => {
  const { near, watch } = useNear()
  const silent = isSound(asset.kind)
  const { url, error } = useRemixAssetUrl(near && !silent ? asset : undefined)
  const { url: src, renew } = useFreshUrl({ id: asset.id, url })
  /** The URL that failed and couldn't be renewed. */
  const [broken, setBroken] = useState('')
  async function recover() {
    // Keeps the failed URL and not a flag, so a different `src` later on is tried without any
    // reset.
    if (!(await renew())) setBroken(src)
  }
  function content() {
    if (silent) return <AudioLines className="icon" role="img" aria-label="音频" />
    if (error || (src && src === broken)) return <small>预览不可用</small>
    if (!src) return <Film className="icon" aria-hidden="true" />
    if (isPicture(asset.kind)) return <img src={src} alt="" draggable={false} onError={() => void recover()} />
    return <video ref={hold} src={src} muted playsInline preload="metadata" onError={() => void recover()} />
  }
  return (
    <span ref={watch} className="picture remix-thumbnail">
      {content()}
    </span>
  )
})

type Shown = Pick<RemixAsset, 'id' | 'name' | 'created_at' | 'expires_at'> & { kind?: string }

/** The URL of an asset of the remix, or why there is none. */
export function useRemixAssetUrl(asset: Shown | null | undefined): { url: string | undefined; error: string } {
  // The spread comes second, so the asset's own kind replaces 'video', which serves assets that
  // carry none.
  const { url, failed, error } = useAssetMedia(asset && shownAsset({ kind: 'video', ...asset }))
  // A failure is told only while there is no URL; one that is at hand stays in use.
  return { url, error: failed && !url ? remixFailureText(error) : '' }
}
