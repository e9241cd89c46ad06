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

/** A notice raised again under its old id is a new one: it stays for its whole time and is announced. */
const raised = new WeakMap<Toast, number>()
let count = 0
function keyOf(toast: Toast): number {
  const key = raised.get(toast) ?? ++count
  raised.set(toast, key)
  return key
}

/** Shows the notices of notices/toasts.ts; the interface has one. F8 brings the focus to them. */
export function Toaster({ position = 'top-center' }: { position?: ToasterPosition }) {
  const toasts = useSyncExternalStore(toastStore.subscribe, toastStore.read)
  const list = useRef<HTMLOListElement>(null)
  const cameFrom = useRef<Element>(null)

  const remember = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) cameFrom.current = relatedTarget
  }
  /** The last one hands the focus back. */
  const close = ({ id }: Toast) => {
    const focused = toasts.length === 1 && list.current?.contains(document.activeElement)
    if (focused && cameFrom.current instanceof HTMLElement) cameFrom.current.focus({ preventScroll: true })
    dismissToast(id)
  }

  // A provider whose last notice leaves under the pointer stays on hold for good, so each run of notices has its own.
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

/** A notice lies above everything and gets the key first, but the user means the dialog or menu below. */
function handOn(event: KeyboardEvent) {
  event.stopPropagation()
  requestAnimationFrame(() => event.target?.dispatchEvent(new KeyboardEvent(event.type, event)))
}

function Notice({ toast, onClose }: { toast: Toast; onClose(): void }) {
  const { kind, text, description, action, duration } = toast
  const { Icon, look }: { Icon: typeof Info; look?: string } = looks[kind]
  return (
    <Radix.Root
      className={classes('toast', look)}
      duration={duration}
      type={kind === 'error' ? 'foreground' : 'background'}
      onOpenChange={open => !open && onClose()}
      onEscapeKeyDown={handOn}
      // Pressing a notice leaves the focus where the user types.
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
