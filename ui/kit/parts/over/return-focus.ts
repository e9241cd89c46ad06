import { type FocusEvent, useRef } from 'react'

type Handler = ((event: Event) => void) | undefined

/** An entry of a menu is gone when its dialog closes: the button that opened the menu stands for it. */
function lasting(element: Element | null): Element | null {
  const button = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby')
  return button ? document.getElementById(button) : element
}

/**
 * Radix gives the focus back to a dialog's own trigger only. A dialog that opens by state has none:
 * whatever had the focus before gets it back, without the page scrolling there.
 */
export function useReturnFocus(onOpen: Handler, onClose: Handler) {
  const before = useRef<Element | null>(null)
  return {
    onOpenAutoFocus(event: Event) {
      before.current = lasting(document.activeElement)
      onOpen?.(event)
    },
    /** A control with `autoFocus` takes the focus before the dialog would: nobody asks for it then. */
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

/** Whatever had the focus is gone, such as a dialog: the keyboard goes on from `place`. */
export function catchFocus(place: Element | null): void {
  requestAnimationFrame(() => {
    if (document.activeElement === document.body && place instanceof HTMLElement) place.focus({ preventScroll: true })
  })
}

/** For `onOpenAutoFocus` of a dialog that is read from its top: the focus lies on all of it, not on its first control. */
export function focusWhole(event: Event): void {
  event.preventDefault()
  if (event.target instanceof HTMLElement) event.target.focus()
}
