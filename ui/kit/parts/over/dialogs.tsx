import { X } from 'lucide-react'
import { Dialog as RadixDialog } from 'radix-ui'
import {
  type ComponentProps,
  createContext,
  type FormEvent,
  type MouseEvent,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import { holdBack } from '../../navigation.ts'
import { askAtEnd } from '../../session/question-at-end.ts'
import { useLatest } from '../../use-latest.ts'
import { classes } from '../classes.ts'
import { returnFocus } from './return-focus.ts'

const Forms = createContext<Set<string> | null>(null)

/**
 * For a form inside a dialog or side sheet: while `holds` is true, only the panel's buttons close the panel, so that
 * unsaved work isn't lost to a stray click or Escape.
 */
export function useHeldWork(holds: boolean): void {
  const forms = useContext(Forms)
  const id = useId()
  useEffect(() => {
    if (!forms || !holds) return
    forms.add(id)
    return () => void forms.delete(id)
  }, [forms, holds, id])
}

const longTexts = 'textarea, [contenteditable]:not([contenteditable="false"])'

/**
 * Knows whether a panel holds unsaved work, which a click outside it or a stray Escape must not discard. Text areas and
 * rich text are noticed by themselves; names and other short texts may be lost.
 */
function usePanelWork() {
  const [forms] = useState(() => new Set<string>())
  /** The text fields that were typed in, each with its panel: every opening renders a new panel. */
  const [texts] = useState(() => new Map<Element, Element>())
  function stands([text, panel]: [Element, Element]): boolean {
    if (!panel.isConnected) return false
    // A field of an earlier step or of a dialog above has passed its text on to the panel's form.
    if (!text.isConnected) return true
    return (text instanceof HTMLTextAreaElement ? text.value : (text.textContent ?? '')).trim() !== ''
  }
  return {
    Forms,
    forms,
    isHeld: () => forms.size > 0 || [...texts].some(stands),
    onInput({ target, currentTarget }: FormEvent) {
      if (target instanceof Element && target.matches(longTexts)) texts.set(target, currentTarget)
    },
  }
}

const ADVICE = '请先保存或关闭打开的弹窗'

/** Asks before the window closes over a panel with unsaved work, as pages with unsaved work do, and puts an update off. */
function useQuestionAtEnd(losesWork: () => boolean) {
  const latest = useLatest(losesWork)
  useEffect(() => askAtEnd(() => latest.current(), ADVICE), [])
}

/** Inside an open panel: the mouse's back button can't take the panel away with its work. */
function HeldBack({ isHeld }: { isHeld(): boolean }) {
  const latest = useLatest(isHeld)
  useEffect(() => holdBack(() => latest.current(), ADVICE), [])
  return null
}

/**
 * Many users double-click everything. The second click of the one that opened a dialog lands on its overlay and would
 * close it, so the overlay only accepts clicks that began on it.
 */
function useOwnPresses() {
  /** Every opening renders a new overlay. */
  const pressed = useRef<Element>(null)
  const isOwn = () => pressed.current?.isConnected === true
  return {
    isOwn,
    shade: {
      onMouseDownCapture(event: MouseEvent) {
        if (event.detail <= 1) pressed.current = event.currentTarget
        else if (!isOwn()) event.preventDefault()
      },
      onClickCapture(event: MouseEvent) {
        if (event.detail <= 1 || isOwn()) return
        event.preventDefault()
        event.stopPropagation()
      },
    },
  }
}

type PanelProps = ComponentProps<typeof RadixDialog.Content> & {
  /** For the overlay behind the panel. */
  overlayClassName?: string
  /** The name of the close button at the top right. */
  closeLabel?: string
  closeDisabled?: boolean
  /**
   * The panel holds work that would have to be typed, picked or paid for again: only its buttons close it. Long texts
   * are noticed without this, and a form inside reports its work by `useHeldWork`; `false` is for content that is kept
   * anyway, and for callers that ask before closing.
   */
  holdsWork?: boolean
  /**
   * Closing the window would lose work, so the user is asked first. Unless given, it is whatever the panel holds: `false`
   * is for work that is stored and yet mustn't disappear by a slip.
   */
  unsaved?: boolean
}

type Look = { look: string; place?: string }

/**
 * A panel over the dimmed page with a close button at its top right. `className` and `style` apply to the panel itself.
 */
function Panel({ look, place, closeLabel = '关闭弹窗', closeDisabled, ...props }: PanelProps & Look): ReactNode {
  const { overlayClassName, className, style, children, holdsWork, unsaved, ...rest } = props
  const focus = returnFocus(rest.onOpenAutoFocus, rest.onCloseAutoFocus)
  const { shade, isOwn } = useOwnPresses()
  const { Forms, forms, onInput, ...work } = usePanelWork()
  const isHeld = () => holdsWork ?? work.isHeld()
  const panel = useRef<HTMLDivElement>(null)
  /** A panel that is just fading out has been saved or given up. */
  const isOpen = () => Boolean(panel.current?.closest('[data-state="open"]'))
  useQuestionAtEnd(() => isOpen() && (unsaved ?? isHeld()))
  const pressOutside: PanelProps['onPointerDownOutside'] = event =>
    isOwn() && !isHeld() ? rest.onPointerDownOutside?.(event) : event.preventDefault()
  const pressEscape: PanelProps['onEscapeKeyDown'] = event =>
    isHeld() ? event.preventDefault() : rest.onEscapeKeyDown?.(event)
  return (
    <RadixDialog.Portal>
      <RadixDialog.Overlay {...shade} className={classes('shade', place, overlayClassName)}>
        <RadixDialog.Content
          {...rest}
          {...focus}
          onPointerDownOutside={pressOutside}
          onEscapeKeyDown={pressEscape}
          className="closable"
        >
          <div ref={panel} className={classes(look, 'stack', className)} style={style} onInput={onInput}>
            <Forms value={forms}>{children}</Forms>
            <HeldBack isHeld={() => isOpen() && isHeld()} />
          </div>
          <RadixDialog.Close className="tool" aria-label={closeLabel} title={closeLabel} disabled={closeDisabled}>
            <X className="icon" />
          </RadixDialog.Close>
        </RadixDialog.Content>
      </RadixDialog.Overlay>
    </RadixDialog.Portal>
  )
}

export const Dialog = RadixDialog.Root
export const DialogTrigger = RadixDialog.Trigger
export const DialogClose = RadixDialog.Close
/** The panel in the middle of the window. It needs a DialogTitle, which may be for screen readers only. */
export const DialogContent = (props: PanelProps) => <Panel look="dialog" {...props} />

export const DialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header {...rest} className={classes('paper-head', className)} />
)
/** The part between a dialog's title and its footer, which scrolls. */
export const DialogBody = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className={classes('dialog-body', className)} />
)
export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={classes('actions', className)} />
)
export const DialogTitle = ({ className, ...rest }: ComponentProps<typeof RadixDialog.Title>) => (
  <RadixDialog.Title {...rest} className={classes('paper-title', className)} />
)
export const DialogDescription = ({ className, ...rest }: ComponentProps<typeof RadixDialog.Description>) => (
  <RadixDialog.Description {...rest} className={classes('quiet', className)} />
)

export const SideSheet = RadixDialog.Root
export const SideSheetTrigger = RadixDialog.Trigger
export const SideSheetClose = RadixDialog.Close
/** A panel at the right edge, for details of what the page shows; it needs a SideSheetTitle. */
export const SideSheetContent = (props: PanelProps) => <Panel look="side-sheet" place="at-side" {...props} />
export const SideSheetHeader = DialogHeader
export const SideSheetTitle = RadixDialog.Title
export const SideSheetDescription = DialogDescription
export const SideSheetFooter = DialogFooter

/** Keeps the last value for a dialog that still fades out after its content was reset. */
export function useLastShown<Shown>(shown: Shown | null | undefined): Shown | null | undefined {
  const [last, setLast] = useState(shown)
  if (shown && shown !== last) setLast(shown)
  return shown ?? last
}
