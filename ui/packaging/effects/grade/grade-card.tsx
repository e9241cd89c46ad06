/*
 * Shows the colour grade held in the workflow as one card with a comparison or, while none is set,
 * a section with the first six grades to pick directly. Both branches write through update, and
 * colorGrade decides what the next render shows: a click on a tile fills it and the card appears,
 * removal empties it and the section returns. Browsing the whole list is left to onPick.
 */
import { colorGradeLabel } from '#common/creation/effects.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { LazyPicture, MediaCard } from '#ui/kit/parts/index.ts'
import { EffectChoiceCard, EffectSection, PreviewUnavailable } from '../../card/index.ts'
import { COLOR_GRADE_VALUES, GradeCompareView, gradeStill } from './comparison.tsx'

/** The tab "达芬奇调色". */
export function GradeCard({ disabled, onPick }: { disabled: boolean; onPick(): void }) {
  const { state, update } = useWorkflow()
  const { colorGrade, gradeEnabled } = state
  // The switch changes gradeEnabled alone, so the card stays when a grade is off and can switch
  // the same one on again.
  if (colorGrade)
    return (
      <EffectChoiceCard
        title="达芬奇调色"
        wide
        name={colorGradeLabel(colorGrade)}
        description="对比同一画面的原图与调色效果，完整保留模板画幅。"
        cover={gradeStill(colorGrade) ? <GradeCompareView value={colorGrade} /> : <PreviewUnavailable />}
        enabled={gradeEnabled}
        disabled={disabled}
        onToggle={on => update({ gradeEnabled: on })}
        onChoose={onPick}
        onRemove={() => update({ colorGrade: '', gradeEnabled: false })}
      />
    )
  return (
    <EffectSection
      title="精选调色模板"
      description="选择适合当前视频的色彩与质感。"
      disabled={disabled}
      onMore={onPick}
    >
      {COLOR_GRADE_VALUES.slice(0, 6).map(value => {
        const label = colorGradeLabel(value)
        return (
          <MediaCard
            key={value}
            ratio="4 / 3"
            picture={<LazyPicture src={gradeStill(value)} alt={`${label}调色效果`} />}
            title={label}
            aria-label={`选择${label}`}
            disabled={disabled}
            onClick={() => update({ colorGrade: value, gradeEnabled: true })}
          />
        )
      })}
    </EffectSection>
  )
}
