import { around, isElement, rangeIn, showsSomething } from './nodes.ts'
import { keepingSelection, wrapLines } from './tidy.ts'

/** Containers of text: quotes and the styled boxes of a theme. A single paragraph can be a box, too. */
const boxes = 'blockquote,:is(section,p,h1,h2,h3)[data-wg-variant]'
const holdsLines = (box: HTMLElement) => box.matches('blockquote,section')

const emptyLine = (page: Document) => {
  const line = page.createElement('p')
  line.append(page.createElement('br'))
  return line
}

/** Whether this range contains visible text, a picture or a rule. */
const shows = (body: HTMLElement, part: Range) =>
  part.toString().trim() !== '' || [...body.querySelectorAll('img,hr')].some(node => part.intersectsNode(node))

/** The ranges from the block's start to the caret, and from the caret to its end. */
function partsAround(block: HTMLElement, caret: Range): [before: Range, behind: Range] {
  const [before, behind] = [caret.cloneRange(), caret.cloneRange()]
  before.setStart(block, 0)
  behind.setEnd(block, block.childNodes.length)
  return [before, behind]
}

/** Cards nested in a box are unwrapped, too: they are only styled inside it. */
function releaseCards(nodes: readonly Node[]): Node[] {
  return nodes.flatMap(node => {
    if (!isElement(node) || !node.matches('section:not([data-wg-variant])')) return node
    wrapLines(node)
    return releaseCards([...node.childNodes])
  })
}

/** Replaces a box by the paragraphs in it. */
export function unbox(body: HTMLElement, box: HTMLElement): void {
  keepingSelection(body, () => {
    if (!holdsLines(box)) return box.removeAttribute('data-wg-variant')
    wrapLines(box)
    box.replaceWith(...releaseCards([...box.childNodes]))
  })
}

export const quoteAround = (body: HTMLElement) => around(body, rangeIn(body)?.startContainer ?? null, 'blockquote')

/** The innermost boxes that the selection intersects. */
export function touchedBoxes(body: HTMLElement): HTMLElement[] {
  const range = rangeIn(body)
  const touched = [...body.querySelectorAll<HTMLElement>(boxes)].filter(box => range?.intersectsNode(box))
  return touched.filter(box => !touched.some(other => other !== box && box.contains(other)))
}

/** Moves the selected lines out of their box; the lines after them go into a second box of the same kind. */
export function leaveBox(body: HTMLElement): boolean {
  const range = rangeIn(body)
  const box = around(body, range?.commonAncestorContainer ?? null, boxes)
  if (!range || !box) return false
  if (!holdsLines(box)) {
    unbox(body, box)
    return true
  }
  const { startContainer, startOffset, endContainer, endOffset } = range
  const start = startContainer === box ? box.childNodes[startOffset] : startContainer
  const end = endContainer === box ? box.childNodes[Math.max(0, endOffset - 1)] : endContainer
  keepingSelection(body, () => {
    wrapLines(box)
    const lines = [...box.childNodes]
    const placeOf = (node: Node | undefined) => lines.findIndex(line => line.contains(node ?? null))
    const first = Math.max(0, placeOf(start))
    const last = Math.max(first, placeOf(end))
    const rest = box.cloneNode(false) as HTMLElement
    rest.append(...lines.slice(last + 1))
    box.after(...releaseCards(lines.slice(first, last + 1)), rest)
    for (const part of [box, rest]) if (part.childNodes.length === 0) part.remove()
  })
  return true
}

/**
 * Handles Enter in a box, where the browser would split the box if its text has no paragraphs. Enter in an empty last
 * line leaves the box below, in an empty first line above. False where the browser's default is right.
 */
export function breakInBox(body: HTMLElement): boolean {
  const range = rangeIn(body)
  const box = around(body, range?.startContainer ?? null, boxes)
  if (!range || !box) return false
  const { startContainer, startOffset } = range
  // The browser handles Enter in lists, tables and code, and stays in the box.
  const within = around(body, startContainer, 'li,td,th,pre')
  if (within && box.contains(within)) return false

  const page = body.ownerDocument
  const nearest = around(body, startContainer, 'p,h1,h2,h3')
  const line = nearest && box.contains(nearest) ? nearest : null
  const breakLine = () => line === null && page.execCommand('insertLineBreak')
  if (!range.collapsed) return breakLine()
  const [before, behind] = partsAround(box, range)
  const [atStart, atEnd] = [!shows(box, before), !shows(box, behind)]
  const isBreak = (at: number) => startContainer === box && box.childNodes[at]?.nodeName === 'BR'
  const isEmpty = line ? !showsSomething(line) : isBreak(startOffset - 1) || (atStart && isBreak(startOffset))
  // A box that is a single paragraph is left at its end.
  const ends = line === box && atEnd
  if (!ends && !(isEmpty && (atStart || atEnd))) return breakLine()

  const next = emptyLine(page)
  box[atEnd ? 'after' : 'before'](next)
  if (line && line !== box) {
    const card = line.parentElement
    line.remove()
    if (card && card !== box && !showsSomething(card)) card.remove()
  } else if (!line)
    while (box[atEnd ? 'lastChild' : 'firstChild']?.nodeName === 'BR') box[atEnd ? 'lastChild' : 'firstChild']?.remove()
  if (!showsSomething(box)) box.remove()
  page.getSelection()?.collapse(next, 0)
  return true
}

/** Plain lines and lists, next to which the caret can be placed without an extra empty line. */
const isLine = (block: Element) => block.matches(':is(p,h1,h2,h3,ul,ol):not([data-wg-variant])')

/** Inserts an empty line with the caret between two blocks, unless one of them is a plain line itself. */
export function lineBetween(body: HTMLElement, above: Element | null, below: Element | null): HTMLElement | null {
  if ((above && isLine(above)) || (below && isLine(below)) || !(above || below)) return null
  const line = emptyLine(body.ownerDocument)
  body.insertBefore(line, below)
  body.ownerDocument.getSelection()?.collapse(line, 0)
  return line
}

/** The article's first or last block, if this arrow key can't move the caret any further inside it. */
export function edgeAtCaret(body: HTMLElement, key: string): Element | null {
  const range = rangeIn(body)
  const down = key === 'ArrowDown' || key === 'ArrowRight'
  const block = down ? body.lastElementChild : body.firstElementChild
  if (!range?.collapsed || !isElement(block) || !block.contains(range.startContainer)) return null
  const part = partsAround(block, range)[down ? 1 : 0]
  if ((key === 'ArrowLeft' || key === 'ArrowRight') && shows(block, part)) return null
  const { startContainer, startOffset } = range
  const holder = isElement(startContainer) ? (startContainer.childNodes[startOffset] ?? startContainer) : null
  const caret = range.getClientRects()[0] ?? (isElement(holder) ? holder.getBoundingClientRect() : null)
  const isFurther = ({ top, bottom }: DOMRect) => caret && (down ? top > caret.bottom - 2 : bottom < caret.top + 2)
  return [...part.getClientRects()].some(isFurther) ? null : block
}
