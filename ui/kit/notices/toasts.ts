import { cleanBridgeError, codeOf, GIVEN_UP } from '#common/failure.ts'
import { createStore } from '../store.ts'

/** Toasts. Their store lies outside the components, so that one raised right before a remount is still seen. */

export type ToastKind = 'info' | 'success' | 'error' | 'warning'
export type Toast = {
  id: string
  kind: ToastKind
  text: string
  /** A second, quieter line. */
  description?: string
  action?: { label: string; run(): void }
  /** Names nothing of the account's work, and is shown on the sign-in screen, too. */
  isPublic?: boolean
  /** Called when the user closes it or presses its button, or its time is over, but not at the end of the session. */
  onClose?(): void
  /** Milliseconds until it leaves by itself; errors stay longer. */
  duration: number
}

const store = createStore<{ shown: readonly Toast[] }>({ shown: [] })
let last = 0

export const toastStore = { read: () => store.read().shown, subscribe: store.subscribe }

const allBut = (id: string) => toastStore.read().filter(toast => toast.id !== id)

/** Whether both say the same. Toasts with an action are never duplicates, since each acts on its own occasion. */
const repeats = (toast: Toast, other: Toast) =>
  toast.kind === other.kind &&
  toast.text === other.text &&
  toast.description === other.description &&
  !toast.action &&
  !other.action

export const dismissToast = (id: string) => store.set({ shown: allBut(id) })

/** Called when the account changes: toasts of one account must not be shown to the next. */
export const dismissAllToasts = () => store.set({ shown: [] })

const MOST = 4

/**
 * Keeps the newest toasts. Those that leave by themselves are dropped first, and of these such as "撤销" last, whose action
 * is offered nowhere else.
 */
function fitting(toasts: readonly Toast[]): readonly Toast[] {
  if (toasts.length <= MOST) return toasts
  const leaving = toasts.slice(0, -1).filter(({ duration }) => Number.isFinite(duration))
  const first = leaving.find(({ action }) => !action) ?? leaving[0] ?? toasts[0]
  return fitting(toasts.filter(toast => toast !== first))
}

/** A name in a toast. A longer one would make it cover the buttons below. */
export function shownInToast(name: string, most: number): string {
  const letters = [...name]
  return letters.length > most ? `${letters.slice(0, most).join('')}…` : name
}

type More = Partial<Pick<Toast, 'id' | 'description' | 'action' | 'isPublic' | 'onClose' | 'duration'>>

/** Replaces a toast with the same id or the same words, so that a repeated failure is one toast. */
const raise =
  (kind: ToastKind, duration: number) =>
  (text: string, more: More = {}): string => {
    const toast: Toast = { id: `toast-${++last}`, kind, text, duration, ...more }
    const others = allBut(toast.id).filter(other => !repeats(toast, other))
    store.set({ shown: fitting([...others, toast]) })
    return toast.id
  }

export const toast = {
  info: raise('info', 4000),
  success: raise('success', 4000),
  warning: raise('warning', 6000),
  error: raise('error', 6000),
}

/** Shows a failure's message, or `otherwise` where it has none. What the user has given up himself isn't mentioned. */
export function toastFailure(error: unknown, otherwise = '操作未完成，请重试'): void {
  if (codeOf(error) !== GIVEN_UP) toast.error(cleanBridgeError(error, otherwise))
}

/**
 * For work without a button that could show a spinner: shows a toast if the work takes longer than 300 ms, until it
 * ends.
 */
export async function tellWhile<T>(text: string, work: Promise<T>): Promise<T> {
  const timer = setTimeout(() => toast.info(text, { id: text, duration: Number.POSITIVE_INFINITY }), 300)
  try {
    return await work
  } finally {
    clearTimeout(timer)
    dismissToast(text)
  }
}
