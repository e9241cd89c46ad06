import { useEffect, useEffectEvent, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { useNear } from '../../media/use-near.ts'
import { useSignedMediaUrl } from '../../media/use-signed-media-url.ts'
import { shownAsset } from './shown-asset.ts'
import './assets.css'

export type AvatarThumbnailProps = {
  asset: LibraryAsset
  /** A low strip. */
  compact?: boolean
  /** Upright, like the video in which the person will speak. */
  portrait?: boolean
}

const PATIENCE = 15_000

/** How the loading of a cover ended. One that doesn't come is asked for once more, under a new address. */
function useLoading(source: string | undefined, retry: number, tryAgain: () => void) {
  const attempt = `${retry}:${source}`
  const [ended, setEnded] = useState<{ attempt: string; status: 'loaded' | 'failed' }>()
  const status = ended?.attempt === attempt ? ended.status : 'loading'
  const fail = () => (retry === 0 ? tryAgain() : setEnded({ attempt, status: 'failed' }))

  const giveUp = useEffectEvent(fail)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt gets the whole time
  useEffect(() => {
    if (status !== 'loading') return
    const timer = setTimeout(giveUp, PATIENCE)
    return () => clearTimeout(timer)
  }, [attempt, status])
  return { attempt, status, fail, loaded: () => setEnded({ attempt, status: 'loaded' }) }
}

/** The cover of one of the user's avatars: the photo, or the first picture of the video. */
export function AvatarThumbnail({ asset, compact, portrait }: AvatarThumbnailProps) {
  const { id, kind, duration } = asset
  // A long library would keep the covers in view waiting behind all the others.
  const { near, watch } = useNear()
  const form = (compact && 'strip') || (portrait && 'portrait') || undefined
  return (
    <span ref={watch} className="avatar-cover" data-form={form}>
      {near && <Cover key={id} asset={asset} />}
      {kind !== 'photo' && !compact && <span className="length small">{(duration ?? 0).toFixed(1)}秒</span>}
    </span>
  )
}

function Cover({ asset }: { asset: LibraryAsset }) {
  const [retry, setRetry] = useState(0)
  const { source } = useSignedMediaUrl(shownAsset(asset), retry)
  const { attempt, status, fail, loaded } = useLoading(source, retry, () => setRetry(1))
  const label = `${asset.name}形象封面`
  if (status === 'failed') return <span className="small">封面加载失败</span>
  return (
    <>
      {status === 'loading' && <span className="small waiting">正在加载封面…</span>}
      <span className="shown" role="img" aria-label={label} aria-hidden={status === 'loading'}>
        {source && asset.kind === 'photo' && (
          <img key={attempt} src={source} alt={label} draggable={false} onLoad={loaded} onError={fail} />
        )}
        {source && asset.kind !== 'photo' && (
          <video
            key={attempt}
            src={source}
            aria-label={`${asset.name}首帧封面`}
            muted
            playsInline
            preload="metadata"
            onLoadedData={loaded}
            onError={fail}
          />
        )}
      </span>
    </>
  )
}
