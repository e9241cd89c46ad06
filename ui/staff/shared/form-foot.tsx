/*
 * Shows the error of a save above the two buttons, taking both the message and the busy state from
 * `saving`.
 */
import { Button, DialogFooter } from '#ui/kit/parts/index.ts'
import type { FormSave } from './use-form-save.ts'

type FormFootProps = {
  saving: FormSave
  onCancel(): void
  onConfirm(): void
  /**
   * Blocks only the confirm button; cancelling is blocked by `saving.busy` alone.
   */
  disabled?: boolean
  /**
   * Gives way to 保存中… while the save runs.
   */
  confirmLabel?: string
}

/** Why a form wasn't stored, and its buttons. */
export const FormFoot = ({ saving, onCancel, onConfirm, disabled, confirmLabel = '确定' }: FormFootProps) => (
  <>
    {saving.error && (
      <p className="trouble" role="alert">
        {saving.error}
      </p>
    )}
    <DialogFooter>
      <Button variant="outline" disabled={saving.busy} onClick={onCancel}>
        取消
      </Button>
      <Button busy={saving.busy} disabled={disabled} onClick={onConfirm}>
        {saving.busy ? '保存中…' : confirmLabel}
      </Button>
    </DialogFooter>
  </>
)
