import { Image } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { SavedArtifact } from '#common/bridge/records.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { developmentOrigin } from '#ui/kit/desktop/bridge.ts'
import { useStore } from '#ui/kit/store.ts'
import { callCloud } from '../../cloud/call-cloud.ts'
import { createThumbnail } from './thumbnails.ts'

/** The picture of a work: `local` when it is on this machine, else from the cloud, asked anew with every `refreshToken`. */
export function WorkThumbnail(props: { project: WorksItem; local?: SavedArtifact; refreshToken: number }) {
  const { project, local, refreshToken } = props
  const [thumbnail] = useState(() =>
    createThumbnail({ ask: path => callCloud('GET', path), developmentOrigin: developmentOrigin() }),
  )
  const { url } = useStore(thumbnail.store)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the token only says when
  useEffect(() => {
    thumbnail.show(project, local?.url)
    return thumbnail.close
  }, [thumbnail, project, local?.url, refreshToken])
  if (!url) return <Image className="icon" aria-hidden="true" />
  return <img src={url} alt="作品封面" draggable={false} onError={() => thumbnail.failed(url)} />
}
