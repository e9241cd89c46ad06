import { dropComposingKeys } from './composing.ts'

/** Where Enter makes a line. An element of the article's frame is no instance of this page's classes. */
const takesLines = (target: Element) => target.matches('textarea') || (target as HTMLElement).isContentEditable

/** A text field, where a key writes and a double click selects a word. */
export const isText = (target: Element) =>
  takesLines(target) ||
  target.matches('input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"], [type="file"])')

/** The first `keydown` of the key that was pressed last, until it is let go. */
let first: KeyboardEvent | null = null

/** Whether a held key may go on. Keys that only move, such as Tab and the arrows, always do. */
function goesOn({ key, code, target }: KeyboardEvent): boolean {
  if (!/^(?:.|Enter|Escape|Backspace|Delete)$/u.test(key)) return true
  const place = target as Element
  // A key that was pressed in another window has no beginning here.
  const begun = first?.code === code ? first : null
  const isMoved = begun !== null && begun.target !== target
  if (key === 'Escape' || (isMoved && isText(place))) return false
  // Enter makes lines and Space scrolls where the browser handles them.
  if (key === 'Enter') return !begun?.defaultPrevented && takesLines(place)
  return key !== ' ' || isText(place) || (begun !== null && !isMoved && !begun.defaultPrevented)
}

function down(event: KeyboardEvent) {
  if (!event.repeat) first = event
  else if (!goesOn(event)) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}
function up({ code }: KeyboardEvent) {
  if (code === first?.code) first = null
}

/**
 * A held key presses once: the browser repeats its `keydown`, and each would press the button, send the form or choose
 * from the menu that the first has opened. In a text it writes on, but only if it was pressed there: a button that gives
 * the focus back to the text would else replace the selected words.
 */
export function dropHeldKeys(place: GlobalEventHandlers, signal: AbortSignal): void {
  place.addEventListener('keydown', down, { capture: true, signal })
  place.addEventListener('keyup', up, { capture: true, signal })
}

/** One press of a key, from its first `keydown` to its `keyup`. */
export type KeyPress = { readonly code: string }

/**
 * Tells which key press an edit of this field belongs to. A held key edits dozens of times a second, and an undo history
 * that counts each of them soon holds nothing else: edits of the same press are a single step. Edits without a key, such
 * as a drop, belong to none.
 */
export function followKeyPress(field: HTMLElement, signal: AbortSignal): () => KeyPress | undefined {
  let press: KeyPress | undefined
  const begin = ({ repeat, code }: KeyboardEvent) => {
    if (!repeat || !press) press = { code }
  }
  // The key before is often let go only after the next one is pressed.
  const end = ({ code }: KeyboardEvent) => {
    if (code === press?.code) press = undefined
  }
  // The `keyup` goes to whatever has the focus by then.
  const leave = () => {
    press = undefined
  }
  // The page's own listeners don't hear the keys of a field in a frame.
  dropComposingKeys(field, signal)
  dropHeldKeys(field, signal)
  // Before the handlers that edit at `keydown`.
  field.addEventListener('keydown', begin, { capture: true, signal })
  field.addEventListener('keyup', end, { signal })
  field.addEventListener('blur', leave, { signal })
  return () => press
}
