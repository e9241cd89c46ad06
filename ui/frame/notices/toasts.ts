/** Notices to the user. They live outside the components, so one raised right before a remount is still seen. */

export type ToastKind = 'info' | 'success' | 'error' | 'warning'
export type Toast = {
  id: string
  kind: ToastKind
  text: string
  /** A second, quieter line. */
  description?: string
  action?: { label: string; run(): void }
  /** Milliseconds until it leaves by itself; errors stay longer. */
  duration: number
}

let shown: readonly Toast[] = []
const listeners = new Set<() => void>()
let last = 0

function publish(next: readonly Toast[]) {
  shown = next
  for (const listener of listeners) listener()
}

export const toastStore = {
  read: () => shown,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}

export function dismissToast(id: string) {
  publish(shown.filter(toast => toast.id !== id))
}

type More = Partial<Pick<Toast, 'id' | 'description' | 'action' | 'duration'>>

/** One with the same id replaces the earlier one, so that a repeated failure is one notice. */
const raise =
  (kind: ToastKind, duration: number) =>
  (text: string, more: More = {}): string => {
    const toast: Toast = { id: `toast-${++last}`, kind, text, duration, ...more }
    publish([...shown.filter(({ id }) => id !== toast.id), toast].slice(-4))
    return toast.id
  }

export const toast = {
  info: raise('info', 4000),
  success: raise('success', 4000),
  warning: raise('warning', 6000),
  error: raise('error', 6000),
}
