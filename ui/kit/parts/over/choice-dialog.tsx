import type { ReactNode } from 'react'
import { Button } from '../buttons.tsx'
import { classes } from '../classes.ts'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from './dialogs.tsx'

export type ChoiceDialogProps = {
  open?: boolean
  /** A small line above the title. */
  topic?: ReactNode
  title: ReactNode
  text?: ReactNode
  /** Stays above the choices: filters, tabs, a count. */
  toolbar?: ReactNode
  /** The choices; they alone scroll. */
  children: ReactNode
  /** Names what the toolbar has brought up: another view begins at its top. */
  view?: string
  /** Stays beside them: what the draft looks like. */
  aside?: ReactNode
  /** Stays above the footer: a `Failure`. */
  failure?: ReactNode
  /** At the footer's left: what is chosen, or a button that chooses nothing. */
  note?: ReactNode
  cancelLabel?: ReactNode
  confirmLabel?: ReactNode
  confirmDisabled?: boolean
  /** The choice is being applied: the dialog can't be left. */
  busy?: boolean
  /** The button waits for something, and the dialog can be left meanwhile. */
  confirmBusy?: boolean
  /** As a `DialogContent` takes it. */
  holdsWork?: boolean
  /** Absent where the dialog has nothing to confirm for now. */
  onConfirm?(): void
  onClose(): void
  className?: string
}

/** Many choices in a grid, of which one is a draft until it is confirmed. The caller keeps the draft. */
export function ChoiceDialog({ open = true, busy = false, cancelLabel = '取消', ...props }: ChoiceDialogProps) {
  const { topic, title, text, toolbar, children, aside, note, confirmLabel, onConfirm, onClose } = props
  return (
    <Dialog open={open} onOpenChange={() => !busy && onClose()}>
      <DialogContent
        className={classes('choice-dialog', props.className)}
        onOpenAutoFocus={focusChosen}
        holdsWork={props.holdsWork}
        {...(!text && { 'aria-describedby': undefined })}
      >
        <DialogHeader>
          {topic && <p className="small quiet">{topic}</p>}
          <DialogTitle>{title}</DialogTitle>
          {text && <DialogDescription>{text}</DialogDescription>}
        </DialogHeader>
        {toolbar}
        <div className="choosing">
          <DialogBody key={props.view}>{children}</DialogBody>
          {aside && <aside>{aside}</aside>}
        </div>
        {props.failure}
        <DialogFooter>
          {note && <div className="note">{note}</div>}
          <Button variant="outline" disabled={busy} onClick={onClose}>
            {cancelLabel}
          </Button>
          {onConfirm && (
            <Button disabled={props.confirmDisabled} busy={busy || props.confirmBusy} onClick={onConfirm}>
              {confirmLabel}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** Begins at what applies now, which may stand far down the list. */
function focusChosen(event: Event) {
  const chosen =
    event.target instanceof Element && event.target.querySelector('.dialog-body [aria-pressed="true"]:enabled')
  if (!(chosen instanceof HTMLElement)) return
  event.preventDefault()
  chosen.focus()
}
