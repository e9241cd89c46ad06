/*
 * Renders a picture or clip as a thumbnail: useMediaLink supplies the asset's url, a loading text
 * fills the place until there is one, and the kind then decides the element.
 */
import type { LibraryAsset } from '#common/creation/media.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useMediaLink } from '../../card/use-media-link.ts'

/** A material in small; an `interactive` clip can be played where it stands. */
export function PipAssetThumb({ asset, interactive = false }: { asset: LibraryAsset; interactive?: boolean }) {
  const url = useMediaLink(asset.id).media?.url
  function shown() {
    if (!url) return '加载中'
    if (asset.kind === 'pip_image') return <img src={url} alt="" draggable={false} />
    // Only clips get this far, so `interactive` has no effect on pictures.
    if (interactive) return <VideoPlayer src={url} label={asset.name} muted />
    return <video src={url} aria-label={asset.name} muted playsInline preload="metadata" />
  }
  return <div className="picture pip-thumb small">{shown()}</div>
}
