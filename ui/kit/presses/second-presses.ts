const controls = [
  'button, a[href], label, summary, select, input',
  '[role="button"], [role="tab"], [role="option"], [role="switch"], [role="checkbox"], [role="radio"], [role^="menuitem"]',
].join()
const written = 'textarea, input:not([type="checkbox"], [type="radio"], [type="file"])'

/** What the press is meant for; a label stands for its field. */
function controlAt(target: Element): Element | null {
  const found = target.closest(controls)
  return (found instanceof HTMLLabelElement && found.control) || found
}

/** What a control offers: its words, and whether it is on or open. */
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
 * Many users press everything twice. The first press may put something else under the pointer: a dialog, the screen below
 * it, the next row, or the same button with another meaning. The second press was meant for none of these, and is dropped.
 * Where words are written it stays: there it chooses a word. Returns how to stop.
 */
export function dropSecondPresses(): () => void {
  const life = new AbortController()
  let first: { target: Element; control: Element | null; offer: string | null } | null = null
  /** Settled as the button goes down: by the time of its click a box is already ticked. */
  let isMeant = true

  function isForFirst(target: Element): boolean {
    if (!first || target.matches(written) || (target instanceof HTMLElement && target.isContentEditable)) return true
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
  return () => life.abort()
}
