import type { ReactNode } from 'react'
import { Dialog, DialogContent } from '#ui/kit/parts/index.ts'
import { type FormSave, useFormSave } from './use-form-save.ts'

/** What the form in a dialog is given. */
export type DialogForm = { saving: FormSave; onClose(): void }

type FormDialogProps = { open: boolean; onClose(): void; children(form: DialogForm): ReactNode }

/** A dialog with a form. It stays open while it saves, and opens again without the last failure. */
export function FormDialog({ open, onClose, children }: FormDialogProps) {
  const saving = useFormSave()
  function close() {
    saving.setError('')
    onClose()
  }
  return (
    <Dialog open={open} onOpenChange={next => !next && !saving.busy && close()}>
      <DialogContent aria-describedby={undefined} closeDisabled={saving.busy}>
        {children({ saving, onClose: close })}
      </DialogContent>
    </Dialog>
  )
}
