const controlsOf = (entry: Element) =>
  [entry, ...entry.querySelectorAll('button')].filter(
    (control): control is HTMLButtonElement => control instanceof HTMLButtonElement && !control.disabled,
  )

/** The entry in the line above or below that is nearest to this one. */
function inNextLine(entries: Element[], at: number, way: 1 | -1): Element | undefined {
  const from = entries[at]?.getBoundingClientRect()
  if (!from) return undefined
  const others = (way > 0 ? entries.slice(at + 1) : entries.slice(0, at).reverse())
    .map(entry => ({ entry, place: entry.getBoundingClientRect() }))
    .filter(({ place }) => Math.abs(place.top - from.top) > from.height / 2)
  const line = others.filter(({ place }) => place.top === others[0]?.place.top)
  const distance = ({ place }: { place: DOMRect }) => Math.abs(place.left - from.left)
  return line.sort((one, other) => distance(one) - distance(other))[0]?.entry
}

const ways: Record<string, (entries: Element[], at: number) => Element | undefined> = {
  ArrowRight: (entries, at) => entries[(at + 1) % entries.length],
  ArrowLeft: (entries, at) => entries.at(at - 1),
  ArrowDown: (entries, at) => inNextLine(entries, at, 1) ?? entries[at + 1],
  ArrowUp: (entries, at) => inNextLine(entries, at, -1) ?? entries[at - 1],
  Home: entries => entries[0],
  End: entries => entries.at(-1),
}

/**
 * Roving tab index, as the `ref` of a group whose children are buttons or contain some: Tab stops only at the chosen
 * child, and the arrow keys move the focus to the others. They choose nothing, since a choice may throw results away.
 */
export function oneStop(group: HTMLElement | null): (() => void) | undefined {
  if (!group) return undefined
  const usable = () => [...group.children].filter(entry => controlsOf(entry).length > 0)
  const isChosen = (entry: Element) =>
    controlsOf(entry).some(({ ariaPressed, ariaChecked, ariaSelected }) =>
      [ariaPressed, ariaChecked, ariaSelected].includes('true'),
    )

  function settle(focused: EventTarget | null) {
    const entries = usable()
    const stop =
      entries.find(entry => focused instanceof Node && entry.contains(focused)) ?? entries.find(isChosen) ?? entries[0]
    for (const entry of entries) for (const control of controlsOf(entry)) control.tabIndex = entry === stop ? 0 : -1
  }
  function move(event: KeyboardEvent) {
    const { key, target, altKey, ctrlKey, metaKey } = event
    if (!(target instanceof HTMLButtonElement) || altKey || ctrlKey || metaKey || !ways[key]) return
    // In a button with a menu this key opens it.
    if (target.ariaHasPopup && key === 'ArrowDown') return
    event.preventDefault()
    const entries = usable()
    const from = entries.find(entry => entry.contains(target))
    const to = from && ways[key](entries, entries.indexOf(from))
    if (!to) return
    const controls = controlsOf(to)
    const same = controls[controlsOf(from).indexOf(target)] ?? controls[0]
    same?.focus()
  }

  const life = new AbortController()
  const { signal } = life
  group.addEventListener('keydown', move, { signal })
  group.addEventListener('focusin', ({ target }) => settle(target), { signal })
  group.addEventListener('focusout', ({ relatedTarget }) => settle(relatedTarget), { signal })
  const changes = new MutationObserver(() => settle(document.activeElement))
  changes.observe(group, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-pressed', 'aria-checked', 'aria-selected', 'disabled'],
  })
  settle(document.activeElement)
  return () => {
    life.abort()
    changes.disconnect()
  }
}
