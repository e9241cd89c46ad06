/** The `data-…` attributes of a control, by which it is found again after a render. */
export const marksOf = (control: Element): Record<string, string> =>
  control instanceof HTMLElement ? { ...(control.dataset as Record<string, string>) } : {}

/**
 * The elements that `controlWith` searches. A link or other element is found only if it has a
 * `tabindex`.
 */
const controls = 'input, textarea, select, button, [tabindex]'

/** The first control inside the element that has all these `data-…` attributes. */
export function controlWith(place: ParentNode, marks: Record<string, string>): HTMLElement | null {
  const names = Object.keys(marks)
  // Without marks, `every` below would be true for the first control found, so focus would jump
  // there. `restoreView` passes an empty object when no control was focused.
  if (!names.length) return null
  const found = [...place.querySelectorAll<HTMLElement>(controls)]
  // Further attributes on the control don't matter: marks of `{ action: 'select', index: '1' }`
  // also find a button that has `data-id` as well. If several match, the first in document order
  // is taken.
  return found.find(control => names.every(name => control.dataset[name] === marks[name])) ?? null
}

/**
 * Does nothing if no control matches. The page stays where it is, as the browser would otherwise
 * scroll to the focused control.
 */
export const focusIn = (place: ParentNode, marks: Record<string, string>): void =>
  controlWith(place, marks)?.focus({ preventScroll: true })

type Caret = { start: number | null; end: number | null }
/**
 * Other input types, such as `number` or `checkbox`, have no text selection: `selectionStart` is
 * null there and `setSelectionRange` throws.
 */
const holdsText = (control: Element | null): control is HTMLInputElement | HTMLTextAreaElement =>
  control instanceof HTMLTextAreaElement ||
  (control instanceof HTMLInputElement && ['text', 'search'].includes(control.type))

/** Identifies a `details` element by its title, as its position can change. */
const titleOf = (fold: HTMLDetailsElement) => fold.querySelector('summary')?.textContent

/**
 * `focus` is null and `id` empty if the focus was outside the workspace, for example in a dialog.
 * `start` and `end` are null unless the control holds text.
 */
type ViewSnapshot = {
  y: number
  folds: ReadonlyMap<ReturnType<typeof titleOf>, boolean>
  focus: Record<string, string> | null
  id: string
  scroll: [region: string, offset: number][]
} & Caret

/** Captures focus, caret, scroll positions and open `details` elements. */
export function captureView(workspace: HTMLElement): ViewSnapshot {
  const control = workspace.contains(document.activeElement) ? document.activeElement : null
  return {
    y: window.scrollY,
    folds: new Map([...workspace.querySelectorAll('details')].map(fold => [titleOf(fold), fold.open])),
    focus: control && marksOf(control),
    id: control?.id ?? '',
    start: holdsText(control) ? control.selectionStart : null,
    end: holdsText(control) ? control.selectionEnd : null,
    scroll: [...workspace.querySelectorAll<HTMLElement>('[data-scroll]')].map(region => [
      region.dataset.scroll ?? '',
      region.scrollTop,
    ]),
  }
}

/** Restores them after a render. */
export function restoreView(workspace: HTMLElement, view: ViewSnapshot): void {
  // A `details` element whose title is not in the snapshot keeps the state that the markup gave
  // it.
  for (const fold of workspace.querySelectorAll('details')) fold.open = view.folds.get(titleOf(fold)) ?? fold.open
  // The id is tried first, as it names one element. The marks serve controls without an id, or
  // whose id is gone.
  const control = (view.id && document.getElementById(view.id)) || controlWith(workspace, view.focus ?? {})
  if (control) {
    if (control !== document.activeElement) control.focus({ preventScroll: true })
    // A reused field still has its caret, so the selection is set only where it differs, as in a
    // field that was built anew.
    const hasMoved = holdsText(control) && (control.selectionStart !== view.start || control.selectionEnd !== view.end)
    if (view.start !== null && hasMoved) control.setSelectionRange(view.start, view.end)
  }
  for (const [name, offset] of view.scroll) {
    // The name is escaped because it stands inside a quoted selector, where a quotation mark would
    // end the string early.
    const region = workspace.querySelector(`[data-scroll="${CSS.escape(name)}"]`)
    if (region && region.scrollTop !== offset) region.scrollTop = offset
  }
  // Comes last, so that it also corrects shifts of the page caused by the steps above. `instant`
  // overrides smooth scrolling set in the styles.
  if (window.scrollY !== view.y) window.scrollTo({ top: view.y, behavior: 'instant' })
}
