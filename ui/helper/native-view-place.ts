import type { Bounds } from '#common/bridge/index.ts'

const GAP = 8

/**
 * A native view lies above everything in the page, so it leaves while a dialog or menu is open. The tour's tip shows
 * itself inside the helper's view, but not in the mentor's, where it would be covered like any other. A view that has a
 * window of its own covers nothing.
 */
export function isCovered(mode: 'helper' | 'mentor', root: ParentNode = document): boolean {
  if (root.querySelector('[data-view-apart]')) return false
  const tip = mode === 'helper' ? ':not([data-morvia-onboarding], [data-morvia-onboarding] *)' : ''
  return root.querySelector(`[role="dialog"]${tip}, dialog[open]${tip}, [role="alertdialog"], [role="menu"]`) !== null
}

/** The element's rectangle without the part over which a notice is shown. */
export function freeArea(element: Element): Bounds {
  const { x, y, width, height, bottom } = element.getBoundingClientRect()
  const notices = [...document.querySelectorAll('.toasts > *')].map(notice => notice.getBoundingClientRect().bottom)
  const lowest = Math.max(...notices)
  const top = lowest > y ? Math.min(bottom, lowest + GAP) : y
  return { x, y: top, width, height: height - (top - y) }
}
