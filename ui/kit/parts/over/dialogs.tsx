import { X } from 'lucide-react'
import { Dialog as Radix } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { classes } from '../classes.ts'
import { useOwnPresses } from './double-click.ts'
import { usePanelWork } from './held-work.ts'
import { useReturnFocus } from './return-focus.ts'

type PanelProps = ComponentProps<typeof Radix.Content> & {
  /** For the shade behind the panel. */
  overlayClassName?: string
  /** The name of the way out at the top right. */
  closeLabel?: string
  closeDisabled?: boolean
  /**
   * It holds what would have to be typed, picked or paid for again: only its buttons close it. Long texts are noticed
   * without this, and a form inside says it by `useHeldWork`; `false` is for what stays, and for callers that ask.
   */
  holdsWork?: boolean
}

type Look = { look: string; place?: string }

/** A panel over the shaded page with the way out at its top right. `className` and `style` are the panel's own. */
function Panel({ look, place, closeLabel = '关闭弹窗', closeDisabled, ...props }: PanelProps & Look): ReactNode {
  const { overlayClassName, className, style, children, holdsWork, ...rest } = props
  const focus = useReturnFocus(rest.onOpenAutoFocus, rest.onCloseAutoFocus)
  const { shade, isOwn } = useOwnPresses()
  const { Forms, forms, onInput, ...work } = usePanelWork()
  const isHeld = () => holdsWork ?? work.isHeld()
  const pressOutside: PanelProps['onPointerDownOutside'] = event =>
    isOwn() && !isHeld() ? rest.onPointerDownOutside?.(event) : event.preventDefault()
  const pressEscape: PanelProps['onEscapeKeyDown'] = event =>
    isHeld() ? event.preventDefault() : rest.onEscapeKeyDown?.(event)
  return (
    <Radix.Portal>
      <Radix.Overlay {...shade} className={classes('shade', place, overlayClassName)}>
        <Radix.Content
          {...rest}
          {...focus}
          onPointerDownOutside={pressOutside}
          onEscapeKeyDown={pressEscape}
          className="closable"
        >
          <div className={classes(look, 'stack', className)} style={style} onInput={onInput}>
            <Forms value={forms}>{children}</Forms>
          </div>
          <Radix.Close className="tool" aria-label={closeLabel} title={closeLabel} disabled={closeDisabled}>
            <X className="icon" />
          </Radix.Close>
        </Radix.Content>
      </Radix.Overlay>
    </Radix.Portal>
  )
}

export const Dialog = Radix.Root
export const DialogTrigger = Radix.Trigger
export const DialogClose = Radix.Close
/** The panel in the middle of the window; it needs a DialogTitle, if only a spoken one. */
export const DialogContent = (props: PanelProps) => <Panel look="dialog" {...props} />

export const DialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header {...rest} className={classes('paper-head', className)} />
)
/** What scrolls between a dialog's title and its footer. */
export const DialogBody = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className={classes('dialog-body', className)} />
)
export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={classes('actions', className)} />
)
export const DialogTitle = ({ className, ...rest }: ComponentProps<typeof Radix.Title>) => (
  <Radix.Title {...rest} className={classes('paper-title', className)} />
)
export const DialogDescription = ({ className, ...rest }: ComponentProps<typeof Radix.Description>) => (
  <Radix.Description {...rest} className={classes('quiet', className)} />
)

export const SideSheet = Radix.Root
export const SideSheetTrigger = Radix.Trigger
export const SideSheetClose = Radix.Close
/** A panel at the right edge, for details of what the page shows; it needs a SideSheetTitle. */
export const SideSheetContent = (props: PanelProps) => <Panel look="side-sheet" place="at-side" {...props} />
export const SideSheetHeader = DialogHeader
export const SideSheetTitle = Radix.Title
export const SideSheetDescription = DialogDescription
export const SideSheetFooter = DialogFooter
