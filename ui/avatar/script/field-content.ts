import { annotationLabel } from '#ui/creation/model/voice/annotations.ts'
import { codePoints, codeUnitOffset, snapToGraphemes } from '#ui/creation/model/voice/text-offsets.ts'
import type { Caret } from './model/editor.ts'
import { type Piece, piecesOf, type Script, type Shown } from './model/script.ts'

/** A DOM node that the field should have; `look` identifies everything about it but its text. */
type Wanted = { look: string; text: string; make(): Node }

/**
 * The look with which each element was created. Elements that the browser has added or split have none, and are
 * replaced.
 */
const looks = new WeakMap<Node, string>()

function element(name: string, text: string, attributes: Record<string, string>): Wanted {
  const look = JSON.stringify([name, attributes])
  return {
    look,
    text,
    make() {
      const node = document.createElement(name)
      for (const [key, value] of Object.entries(attributes)) node.setAttribute(key, value)
      if (text) node.append(text)
      looks.set(node, look)
      return node
    },
  }
}

function wantedOf(piece: Piece): Wanted {
  if (piece.kind === 'point') {
    const label = annotationLabel(piece.mark)
    // Neither a `<button>`, behind whose text the browser loses an input method's caret, nor an `<input>` of the type
    // `button`, which Ctrl+→ and Ctrl+← never pass.
    return element('input', '', {
      type: 'checkbox',
      role: 'button',
      tabindex: '-1',
      'data-label': label,
      'data-mark': piece.mark.id,
      'aria-label': `修改${label}`,
    })
  }
  const { text, marks, owner, reading } = piece
  if (!owner) return { look: '', text, make: () => document.createTextNode(text) }
  const label = annotationLabel(owner)
  return element('mark', text, {
    class: marks.map(({ type }) => type).join(' '),
    title: label,
    'data-mark': owner.id,
    ...(reading !== undefined && { 'data-reading': reading }),
  })
}

function fits(node: Node | undefined, { look, text }: Wanted) {
  if (node instanceof Text) return look === '' && node.data === text
  return node !== undefined && looks.get(node) === look && node.textContent === text && node.childNodes.length < 2
}

/**
 * Updates the field's DOM to the script. Only nodes that differ are replaced, which mostly spares the caret. Returns
 * whether any were.
 */
export function drawScript(field: HTMLElement, script: Script): boolean {
  const pieces = piecesOf(script)
  const wanted = pieces.map(wantedOf)
  // An empty last line is only visible with a `<br>` in it.
  if (pieces.at(-1)?.kind === 'text' && script.text.endsWith('\n')) wanted.push(element('br', '', {}))
  const nodes = [...field.childNodes]
  const fewer = Math.min(nodes.length, wanted.length)
  const fitsAt = (place: number) => {
    const want = wanted.at(place)
    return want !== undefined && fits(nodes.at(place), want)
  }
  let start = 0
  while (start < fewer && fitsAt(start)) start++
  let same = 0
  while (same < fewer - start && fitsAt(-1 - same)) same++
  const old = nodes.slice(start, nodes.length - same)
  const fresh = wanted.slice(start, wanted.length - same)
  for (const node of old) node.remove()
  const next = field.childNodes[start] ?? null
  for (const { make } of fresh) field.insertBefore(make(), next)
  return old.length + fresh.length > 0
}

const blocks = new Set(['DIV', 'P', 'LI'])
const isBlock = (node: Node | null | undefined) => blocks.has(node?.nodeName ?? '')

/**
 * Reads the text that an element shows, and where the buttons of marks stand in it. The field itself uses line feeds,
 * but dictation and similar tools insert block elements.
 */
export function readShown(parent: Node, shown = { text: '', length: 0, points: new Map<string, number>() }) {
  const add = (text: string) => {
    shown.text += text
    shown.length += codePoints(text).length
  }
  let before: Node | undefined
  for (const node of parent.childNodes) {
    if (node instanceof Text && !node.data) continue
    if (before && (isBlock(before) || isBlock(node))) add('\n')
    if (node instanceof Text) add(node.data)
    else if (node instanceof HTMLInputElement) shown.points.set(node.dataset.mark ?? '', shown.length)
    else if (node.nodeName !== 'BR') readShown(node, shown)
    // A `<br>` at the end of a line only keeps the line open.
    else if (node.nextSibling && !isBlock(node.nextSibling)) add('\n')
    before = node
  }
  return shown satisfies Shown
}

/** The selection in the field, undefined when it lies elsewhere. `text` is what the field shows. */
export function readCaret(field: HTMLElement, text: string): Caret | undefined {
  const selection = getSelection()
  if (!selection?.rangeCount) return undefined
  const selected = selection.getRangeAt(0)
  if (!field.contains(selected.startContainer) || !field.contains(selected.endContainer)) return undefined
  const before = new Range()
  before.setStart(field, 0)
  before.setEnd(selected.startContainer, selected.startOffset)
  const { length: start, points } = readShown(before.cloneContents())
  const end = selected.collapsed ? start : start + readShown(selected.cloneContents()).length
  return { ...snapToGraphemes(text, start, end), past: points.size }
}

type Place = [node: Node, offset: number]

/** The DOM position behind `units` of text and at least `past` buttons of marks. */
function placeOf(field: HTMLElement, units: number, past: number): Place {
  let left = units
  let passed = 0
  for (const [index, node] of [...field.childNodes].entries()) {
    if (node instanceof HTMLInputElement) {
      if (left === 0 && passed >= past) return [field, index]
      passed++
      continue
    }
    const text = node instanceof Text ? node : node.firstChild
    if (!(text instanceof Text)) continue
    if (left < text.length || (left === text.length && passed >= past)) return [text, left]
    left -= text.length
  }
  return [field, field.childNodes.length]
}

/** Sets the selection in the field. `text` is what the field shows. */
export function placeCaret(field: HTMLElement, text: string, { start, end, past }: Caret): void {
  const isCaret = start === end
  // A selection of words excludes the buttons at its ends.
  const from = placeOf(field, codeUnitOffset(text, start), isCaret ? past : Number.POSITIVE_INFINITY)
  const to = isCaret ? from : placeOf(field, codeUnitOffset(text, end), 0)
  getSelection()?.setBaseAndExtent(...from, ...to)
}

/** Scrolls the caret into view. Browsers do so for typed text, but not for a selection that a script sets. */
export function revealCaret(field: HTMLElement): void {
  const selected = getSelection()?.getRangeAt(0)
  if (!selected) return
  // A collapsed range in an empty line or beside a button has no rectangle: its neighbours' serve.
  const behind = selected.cloneRange()
  behind.setEnd(field, field.childNodes.length)
  const before = selected.cloneRange()
  before.setStart(field, 0)
  const line = behind.getClientRects()[0] ?? [...before.getClientRects()].at(-1)
  if (!line) return
  const { top, bottom } = field.getBoundingClientRect()
  const room = Number.parseFloat(getComputedStyle(field).scrollPaddingTop) || 0
  const above = line.top - top - room
  const below = line.bottom - bottom + room
  field.scrollTop += above < 0 ? above : Math.max(0, below)
}
