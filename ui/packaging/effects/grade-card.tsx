/*
 * Lets the user choose a colour grade, from a few featured tiles or from a dialog with the full
 * list, and compare it with the ungraded still. The workflow holds the grade and its switch as
 * separate fields. The tiles write both at once, while the dialog keeps a draft until it is
 * confirmed. Labels and stills are looked up from the same stored value.
 */
import { useEffect, useState } from 'react'
import { COLOR_GRADE_IDS, colorGradeLabel, gradeNumberOf, gradeValue } from '#common/creation/effects.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, ChoiceDialog, LazyPicture, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { EffectChoiceCard, EffectSection, PreviewUnavailable } from '../effect-choice.tsx'
import './grade.css'
import { COLOR_GRADE_PREVIEWS, COLOR_GRADE_UNGRADED } from '#ui/creation/settings/pictures.ts'

/** The tab "达芬奇调色". */
export function GradeCard({ disabled, onPick }: { disabled: boolean; onPick(): void }) {
  const { state, update } = useWorkflow()
  // An empty `colorGrade` means that nothing is chosen. Switching off changes only `gradeEnabled`,
  // so the card stays and the grade can be switched on again; removing clears both.
  const { colorGrade, gradeEnabled } = state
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
  // Offers the first six grades of the list. A click here applies the grade at once, without the
  // dialog.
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

/** Chooses a colour grade; each is shown on the same still. */
export function GradePickerDialog({ onClose }: { onClose(): void }) {
  const { state, update } = useWorkflow()
  // The grade marked in the dialog; closing without confirming leaves the workflow as it was.
  const [draft, setDraft] = useState(state.colorGrade)
  // Follows the workflow if its grade changes while the dialog is open; a draft not yet confirmed
  // is then replaced.
  useEffect(() => setDraft(state.colorGrade), [state.colorGrade])
  // Ends the dialog with a change: confirming sets the grade and its switch, while the link for no
  // template only switches off and keeps the stored grade.
  function end(change: Partial<WorkflowState>) {
    update(change)
    onClose()
  }
  // Confirming needs a draft from the list, so it is disabled while the draft is empty or a grade
  // that is no longer offered.
  return (
    <ChoiceDialog
      title="选择达芬奇专业调色模板"
      text="对比原片与调色效果，选择适合当前视频的画面风格"
      note={
        <Button variant="link" onClick={() => end({ gradeEnabled: false })}>
          不选择达芬奇模板
        </Button>
      }
      confirmLabel="确认选择"
      confirmDisabled={!COLOR_GRADE_VALUES.includes(draft)}
      onConfirm={() => end({ colorGrade: draft, gradeEnabled: true })}
      onClose={onClose}
    >
      <MediaGrid label="调色模板列表" least={260} className="grade-grid">
        {COLOR_GRADE_VALUES.map((value, index) => {
          const label = colorGradeLabel(value)
          // Compared with the draft, not the workflow, so the mark moves with each click before
          // anything is saved.
          const chosen = value === draft
          return (
            <MediaCard
              key={value}
              ratio="448 / 255"
              picture={<GradeComparisonTile index={index} />}
              title={
                <>
                  {label}
                  {chosen && <span className="small push">已选择</span>}
                </>
              }
              aria-label={chosen ? `${label}，已选择` : label}
              chosen={chosen}
              onClick={() => setDraft(value)}
            />
          )
        })}
      </MediaGrid>
    </ChoiceDialog>
  )
}

/** All colour grades as drafts store them, in the order in which they are offered. */
const COLOR_GRADE_VALUES = COLOR_GRADE_IDS.map(gradeValue)

/**
 * A value without a grade number is looked up as 0. If no still is found, `GradeCard` shows the
 * placeholder instead of the comparison.
 */
const gradeStill = (value: string) => COLOR_GRADE_PREVIEWS.get(gradeNumberOf(value) ?? 0)

type HalvesProps = { value: string; before: string; after: string }

/**
 * Original first, then graded. The figure or tile around the two spans lays them out, so this
 * returns no wrapper of its own.
 */
const Halves = ({ value, before, after }: HalvesProps) => (
  <>
    <span>
      <LazyPicture src={COLOR_GRADE_UNGRADED} alt={before} />
      <span className="badge">原图</span>
    </span>
    <span>
      <LazyPicture src={gradeStill(value)} alt={after} />
      <span className="badge">调色</span>
    </span>
  </>
)

/** The graded still beside the original, both uncropped. */
function GradeCompareView({ value }: { value: string }) {
  const label = colorGradeLabel(value)
  return (
    <figure className="grade-halves whole" aria-label={`${label}原图与调色对比`}>
      <Halves value={value} before="原图" after={`${label}调色效果`} />
    </figure>
  )
}

/** The same comparison in a tile, for the grade at this index. */
function GradeComparisonTile({ index }: { index: number }) {
  // The index must come from this same list, as in the dialog's grid; one beyond its end gives
  // undefined, and nothing is drawn.
  const value = COLOR_GRADE_VALUES[index]
  if (!value) return null
  return (
    <span className="grade-halves tile">
      <Halves value={value} before={`${value}原图`} after={`${value}调色效果`} />
    </span>
  )
}
