import { dropComposingKeys } from './composing.ts'
import { dropDateSpaces } from './date-spaces.ts'
import { dropHeldKeys, isText } from './held-keys.ts'

const controls = [
  'button, a[href], label, summary, select, input',
  '[role="button"], [role="tab"], [role="option"], [role="switch"], [role="checkbox"], [role="radio"], [role^="menuitem"]',
].join()

/** The control at the press; a label stands for its field. */
function controlAt(target: Element): Element | null {
  const found = target.closest(controls)
  return (found instanceof HTMLLabelElement && found.control) || found
}

/** What the user sees of a control: its words, and whether it is on or open. */
const offerOf = (control: Element | null) =>
  control &&
  [
    control.textContent,
    ...['aria-label', 'aria-expanded', 'aria-pressed', 'aria-checked', 'aria-selected'].map(name =>
      control.getAttribute(name),
    ),
    control instanceof HTMLInputElement && control.checked,
    control.matches('details[open] > summary'),
  ].join('\n')

/**
 * Many users double-click everything. The first click may bring something else under the pointer: a dialog, the screen
 * below it, the next row, or the same button with another meaning. The second click wasn't meant for any of these and
 * is dropped, except in text fields, where a double click selects a word. So are the repeats of a held key, the keys of
 * an input method, and spaces in a date. Returns a function that stops it.
 */
export function dropSecondPresses(): () => void {
  const life = new AbortController()
  let first: { target: Element; control: Element | null; offer: string | null } | null = null
  /** Decided on mousedown: by the time of the click a checkbox has already changed. */
  let isMeant = true

  function isForFirst(target: Element): boolean {
    if (!first || isText(target)) return true
    const control = controlAt(target)
    if (control !== first.control) return false
    return control ? offerOf(control) === first.offer : first.target.isConnected
  }
  function press(event: MouseEvent) {
    const { target, type, detail } = event
    if (type === 'mousedown' && target instanceof Element) {
      isMeant = detail <= 1 || isForFirst(target)
      if (detail <= 1) {
        const control = controlAt(target)
        first = { target, control, offer: offerOf(control) }
      }
    }
    if (isMeant || detail <= 1) return
    event.preventDefault()
    event.stopPropagation()
  }
  for (const type of ['mousedown', 'click', 'dblclick'] as const)
    window.addEventListener(type, press, { capture: true, signal: life.signal })
  dropComposingKeys(window, life.signal)
  dropHeldKeys(window, life.signal)
  dropDateSpaces(window, life.signal)
  return () => life.abort()
}
