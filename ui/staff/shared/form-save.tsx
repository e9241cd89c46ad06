import { type ReactNode, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { useConsoleRefresh, useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { offerWritten } from '#ui/console/shared/requests/refused-form.ts'
import { isOutdated, isUnclear, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { Button, Dialog, DialogContent, DialogFooter } from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** Saves a form, one request at a time, and keeps the error message. The form's contents stay after a failure. */
export function useFormSave(otherwise = '保存失败') {
  const refresh = useConsoleRefresh()
  const refreshOf = useConsoleRefreshOf()
  const { busy, alone } = useAlone()
  const [error, setError] = useState('')

  return {
    busy,
    error,
    setError,
    /**
     * Resolves to true once it is saved. `form` is the user's input and `before` the earlier content: they are offered
     * for copying after a conflict.
     */
    run: (write: () => Promise<unknown>, form?: unknown, before?: unknown) =>
      alone(async () => {
        const scope = workspaceScopeKey()
        setError('')
        try {
          await write()
          return scope === workspaceScopeKey()
        } catch (failure) {
          setError(cleanBridgeError(failure, otherwise))
          // After a conflict, reopening the form shows the newest version.
          if (isOutdated(failure)) void refresh()
          // After a lost answer the record may exist all the same: the reloaded list shows it, and nobody creates a
          // duplicate. On a bad line, refreshing everything would fail the access check, which hides the form.
          else if (isUnclear('standard', failure)) void refreshOf('catalog')
          offerWritten(failure, form, before)
          return false
        }
      }),
  }
}

export type FormSave = ReturnType<typeof useFormSave>

type FormFootProps = {
  saving: FormSave
  onCancel(): void
  onConfirm(): void
  disabled?: boolean
  confirmLabel?: string
}

/** A form's error message and buttons. */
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

/** The props of a form in a dialog. */
export type DialogForm = { saving: FormSave; onClose(): void }

type FormDialogProps = { open: boolean; onClose(): void; children(form: DialogForm): ReactNode }

/** A dialog with a form. It can't be closed while saving, and opens without the last error. */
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
