/*
 * Builds a photo asset from just an id and a name, shows its picture once there is an address, and
 * calls `recover` when loading fails.
 */
import { useSignedMediaUrl } from '#ui/creation/media/use-signed-media-url.ts'
import { shownAsset } from '../assets/shown-asset.ts'

/** The picture of a photo avatar. */
export function PhotoAvatarImage({ id, name }: { id: string; name: string }) {
  const { source, recover } = useSignedMediaUrl(shownAsset({ id, name, kind: 'photo', created_at: 0 }))
  return (
    <span className="picture">
      {source && <img src={source} alt={name} loading="lazy" draggable={false} onError={() => void recover()} />}
    </span>
  )
}
