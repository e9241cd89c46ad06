import type { ComponentProps, ReactNode } from 'react'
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
  /** Stays above the scrolling choices: filters, tabs, a count. */
  toolbar?: ReactNode
  /** The choices, which scroll. */
  children: ReactNode
  /** Identifies the filter or tab that is shown: a change scrolls back to the top. */
  view?: string
  /** Stays beside the choices: a preview of the draft. */
  aside?: ReactNode
  /** A `Failure`, which stays above the footer. */
  failure?: ReactNode
  /** At the footer's left: what is chosen, or a button that clears the choice. */
  note?: ReactNode
  cancelLabel?: ReactNode
  /** Another button for the choice, before the confirm button. */
  otherWay?: ReactNode
  confirmLabel?: ReactNode
  confirmDisabled?: boolean
  /** The choice is being applied: the dialog can't be closed. */
  busy?: boolean
  /** The confirm button is busy, but the dialog can be closed. */
  confirmBusy?: boolean
  /** Passed to `DialogContent`. */
  holdsWork?: boolean
  /** Passed to `DialogContent`. Unless given, the current choice gets the focus. */
  onOpenAutoFocus?: ComponentProps<typeof DialogContent>['onOpenAutoFocus']
  /** Left out while there is nothing to confirm. */
  onConfirm?(): void
  onClose(): void
  className?: string
}

/** A grid of choices, of which one is a draft until it is confirmed. The caller keeps the draft. */
export function ChoiceDialog({ open = true, busy = false, cancelLabel = '取消', ...props }: ChoiceDialogProps) {
  const { topic, title, text, toolbar, children, aside, note, confirmLabel, onConfirm, onClose } = props
  return (
    <Dialog open={open} onOpenChange={() => !busy && onClose()}>
      <DialogContent
        className={classes('choice-dialog', props.className)}
        onOpenAutoFocus={props.onOpenAutoFocus ?? focusChosen}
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
          {props.otherWay}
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

/** Moves the focus to the current choice, which may be far down the list. */
function focusChosen(event: Event) {
  const chosen =
    event.target instanceof Element && event.target.querySelector('.dialog-body [aria-pressed="true"]:enabled')
  if (!(chosen instanceof HTMLElement)) return
  event.preventDefault()
  chosen.focus()
}
