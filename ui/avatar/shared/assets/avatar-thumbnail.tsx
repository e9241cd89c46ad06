import { useEffect, useState } from 'react'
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

type Load = { retry: 0 | 1; status: 'loading' | 'loaded' | 'failed' }
const firstLoad: Load = { retry: 0, status: 'loading' }

/** A cover that doesn't come is asked for once more, under a new address. */
function afterFailure(load: Load): Load {
  if (load.status !== 'loading') return load
  return load.retry === 0 ? { ...load, retry: 1 } : { ...load, status: 'failed' }
}

/** The cover of one of the user's avatars: the photo, or the first picture of the video. */
export const AvatarThumbnail = (props: AvatarThumbnailProps) => <Cover key={props.asset.id} {...props} />

function Cover({ asset, compact, portrait }: AvatarThumbnailProps) {
  const { name, kind, duration = 0 } = asset
  const [{ retry, status }, setLoad] = useState(firstLoad)
  const { source } = useSignedMediaUrl(shownAsset(asset), retry)
  const isPhoto = kind === 'photo'
  const fail = () => setLoad(afterFailure)
  const loaded = () => setLoad(load => ({ ...load, status: 'loaded' }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: every address gets the whole time
  useEffect(() => {
    if (status !== 'loading') return
    const timer = setTimeout(() => setLoad(afterFailure), PATIENCE)
    return () => clearTimeout(timer)
  }, [status, retry, source])

  const key = `${retry}:${source}`
  return (
    <span className="avatar-cover" data-form={(compact && 'strip') || (portrait && 'portrait') || undefined}>
      {source && isPhoto && status !== 'failed' && (
        <img key={key} src={source} alt={`${name}形象封面`} draggable={false} onLoad={loaded} onError={fail} />
      )}
      {source && !isPhoto && status !== 'failed' && (
        <span className="film" role="img" aria-label={`${name}形象封面`}>
          <video
            key={key}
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
