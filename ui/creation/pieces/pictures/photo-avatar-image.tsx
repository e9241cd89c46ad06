/*
 * Passes no photo to the URL hook until the element is near. The span is rendered even without a
 * source, so `watch` has an element from the start, and a new `revision` remounts the image.
 */
import { useNear } from '../../media/use-near.ts'
import { useSignedMediaUrl } from '../../media/use-signed-media-url.ts'
import { shownAsset } from '../assets/shown-asset.ts'

/** The picture of a photo avatar. */
export function PhotoAvatarImage({ id, name }: { id: string; name: string }) {
  const { near, watch } = useNear()
  const photo = shownAsset({ id, name, kind: 'photo', created_at: 0 })
  const { source, revision, recover } = useSignedMediaUrl(near ? photo : null)
  return (
    <span ref={watch} className="picture">
      {source && <img key={revision} src={source} alt={name} draggable={false} onError={() => void recover()} />}
    </span>
  )
}
