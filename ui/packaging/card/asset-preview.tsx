/*
 * Looks an asset up by its id, then shows a notice, a player or a picture depending on the outcome
 * and the kind of asset.
 */
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { PreviewUnavailable } from './frame.tsx'
import { useMediaLink } from './use-media-link.ts'

/** An asset at full size; with `video` whatever isn't a picture is played. */
export function AssetPreview({ id, name, video = false }: { id: string; name: string; video?: boolean }) {
  const { media, failed, fail } = useMediaLink(id)
  // Has to come before the loading check: a failed link has no `media` either and would show as
  // loading for good.
  if (failed) return <PreviewUnavailable />
  if (!media)
    return (
      <span className="preview-instead awaited small" role="status">
        正在加载…
      </span>
    )
  // The key gives another asset a new player.
  if (video && media.asset.kind !== 'pip_image') return <VideoPlayer key={id} src={media.url} label={name} muted />
  return <img src={media.url} alt={name} draggable={false} onError={fail} />
}
