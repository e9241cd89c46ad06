/*
 * Draws the notices held in the toast store as Radix toasts. The store owns the list: the
 * component subscribes to it, maps each entry to a toast, and reports a closed one back through
 * dismissToast by its id. It keeps no state of its own, so a change reaches the screen when the
 * store tells its subscribers.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { Toast as Radix } from 'radix-ui'
import { useSyncExternalStore } from 'react'
import { dismissToast, type ToastKind, toastStore } from '../notices/toasts.ts'

export type ToasterPosition = 'top-left' | 'top-center' | 'top-right' | 'bottom-left' | 'bottom-center' | 'bottom-right'

/**
 * satisfies demands a face for each ToastKind and still keeps the exact types. A look begins with
 * a space because it is glued onto "toast": success gives "toast done", info just "toast".
 */
const faces = {
  info: { Icon: Info, look: '' },
  success: { Icon: CircleCheck, look: ' done' },
  warning: { Icon: TriangleAlert, look: '' },
  error: { Icon: CircleAlert, look: ' danger' },
} satisfies Record<ToastKind, unknown>

/** Draws the notices of notices/toasts.ts; the interface has one. */
export function Toaster({ position = 'top-center' }: { position?: ToasterPosition }) {
  // read must return the same reference until the list changes, as React compares snapshots and
  // would otherwise keep rendering.
  const toasts = useSyncExternalStore(toastStore.subscribe, toastStore.read)
  return (
    <Radix.Provider label="通知">
      {toasts.map(({ id, kind, text, description, action, duration }) => {
        const { Icon, look } = faces[kind]
        // Errors are foreground toasts, which screen readers announce at once; the other kinds
        // wait for a pause.
        return (
          <Radix.Root
            key={id}
            className={`toast${look}`}
            duration={duration}
            type={kind === 'error' ? 'foreground' : 'background'}
            onOpenChange={open => !open && dismissToast(id)}
          >
            <Icon className="icon" aria-hidden="true" />
            <div>
              <Radix.Title>{text}</Radix.Title>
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
      })}
      <Radix.Viewport className="toasts" data-position={position} />
    </Radix.Provider>
  )
}
