import type { FocusEvent } from 'react'

type Handler = ((event: Event) => void) | undefined

/**
 * A menu's entry is gone by the time its dialog closes: the menu's button gets the focus instead. The body has it only
 * when nothing else does.
 */
function lasting(element: Element | null): Element | null {
  if (element === document.body) return null
  const button = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby')
  return button ? document.getElementById(button) : element
}

/** The element that had the focus before each dialog opened. */
const openers = new WeakMap<EventTarget, Element | null>()

/** A question is gone as soon as the dialog is there that it leads to, which then returns the focus in its place. */
function handOn(opener: Element): void {
  const dialog = document.activeElement?.closest('[role="dialog"], [role="alertdialog"]')
  if (dialog && !dialog.contains(opener) && !openers.get(dialog)?.isConnected) openers.set(dialog, opener)
}

/**
 * Radix returns the focus only to a dialog's own trigger. A dialog that is opened by state has none: the element that
 * had the focus before gets it back, without scrolling the page.
 */
export const returnFocus = (onOpen: Handler, onClose: Handler) => ({
  onOpenAutoFocus(event: Event) {
    if (event.target) openers.set(event.target, lasting(document.activeElement))
    onOpen?.(event)
  },
  /** A control with `autoFocus` takes the focus first, and Radix then skips `onOpenAutoFocus`. */
  onFocus({ relatedTarget, currentTarget }: FocusEvent) {
    if (!openers.has(currentTarget)) openers.set(currentTarget, lasting(relatedTarget))
  },
  onCloseAutoFocus(event: Event) {
    onClose?.(event)
    if (event.defaultPrevented) return
    const opener = event.target && openers.get(event.target)
    // A dialog that came with its screen has no opener: the screen begins with its heading, as others do.
    if (!(opener instanceof HTMLElement) || !opener.isConnected) return catchFocus(document.querySelector('main h1'))
    event.preventDefault()
    opener.focus({ preventScroll: true })
    handOn(opener)
  },
})

/**
 * For `onCloseAutoFocus` of a menu or a small panel. Its button gets the focus only if no other element has it by then:
 * a panel that was opened while this one faded would close at once.
 */
export const keepNewFocus = (onClose: Handler) => (event: Event) => {
  onClose?.(event)
  if (document.activeElement !== document.body) event.preventDefault()
}

/** Moves the focus to `place` if the element that had it is gone, such as a closed dialog. */
export function catchFocus(place: Element | null): void {
  requestAnimationFrame(() => {
    if (document.activeElement !== document.body || !(place instanceof HTMLElement)) return
    // Without it a heading or a panel can't have the focus.
    if (place.tabIndex < 0) place.tabIndex = -1
    place.focus({ preventScroll: true })
  })
}

/**
 * For `onOpenAutoFocus` of a dialog that is read from the top, or that opens by itself while the user may be typing:
 * focuses the whole dialog instead of its first control.
 */
export function focusWhole(event: Event): void {
  event.preventDefault()
  if (event.target instanceof HTMLElement) event.target.focus()
}
