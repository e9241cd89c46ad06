import type { Markup } from './html.ts'

/**
 * The attributes that identify an element when comparing old and new markup. A button is never reused for another one,
 * as the user may be clicking it.
 */
const marks = ['id', 'class', 'type', 'data-action', 'data-input', 'data-name'] as const

function isSame(old: Node, next: Node): boolean {
  if (old.nodeName !== next.nodeName) return false
  if (!(old instanceof Element && next instanceof Element)) return true
  const [key, nextKey] = [old.getAttribute('data-key'), next.getAttribute('data-key')]
  if (key !== null || nextKey !== null) return key === nextKey
  return marks.every(mark => old.getAttribute(mark) === next.getAttribute(mark))
}

function later(old: Node | null, next: Node): Node | null {
  let node = old
  while (node && !isSame(node, next)) node = node.nextSibling
  return node
}

/** Attributes that are controlled by the user and not overwritten. */
const ownAttributes: Readonly<Record<string, string>> = { DETAILS: 'open' }

function takeAttributes(old: Element, next: Element): void {
  const own = ownAttributes[old.nodeName]
  for (const { name } of [...old.attributes]) if (name !== own && !next.hasAttribute(name)) old.removeAttribute(name)
  for (const { name, value } of next.attributes)
    if (name !== own && old.getAttribute(name) !== value) old.setAttribute(name, value)
}

export type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
export const isControl = (target: unknown): target is Control =>
  target instanceof HTMLInputElement || target instanceof HTMLSelectElement || target instanceof HTMLTextAreaElement

/** Sets the control's value as a property, since the attribute has no effect after user input. */
function hold(control: Control, value: string, checked: boolean): void {
  if (control instanceof HTMLInputElement && ['checkbox', 'radio'].includes(control.type)) control.checked = checked
  else if (control.type !== 'file' && control.value !== value) control.value = value
}

function take(old: Node, next: Node): void {
  if (!(old instanceof Element && next instanceof Element)) {
    if (old.nodeValue !== next.nodeValue) old.nodeValue = next.nodeValue
    return
  }
  takeAttributes(old, next)
  const held = isControl(next) ? { value: next.value, checked: 'checked' in next && next.checked } : null
  takeChildren(old, next)
  if (held && isControl(old)) hold(old, held.value, held.checked)
}

function takeChildren(place: Node, next: Node): void {
  let old = place.firstChild
  for (const node of [...next.childNodes]) {
    const match = later(old, node)
    if (!match) {
      place.insertBefore(node, old)
      continue
    }
    while (old && old !== match) {
      const gone = old
      old = old.nextSibling
      gone.remove()
    }
    old = match.nextSibling
    take(match, node)
  }
  while (old) {
    const gone = old
    old = old.nextSibling
    gone.remove()
  }
}

/**
 * Updates the element's content to the markup by DOM diffing. Existing elements are reused, so pictures aren't reloaded
 * and fields keep the caret.
 */
export function draw(place: Element, markup: Markup): void {
  const template = document.createElement('template')
  template.innerHTML = String(markup)
  // Otherwise the browser writes what is typed into its session files.
  for (const field of template.content.querySelectorAll('input, textarea')) field.setAttribute('autocomplete', 'off')
  takeChildren(place, template.content)
}
