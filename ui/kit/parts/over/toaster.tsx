import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { Toast as Radix } from 'radix-ui'
import { type FocusEvent, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { dismissToast, type Toast, type ToastKind, toastStore } from '../../notices/toasts.ts'
import { classes } from '../classes.ts'

export type ToasterPosition = `${'top' | 'bottom'}-${'left' | 'center' | 'right'}`

const looks = {
  info: { Icon: Info },
  success: { Icon: CircleCheck, look: 'done' },
  warning: { Icon: TriangleAlert, look: 'warning' },
  error: { Icon: CircleAlert, look: 'danger' },
} satisfies Record<ToastKind, { Icon: typeof Info; look?: string }>

/** Keys by toast, not by id: one that is raised again under its id restarts its time and is announced again. */
const raised = new WeakMap<Toast, number>()
let count = 0
function keyOf(toast: Toast): number {
  const key = raised.get(toast) ?? ++count
  raised.set(toast, key)
  return key
}

type ToasterProps = {
  position?: ToasterPosition
  /** On the sign-in screen: late toasts of the last account stay hidden. */
  signedOut?: boolean
}

/** Shows the toasts of notices/toasts.ts; the page has one Toaster. F8 moves the focus to the toasts. */
export function Toaster({ position = 'top-center', signedOut = false }: ToasterProps) {
  const all = useSyncExternalStore(toastStore.subscribe, toastStore.read)
  /** Toasts that were taken away for a moment, and have returned or will. */
  const [aside, setAside] = useState<{ toasts: readonly Toast[]; isAway: boolean }>({ toasts: [], isAway: false })
  const toasts = aside.isAway ? [] : signedOut ? all.filter(({ isPublic }) => isPublic) : all
  const list = useRef<HTMLOListElement>(null)
  const cameFrom = useRef<Element>(null)

  // Radix stops their time when the window loses the focus, also to a frame in it, such as the poster page: they would
  // stay there as long as the user works in it. So it goes on, as if the pointer had left them.
  useEffect(() => {
    const goOn = () => setTimeout(() => list.current?.parentElement?.dispatchEvent(new Event('pointerleave')))
    window.addEventListener('blur', goOn)
    return () => window.removeEventListener('blur', goOn)
  }, [])

  const remember = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) cameFrom.current = relatedTarget
  }
  /** Closing the last toast returns the focus. */
  const close = ({ id, onClose }: Toast) => {
    const focused = toasts.length === 1 && list.current?.contains(document.activeElement)
    if (focused && cameFrom.current instanceof HTMLElement) cameFrom.current.focus({ preventScroll: true })
    dismissToast(id)
    onClose?.()
  }

  /**
   * Radix gives Escape to what was opened last. Outside the toasts the user means the dialog or menu below them, so they
   * make way at once: a frame later the key could close what has opened meanwhile.
   */
  function handOn(event: KeyboardEvent) {
    const { target } = event
    if (target instanceof Node && list.current?.contains(target)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    flushSync(() => setAside({ toasts, isAway: true }))
    // Only now the layer below listens.
    flushSync(() => {})
    target?.dispatchEvent(new KeyboardEvent(event.type, event))
    setAside({ toasts, isAway: false })
  }

  // Radix pauses the timers for good when the last toast disappears under the pointer, so each series has its own
  // provider.
  if (!toasts.length) return null
  return (
    <Radix.Provider label="通知">
      {toasts.map(toast => (
        <Notice
          key={keyOf(toast)}
          toast={toast}
          isBack={aside.toasts.includes(toast)}
          onClose={() => close(toast)}
          onEscape={handOn}
        />
      ))}
      <Radix.Viewport
        ref={list}
        className="toasts"
        data-position={position}
        label="通知（{hotkey}）"
        onFocus={remember}
      />
    </Radix.Provider>
  )
}

function onVisibilityChange(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}

type NoticeProps = {
  toast: Toast
  /** Shown before: it doesn't fade in again. */
  isBack: boolean
  onClose(): void
  onEscape(event: KeyboardEvent): void
}

function Notice({ toast, isBack, onClose, onEscape }: NoticeProps) {
  const { kind, text, description, action, duration } = toast
  const { Icon, look }: { Icon: typeof Info; look?: string } = looks[kind]
  // In a minimised window the time would pass unseen.
  const isSeen = useSyncExternalStore(onVisibilityChange, () => !document.hidden)
  return (
    <Radix.Root
      className={classes('toast', look, action && 'with-action')}
      duration={isSeen ? duration : Number.POSITIVE_INFINITY}
      type={kind === 'error' ? 'foreground' : 'background'}
      onOpenChange={open => !open && onClose()}
      onEscapeKeyDown={onEscape}
      // Radix lets clicks through a toast that is older than the open dialog: they would close the dialog.
      style={{ pointerEvents: 'auto', animation: isBack ? 'none' : undefined }}
      // Clicking a toast must not take the focus from the field where the user types.
      onMouseDown={event => event.preventDefault()}
    >
      <Icon className="icon" aria-hidden="true" />
      <div>
        <Radix.Title title={text}>{text}</Radix.Title>
        {description && <Radix.Description className="small quiet">{description}</Radix.Description>}
      </div>
      {action && (
        <Radix.Action className="button secondary sm" altText={action.label} onClick={action.run}>
          {action.label}
        </Radix.Action>
      )}
      <Radix.Close className="tool" aria-label="关闭通知">
        <X className="icon" />
      </Radix.Close>
    </Radix.Root>
  )
}
