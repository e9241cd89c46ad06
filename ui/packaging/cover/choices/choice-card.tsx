import { markPreviewUrlFailed } from '#ui/creation/media/queries.ts'
import { MediaCard, type MediaCardProps } from '#ui/kit/parts/index.ts'
import { TemplatePreviewImage } from '../../previews/index.ts'
import { previewResolver } from '../../previews/use-template-preview.ts'
import type { CoverChoice } from './choices.ts'

type PreviewProps = { choice: CoverChoice; onRenew(): void; className?: string }

/** The picture of a choice. One that fails has the catalogue bring its fresh address. */
export const TemplateChoicePreview = ({ choice, onRenew, className }: PreviewProps) => (
  <TemplatePreviewImage
    // The program's own store knows a picture by its content, so the newest address costs no second download.
    src={(previewResolver() && choice.refreshSrc) || choice.src}
    sha256={choice.sha256}
    fallback={choice.fallback}
    alt={`${choice.name}预览`}
    className={className}
    onRenew={() => {
      if (choice.src) markPreviewUrlFailed(choice.src)
      onRenew()
    }}
  />
)

type CardProps = Omit<MediaCardProps, 'picture' | 'title'> & Omit<PreviewProps, 'className'>

export const CoverChoiceCard = ({ choice, onRenew, ...rest }: CardProps) => (
  <MediaCard
    {...rest}
    aria-label={`选择${choice.name}`}
    title={choice.name}
    picture={<TemplateChoicePreview choice={choice} onRenew={onRenew} className="object-cover" />}
  />
)
