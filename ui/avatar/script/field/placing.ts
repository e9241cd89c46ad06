import { codeUnitOffset } from '#ui/creation/model/voice/text-offsets.ts'
import type { Caret } from '../model/editor.ts'

type Place = [node: Node, offset: number]

/** Where the caret goes that has so much text and at least so many buttons before it. */
function placeOf(field: HTMLElement, units: number, past: number): Place {
  let left = units
  let passed = 0
  for (const [index, node] of [...field.childNodes].entries()) {
    if (node instanceof HTMLButtonElement) {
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

/** Selects a part of the copy in the field, which shows `text`. */
export function placeCaret(field: HTMLElement, text: string, { start, end, past }: Caret): void {
  const isCaret = start === end
  // Buttons at either end of selected words aren't meant.
  const from = placeOf(field, codeUnitOffset(text, start), isCaret ? past : Number.POSITIVE_INFINITY)
  const to = isCaret ? from : placeOf(field, codeUnitOffset(text, end), 0)
  getSelection()?.setBaseAndExtent(...from, ...to)
}

/** Scrolls as the browser does it for what is typed, which it doesn't for a selection that a program makes. */
export function revealCaret(field: HTMLElement): void {
  const selected = getSelection()?.getRangeAt(0)
  if (!selected) return
  // A caret in an empty line or beside a button has no place of its own on the screen, only its neighbours have.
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
