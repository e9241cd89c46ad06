import { codePoints, snapToGraphemes } from '#ui/creation/model/voice/text-offsets.ts'
import type { Caret } from '../model/editor.ts'
import type { Shown } from '../model/script.ts'

const blocks = new Set(['DIV', 'P', 'LI'])
const isBlock = (node: Node | null | undefined) => blocks.has(node?.nodeName ?? '')

/**
 * The copy that an element, or a part of it, shows, and where the buttons of marks stand in it. The field itself holds
 * line feeds, but dictation and the like write lines as blocks.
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
    else if (node instanceof HTMLButtonElement) shown.points.set(node.dataset.mark ?? '', shown.length)
    else if (node.nodeName !== 'BR') readShown(node, shown)
    // The last one in a line only holds the line open.
    else if (node.nextSibling && !isBlock(node.nextSibling)) add('\n')
    before = node
  }
  return shown satisfies Shown
}

/** The selection, if it lies in the field, which shows `text`. */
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
