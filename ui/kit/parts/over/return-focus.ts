import { type FocusEvent, useRef } from 'react'

type Handler = ((event: Event) => void) | undefined

/** A menu's entry is gone by the time its dialog closes: the menu's button gets the focus instead. */
function lasting(element: Element | null): Element | null {
  const button = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby')
  return button ? document.getElementById(button) : element
}

/**
 * Radix returns the focus only to a dialog's own trigger. A dialog that is opened by state has none: the element that
 * had the focus before gets it back, without scrolling the page.
 */
export function useReturnFocus(onOpen: Handler, onClose: Handler) {
  const before = useRef<Element | null>(null)
  return {
    onOpenAutoFocus(event: Event) {
      before.current = lasting(document.activeElement)
      onOpen?.(event)
    },
    /** A control with `autoFocus` takes the focus first, and Radix then skips `onOpenAutoFocus`. */
    onFocus({ relatedTarget }: FocusEvent) {
      before.current ??= lasting(relatedTarget)
    },
    onCloseAutoFocus(event: Event) {
      onClose?.(event)
      const target = before.current
      before.current = null
      if (event.defaultPrevented || !(target instanceof HTMLElement) || !target.isConnected) return
      event.preventDefault()
      target.focus({ preventScroll: true })
    },
  }
}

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
    if (document.activeElement === document.body && place instanceof HTMLElement) place.focus({ preventScroll: true })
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
