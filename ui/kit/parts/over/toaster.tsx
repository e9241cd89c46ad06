import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { Toast as Radix } from 'radix-ui'
import { type FocusEvent, useRef, useSyncExternalStore } from 'react'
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
  /** Nobody is signed in: late toasts of the last account stay hidden. */
  signedOut?: boolean
}

/** Shows the toasts of notices/toasts.ts; the page has one Toaster. F8 moves the focus to the toasts. */
export function Toaster({ position = 'top-center', signedOut = false }: ToasterProps) {
  const all = useSyncExternalStore(toastStore.subscribe, toastStore.read)
  const toasts = signedOut ? all.filter(({ isPublic }) => isPublic) : all
  const list = useRef<HTMLOListElement>(null)
  const cameFrom = useRef<Element>(null)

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

  // Radix pauses the timers for good when the last toast disappears under the pointer, so each series has its own
  // provider.
  if (!toasts.length) return null
  return (
    <Radix.Provider label="通知">
      {toasts.map(toast => (
        <Notice key={keyOf(toast)} toast={toast} onClose={() => close(toast)} />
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

/** Radix gives Escape to the toasts first, but the user means the dialog or menu below them. */
function handOn(event: KeyboardEvent) {
  event.stopPropagation()
  requestAnimationFrame(() => event.target?.dispatchEvent(new KeyboardEvent(event.type, event)))
}

function Notice({ toast, onClose }: { toast: Toast; onClose(): void }) {
  const { kind, text, description, action, duration } = toast
  const { Icon, look }: { Icon: typeof Info; look?: string } = looks[kind]
  return (
    <Radix.Root
      className={classes('toast', look, action && 'with-action')}
      duration={duration}
      type={kind === 'error' ? 'foreground' : 'background'}
      onOpenChange={open => !open && onClose()}
      onEscapeKeyDown={handOn}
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
