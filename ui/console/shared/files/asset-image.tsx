import './files.css'
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { bytesOfBase64 } from '#common/base64.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { customerRequest } from '../requests/request.ts'
import { useObjectUrl } from './local-files.ts'

/** The requests that return a picture's bytes. */
type PicturePath =
  | `/conversations/${string}/images/${string}`
  | `/material-assets/${string}`
  | `/outreach/media/${string}`
  | `/previews/${string}/images/${string}`

type AssetImageProps = {
  queryKey: readonly unknown[]
  path: PicturePath
  loading?: string
  /** Replaces the error message. */
  failure?: ReactNode
  alt?: string
  width?: number
  height?: number
  /** Shows the picture's name below it. */
  captioned?: boolean
}

/**
 * A picture or video whose bytes the cloud returns as base64. It is fetched when it comes near the visible area, and
 * dropped from the cache a minute after it was last shown.
 */
export function AssetImage(props: AssetImageProps) {
  const { queryKey, path, loading = '正在加载图片…', failure, captioned, alt, width, height } = props
  const { near, watch } = useNear()
  const { data, error, isFetching, refetch } = useQuery({
    queryKey,
    enabled: near,
    queryFn: async () => {
      const { name = '', content_base64, data } = await customerRequest('GET', path)
      return { name, content: new Blob([bytesOfBase64(content_base64)], { type: data?.mime }) }
    },
    retry: false,
    gcTime: 60_000,
    staleTime: Number.POSITIVE_INFINITY,
    // Comparing the bytes of two answers would be slow and useless.
    structuralSharing: false,
  })
  const url = useObjectUrl(data?.content)
  if (!data && error && !isFetching)
    return (
      <span className="asset-image small quiet" role="alert">
        {failure ?? error.message}
        <Button variant="link" className="small" onClick={() => void refetch()}>
          重试
        </Button>
      </span>
    )
  if (!data || !url)
    return (
      <span ref={watch} className="asset-image small quiet">
        {loading}
      </span>
    )
  const isFilm = data.content.type.startsWith('video/')
  const picture = isFilm ? (
    // biome-ignore lint/a11y/useMediaCaption: uploaded videos have no captions
    <video className="asset-image" src={url} controls aria-label={alt ?? data.name} />
  ) : (
    <img className="asset-image" src={url} alt={alt ?? data.name} width={width} height={height} />
  )
  if (!captioned) return picture
  return (
    <figure className="asset-figure">
      {picture}
      <figcaption className="small quiet">{data.name}</figcaption>
    </figure>
  )
}
