/*
 * Lets a cover be picked from the whole catalogue without touching the workflow until the pick is
 * confirmed. The picker reports a key into `draft`; confirming looks the choice up by that key and
 * passes what `chooseCover` returns to `update`.
 */
import { useState } from 'react'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { ChoiceDialog, FailedFace } from '#ui/kit/parts/index.ts'
import { chooseCover } from '../rules.ts'
import { currentChoiceKey } from './choices.ts'
import { CoverTemplatePicker } from './cover-template-picker.tsx'
import { useCoverChoices } from './use-cover-choices.ts'

/** The dialog with all covers. What is picked in it applies once it is confirmed. */
export function CoverTemplateGallery({ open, onOpenChange }: { open: boolean; onOpenChange(open: boolean): void }) {
  const { state, update } = useWorkflow()
  const { choices, loading, error, refresh } = useCoverChoices()
  const current = currentChoiceKey(state)
  const [draft, setDraft] = useState(current)
  const [seen, setSeen] = useState({ open, current })
  // Done while rendering, so an outdated draft isn't painted first. The draft restarts from the
  // current cover on opening, and also when that cover changes while the dialog is open.
  if (seen.open !== open || seen.current !== current) {
    setSeen({ open, current })
    if (open) setDraft(current)
  }
  // Undefined while the draft's key isn't among the choices, which blocks confirming.
  const choice = choices.find(({ key }) => key === draft)

  return (
    <ChoiceDialog
      open={open}
      title="全部封面模板"
      note={<span className="cut">{`●\u00a0 已选择：${choice?.name ?? '封面'}`}</span>}
      confirmLabel="确认选择"
      confirmDisabled={!choice}
      onConfirm={() => {
        if (choice) update(chooseCover(state, choice))
        onOpenChange(false)
      }}
      onClose={() => onOpenChange(false)}
    >
      {error && choices.length === 0 ? (
        <FailedFace title="封面暂不可用。" text={error} onRetry={refresh} />
      ) : (
        <CoverTemplatePicker choices={choices} draft={draft} loading={loading} onSelect={setDraft} onRenew={refresh} />
      )}
    </ChoiceDialog>
  )
}
