/*
 * Builds two kinds of modal panel, centred and at the side, on one Radix dialog. The root holds
 * the open state, the trigger and close parts change it through context, and the content is drawn
 * in a portal outside the page's own tree. The two kinds differ only in the classes of overlay and
 * panel.
 */
import { X } from 'lucide-react'
import { Dialog as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'

/**
 * `overlayClassName` is taken out before the rest is spread, so it never reaches the panel's
 * element.
 */
type ContentProps = ComponentProps<typeof Radix.Content> & { overlayClassName?: string }

/**
 * Uncontrolled unless `open` is passed. Trigger, close, title and description must stand inside
 * this root, or Radix throws.
 */
export const Dialog = Radix.Root
export const DialogTrigger = Radix.Trigger
export const DialogClose = Radix.Close

/** The panel in the middle of the window; it needs a DialogTitle inside. */
export const DialogContent = ({ overlayClassName, className, children, ...rest }: ContentProps) => (
  <Radix.Portal>
    <Radix.Overlay className={classes('shade', overlayClassName)}>
      <Radix.Content {...rest} className={classes('dialog', 'stack', className)}>
        {children}
        <Radix.Close className="tool" aria-label="关闭弹窗" title="关闭弹窗">
          <X className="icon" />
        </Radix.Close>
      </Radix.Content>
    </Radix.Overlay>
  </Radix.Portal>
)

/**
 * A plain element without Radix context, which is why the side sheet can reuse it as it is.
 */
export const DialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header {...rest} className={classes('paper-head', className)} />
)
export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={classes('actions', className)} />
)
export const DialogTitle = Radix.Title
export const DialogDescription = ({ className, ...rest }: ComponentProps<typeof Radix.Description>) => (
  <Radix.Description {...rest} className={classes('quiet', className)} />
)

/**
 * The same component as Dialog, so a DialogClose inside a side sheet closes it as well; the
 * nearest root decides.
 */
export const SideSheet = Radix.Root
export const SideSheetTrigger = Radix.Trigger
export const SideSheetClose = Radix.Close
export const SideSheetHeader = DialogHeader
export const SideSheetTitle = Radix.Title
export const SideSheetDescription = DialogDescription
export const SideSheetFooter = DialogFooter

/** A panel at the right edge, for details of what the page shows. */
export const SideSheetContent = ({ overlayClassName, className, children, ...rest }: ContentProps) => (
  <Radix.Portal>
    <Radix.Overlay className={classes('shade', 'at-side', overlayClassName)}>
      <Radix.Content {...rest} className={classes('side-sheet', 'stack', className)}>
        {children}
        <Radix.Close className="tool" aria-label="关闭弹窗" title="关闭弹窗">
          <X className="icon" />
        </Radix.Close>
      </Radix.Content>
    </Radix.Overlay>
  </Radix.Portal>
)
