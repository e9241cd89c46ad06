/*
 * Builds modal questions from Radix's alert dialog and the kit's classes. The small parts can be
 * put together freely, while `ConfirmDialog` is the ready-made question and keeps no open state:
 * the caller's `open` decides, and both answers go back through callbacks.
 */
import { AlertDialog as Radix } from 'radix-ui'
import { type ComponentProps, type ReactNode, useRef } from 'react'
import { Button } from '../buttons.tsx'
import { classes } from '../classes.ts'
import { Failure } from '../faces.tsx'
import { returnFocus } from './return-focus.ts'

export const AlertDialog = Radix.Root
export const AlertDialogTrigger = Radix.Trigger

export function AlertDialogContent({ className, ...rest }: ComponentProps<typeof Radix.Content>) {
  // Spread after `rest`, these handlers replace the caller's two, which is why `returnFocus` is
  // given them.
  const focus = returnFocus(rest.onOpenAutoFocus, rest.onCloseAutoFocus)
  return (
    <Radix.Portal>
      <Radix.Overlay className="shade asking">
        <Radix.Content {...rest} {...focus} className={classes('dialog', 'stack', className)} />
      </Radix.Overlay>
    </Radix.Portal>
  )
}

export const AlertDialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header {...rest} className={classes('paper-head', className)} />
)
export const AlertDialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={classes('actions', className)} />
)
export const AlertDialogTitle = ({ className, ...rest }: ComponentProps<typeof Radix.Title>) => (
  <Radix.Title {...rest} className={classes('paper-title', className)} />
)
export const AlertDialogDescription = ({ className, ...rest }: ComponentProps<typeof Radix.Description>) => (
  <Radix.Description {...rest} className={classes('quiet', className)} />
)
/**
 * Closes the dialog on click, as any Radix action does. `ConfirmDialog` therefore confirms with a
 * plain `Button`: this one would also report a closing and so call `onCancel`.
 */
export const AlertDialogAction = (props: ComponentProps<typeof Button>) => (
  <Radix.Action asChild>
    <Button {...props} />
  </Radix.Action>
)
export const AlertDialogCancel = (props: ComponentProps<typeof Button>) => (
  <Radix.Cancel asChild>
    <Button variant="outline" {...props} />
  </Radix.Cancel>
)

export type ConfirmDialogProps = {
  open: boolean
  title: ReactNode
  text?: ReactNode
  confirmLabel: string
  cancelLabel?: string
  destructive?: boolean
  /** The confirmed work is running: the dialog stays open until it ends. */
  busy?: boolean
  /** Why the confirmed work failed. */
  error?: ReactNode
  onConfirm(): void
  /**
   * Called for Escape as well as for the cancel button, but not while `busy`.
   */
  onCancel(): void
}

/** Asks for a confirmation. The caller closes the dialog when the work is done. */
export function ConfirmDialog({ open, onConfirm, onCancel, ...words }: ConfirmDialogProps) {
  // The caller resets its texts on closing, while the dialog still fades out.
  const shown = useRef(words)
  // Frozen at the last open render are the texts and also `busy` and `error`; `open` and the two
  // callbacks are always current.
  if (open) shown.current = words
  const { title, text, confirmLabel, cancelLabel = '取消', destructive, busy, error } = shown.current
  // `onOpenChange` only passes on a wish to close. The checks of `open`, here and on the confirm
  // button, ignore input during the fade-out, so a second click can't confirm again once the
  // caller has closed the dialog.
  return (
    <AlertDialog open={open} onOpenChange={next => open && !next && !busy && onCancel()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          {text && <AlertDialogDescription>{text}</AlertDialogDescription>}
        </AlertDialogHeader>
        {error && <Failure title="操作未完成" cause={error} />}
        <AlertDialogFooter>
          <AlertDialogCancel disabled={busy}>{cancelLabel}</AlertDialogCancel>
          <Button variant={destructive ? 'destructive' : 'default'} busy={busy} onClick={() => open && onConfirm()}>
            {confirmLabel}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
