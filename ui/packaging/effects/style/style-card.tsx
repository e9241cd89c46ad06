/*
 * Shows the style part of the workflow in one of two forms. With neither a custom id nor a style
 * name set, it offers the featured styles, and a click writes the choice straight into the
 * workflow. Otherwise it shows the chosen style with a switch, a way to choose another and a way
 * to remove it; removing clears both fields, which brings the featured styles back.
 */
import type { CustomStyle } from '#common/creation/templates.ts'
import { STYLE_PACKAGING_PREVIEWS } from '#ui/creation/settings/pictures.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { MediaCard } from '#ui/kit/parts/index.ts'
import { AssetPreview, EffectChoiceCard, EffectSection, PreviewUnavailable } from '../../effect-choice.tsx'
import { TemplatePreviewImage } from '../../template-preview.tsx'
import { StyleSamplePreview } from './previews.tsx'
import { FEATURED_STYLES, styleChoice, switchStyle } from './styles.ts'

/**
 * `onPick` serves both forms: "more" in the featured list and "choose" on the card of the current
 * style.
 */
type Props = { customStyles: readonly CustomStyle[]; disabled: boolean; onPick(): void }

const Poster = ({ name }: { name: string }) => (
  <TemplatePreviewImage src={STYLE_PACKAGING_PREVIEWS.get(name)?.poster} alt={`${name}封面`} />
)

/** The tab "风格包装". */
export function StyleCard({ customStyles, disabled, onPick }: Props) {
  const { state, update } = useWorkflow()
  const { effectStyle, customStyleId, styleEnabled } = state
  if (!customStyleId && !effectStyle)
    return (
      <EffectSection
        title="精选风格模板"
        description="点击封面快速选择，更多风格可在弹窗中查看。"
        disabled={disabled}
        onMore={onPick}
      >
        {FEATURED_STYLES.map(name => (
          <MediaCard
            key={name}
            ratio="16 / 9"
            picture={<Poster name={name} />}
            title={name}
            aria-label={`选择${name}`}
            disabled={disabled}
            onClick={() => update(styleChoice(state, name))}
          />
        ))}
      </EffectSection>
    )

  // Undefined while the list is not loaded, or when it lacks the style. The card then shows the
  // stored `effectStyle` as the name, or a general label, and the notice in place of a cover.
  const custom = customStyles.find(({ id }) => id === customStyleId)
  // Not looked up for a custom style: one that shares its name with a built-in style would
  // otherwise get that style's poster and clip.
  const sample = customStyleId ? undefined : STYLE_PACKAGING_PREVIEWS.get(effectStyle)
  return (
    <EffectChoiceCard
      title="风格包装"
      wide
      name={custom?.display_name || effectStyle || '所选自定义风格'}
      description="使用当前所选风格，为视频内容匹配对应的动态包装。"
      cover={
        custom?.cover_asset_id ? (
          <AssetPreview id={custom.cover_asset_id} name={`${custom.display_name}封面`} />
        ) : sample ? (
          <Poster name={effectStyle} />
        ) : (
          <PreviewUnavailable />
        )
      }
      enabled={styleEnabled}
      disabled={disabled}
      onToggle={on => update(switchStyle(state, on))}
      onChoose={onPick}
      onRemove={() => update({ ...switchStyle(state, false), effectStyle: '', customStyleId: undefined })}
    >
      {sample && <StyleSamplePreview sample={sample} name={effectStyle} />}
    </EffectChoiceCard>
  )
}
