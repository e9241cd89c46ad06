/*
 * Lets the user compare all grades in a dialog and settle on one. A click on a tile changes only
 * the local draft. The workflow is written when the dialog ends, either by confirming, which
 * stores the draft and enables it, or by the link in the note, which just disables grading. Plain
 * closing writes nothing.
 */
import { useEffect, useState } from 'react'
import { colorGradeLabel } from '#common/creation/effects.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, ChoiceDialog, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { COLOR_GRADE_VALUES, GradeComparisonTile } from './comparison.tsx'

/** Chooses a grade by what it makes of the same still. */
export function GradePickerDialog({ onClose }: { onClose(): void }) {
  const { state, update } = useWorkflow()
  const [draft, setDraft] = useState(state.colorGrade)
  // Follows a change of the stored grade while the dialog is open, which also drops a draft not
  // yet confirmed.
  useEffect(() => setDraft(state.colorGrade), [state.colorGrade])
  // Writes before closing. The link passes gradeEnabled alone, so the stored grade survives and
  // can be switched on later.
  function end(change: Partial<WorkflowState>) {
    update(change)
    onClose()
  }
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
