import { useEffect, useEffectEvent, useState } from 'react'
import type { LibraryAsset } from '#ui/creation/cloud/records.ts'
import { useSignedMediaUrl } from '#ui/creation/media/use-signed-media-url.ts'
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
export const AvatarThumbnail = (props: AvatarThumbnailProps) => <Cover key={props.asset.id} {...props} />

function Cover({ asset, compact, portrait }: AvatarThumbnailProps) {
  const { name, kind, duration = 0 } = asset
  const [retry, setRetry] = useState(0)
  const { source } = useSignedMediaUrl(shownAsset(asset), retry)
  const { attempt, status, fail, loaded } = useLoading(source, retry, () => setRetry(1))
  const isPhoto = kind === 'photo'
  return (
    <span className="avatar-cover" data-form={(compact && 'strip') || (portrait && 'portrait') || undefined}>
      {source && isPhoto && status !== 'failed' && (
        <img key={attempt} src={source} alt={`${name}形象封面`} draggable={false} onLoad={loaded} onError={fail} />
      )}
      {source && !isPhoto && status !== 'failed' && (
        <span className="film" role="img" aria-label={`${name}形象封面`}>
          <video
            key={attempt}
            src={source}
            aria-label={`${name}首帧封面`}
            muted
            playsInline
            preload="metadata"
            onLoadedMetadata={loaded}
            onError={fail}
          />
        </span>
      )}
      {status !== 'loaded' && <span className="small">{status === 'failed' ? '封面加载失败' : '正在加载封面…'}</span>}
      {!isPhoto && !compact && <span className="length small">{duration.toFixed(1)}秒</span>}
    </span>
  )
}
