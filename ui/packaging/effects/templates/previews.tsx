/*
 * Draws a template's preview, either as a playable clip or as a still poster for a tile. Both the
 * card and the chooser use these two components.
 */
import type { PackagingTemplate, TemplatePreview } from '#common/creation/templates.ts'
import { templatePreviewSources } from '#ui/creation/model/templates/catalog.ts'
import { VideoPlayer, type VideoPlayerProps } from '#ui/kit/parts/player/index.ts'
import { PreviewUnavailable } from '../../card/index.ts'
import { TemplatePreviewImage, useTemplatePreview } from '../../previews/index.ts'

/** A template's clip, behind its poster as this machine keeps it. */
export function TemplatePreviewVideo({
  preview,
  ...rest
}: Omit<VideoPlayerProps, 'src'> & { preview: TemplatePreview }) {
  // Only the poster goes through the hook; the player gets the clip's own URL.
  const { url } = useTemplatePreview(preview.poster_url)
  return <VideoPlayer {...rest} src={preview.video_url} poster={url} />
}

/** The picture of a template's tile. */
export function TemplatePoster({ template }: { template: PackagingTemplate }) {
  // Covers a template without preview sources as well as one without a poster.
  const poster = templatePreviewSources(template)?.poster_url
  if (!poster) return <PreviewUnavailable text="封面暂不可用" />
  return <TemplatePreviewImage className="object-cover" src={poster} alt={`${template.name}效果封面`} />
}
