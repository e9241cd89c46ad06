import { useRef } from 'react'

type Handler = ((event: Event) => void) | undefined

type Opening = { before: Element | null }

/** The dialogs that are open, the newest last. */
const openings: Opening[] = []

const isGone = (element: Element | null) => !element?.isConnected || element === document.body

/**
 * Radix gives the focus back to a dialog's own trigger only. A dialog that opens by state has none:
 * whatever had the focus before gets it back, without the page scrolling there. Where another dialog has taken the
 * place of this one, that one gives it back.
 */
export function useReturnFocus(onOpen: Handler, onClose: Handler) {
  const opening = useRef<Opening>({ before: null })
  return {
    onOpenAutoFocus(event: Event) {
      opening.current = { before: document.activeElement }
      openings.push(opening.current)
      onOpen?.(event)
    },
    onCloseAutoFocus(event: Event) {
      const place = openings.indexOf(opening.current)
      const [, ...later] = place < 0 ? [] : openings.splice(place)
      openings.push(...later)
      onClose?.(event)
      const { before: target } = opening.current
      if (event.defaultPrevented || !(target instanceof HTMLElement) || !target.isConnected) return
      event.preventDefault()
      const successor = later.find(({ before }) => isGone(before))
      if (successor) successor.before = target
      else target.focus({ preventScroll: true })
    },
  }
}

/** Whatever had the focus is gone, such as a dialog: the keyboard goes on from `place`. */
export function catchFocus(place: HTMLElement | null): void {
  requestAnimationFrame(() => {
    if (document.activeElement === document.body) place?.focus({ preventScroll: true })
  })
}

/** For `onOpenAutoFocus` of a dialog that is read from its top: the focus lies on all of it, not on its first control. */
export function focusWhole(event: Event): void {
  event.preventDefault()
  if (event.target instanceof HTMLElement) event.target.focus()
}
