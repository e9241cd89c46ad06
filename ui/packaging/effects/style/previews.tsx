/*
 * Shows what a style looks like: built-in styles by their poster or clip from the preview table,
 * custom styles by a reference picture loaded through a media link. Both kinds fall back when
 * there is nothing to show: an unknown built-in name renders nothing, a custom style a notice.
 */
import { useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { STYLE_PACKAGING_PREVIEWS, type StyleSample } from '#ui/creation/settings/pictures.ts'
import { LazyPicture } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { PreviewUnavailable, useMediaLink } from '../../effect-choice.tsx'
import { SampleDialog, samplePlaying } from '../sample-dialog.tsx'

/**
 * With `landscape` the poster is shown alone and `active` has no effect.
 */
type StylePreviewVideoProps = { name: string; active: boolean; landscape?: boolean }

/** The example of a built-in style: its poster, or its clip while it is `active`. */
export function StylePreviewVideo({ name, active, landscape = false }: StylePreviewVideoProps) {
  // `of` names the file that was measured. When `active` changes, the old size no longer matches
  // `shown`, so the frame returns to 16:9 until the new file reports its own size, instead of
  // keeping the wrong shape.
  const [size, setSize] = useState<{ of: string; width: number; height: number }>()
  const sample = STYLE_PACKAGING_PREVIEWS.get(name)
  if (!sample) return null
  const label = `${name}效果示例`
  if (landscape) return <LazyPicture src={sample.poster} alt={label} />
  const shown = active ? sample.video : sample.poster
  const measured = (width: number, height: number) => setSize({ of: shown, width, height })
  return (
    <AspectFitFrame dimensions={size?.of === shown ? size : { width: 16, height: 9 }}>
      {active ? (
        <video
          {...samplePlaying}
          playsInline
          src={shown}
          poster={sample.poster}
          aria-label={label}
          onLoadedMetadata={({ currentTarget: video }) => measured(video.videoWidth, video.videoHeight)}
        />
      ) : (
        <img
          src={shown}
          alt={label}
          loading="lazy"
          draggable={false}
          onLoad={({ currentTarget: picture }) => measured(picture.naturalWidth, picture.naturalHeight)}
        />
      )}
    </AspectFitFrame>
  )
}

export const StyleSamplePreview = ({ sample, name }: { sample: StyleSample; name: string }) => (
  <SampleDialog name={name} text="所选模板效果示例" wide>
    <VideoPlayer {...samplePlaying} label={`${name}效果示例`} src={sample.video} poster={sample.poster} />
  </SampleDialog>
)

/**
 * Shared by the two cases without a picture: a style that has no asset, and a link or image that
 * failed.
 */
const lost = <PreviewUnavailable text="风格参考图暂不可用" />

/** The reference picture of a custom style. */
export const StyleReferenceImage = ({ assetId }: { assetId: string | null | undefined }) =>
  assetId ? <Reference id={assetId} /> : lost

/**
 * Separate from `StyleReferenceImage` so that the hook runs only when there is an id. An image
 * that does not load calls `fail`, the hook's own way to report a broken link.
 */
function Reference({ id }: { id: string }) {
  const { media, failed, fail } = useMediaLink(id)
  if (failed) return lost
  if (!media) return <span className="preview-instead awaited small">正在加载风格参考图…</span>
  return <img className="style-reference" src={media.url} alt="风格参考图" draggable={false} onError={fail} />
}
