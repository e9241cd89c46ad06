/*
 * Frames a team action as a modal dialog with a title, fields, an optional status message and two
 * buttons. It keeps no state: the parent decides when it is open, and gets a callback for
 * confirming or closing.
 */
import type { ReactNode } from 'react'
import { Button, Dialog, DialogContent, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'

type TeamDialogProps = {
  open: boolean
  title: string
  /** A request is running or its outcome is unclear: the dialog can't be edited or closed. */
  locked: boolean
  busy: boolean
  /** The message while the outcome is unclear, else empty. */
  unclear: string
  confirm: string
  destructive?: boolean
  /**
   * Governs the main button alone. That button ignores locked, so an unclear outcome can still be
   * looked up while all else is frozen.
   */
  ready: boolean
  children: ReactNode
  onConfirm(): void
  onClose(): void
}

export const TeamDialog = (props: TeamDialogProps) => {
  // locked has to block each way out: the close control, the cancel button and the dialog's own
  // close request. The disabled fieldset freezes the native controls among the children, and the
  // footer stands outside it so that the main button isn't caught.
  const { open, title, locked, busy, unclear, confirm, destructive, ready, children, onConfirm, onClose } = props
  return (
    <Dialog open={open} onOpenChange={next => !next && !locked && onClose()}>
      <DialogContent aria-describedby={undefined} closeDisabled={locked}>
        <DialogTitle>{title}</DialogTitle>
        <fieldset className="stack" disabled={locked}>
          {children}
        </fieldset>
        {unclear && (
          <p className="trouble" role="status">
            {unclear}
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" disabled={locked} onClick={onClose}>
            取消
          </Button>
          <Button variant={destructive ? 'destructive' : 'default'} busy={busy} disabled={!ready} onClick={onConfirm}>
            {confirm}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
