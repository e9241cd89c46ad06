import { isElement, rangeIn, showsSomething } from './nodes.ts'

/** Where the selection starts and ends, in characters from the start of the body; 0 and 0 outside it. */
export function selectedText(body: HTMLElement): { start: number; end: number } {
  const range = rangeIn(body)
  const offsetOf = (node: Node, offset: number) => {
    const before = body.ownerDocument.createRange()
    before.setStart(body, 0)
    before.setEnd(node, offset)
    return before.toString().length
  }
  if (!range) return { start: 0, end: 0 }
  const start = offsetOf(range.startContainer, range.startOffset)
  return { start, end: range.collapsed ? start : offsetOf(range.endContainer, range.endOffset) }
}

/** The place behind `offset` characters. Where two texts meet, the start of a selection belongs to the second. */
function placeAt(body: HTMLElement, offset: number, isStart: boolean): [Node, number] {
  const texts = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  let [last, rest] = [null as Node | null, offset]
  while (texts.nextNode()) {
    last = texts.currentNode
    const length = last.textContent?.length ?? 0
    if (rest < length || (rest === length && !isStart)) return [last, rest]
    rest -= length
  }
  if (last) return [last, last.textContent?.length ?? 0]
  return [isElement(body.firstChild) && body.firstChild.tagName === 'P' ? body.firstChild : body, 0]
}

export function selectText(body: HTMLElement, start: number, end: number): void {
  const from = placeAt(body, start, start !== end)
  const to = start === end ? from : placeAt(body, end, false)
  body.ownerDocument.getSelection()?.setBaseAndExtent(...from, ...to)
}

/** The top-level blocks that the range really touches, by their places. */
export function selectedBlockIds(body: HTMLElement, range: Range | null): string[] {
  if (!range || range.collapsed || !body.contains(range.commonAncestorContainer)) return []
  return [...body.childNodes].flatMap((node, index) => {
    if (!range.intersectsNode(node)) return []
    const part = body.ownerDocument.createRange()
    part.selectNodeContents(node)
    // A rule or a picture holds nothing that could be selected in it.
    if (isElement(node) && node.matches('img,hr')) part.selectNode(node)
    if (range.compareBoundaryPoints(Range.START_TO_START, part) > 0)
      part.setStart(range.startContainer, range.startOffset)
    if (range.compareBoundaryPoints(Range.END_TO_END, part) < 0) part.setEnd(range.endContainer, range.endOffset)
    return !part.collapsed && showsSomething(part.cloneContents()) ? [`block-${index}`] : []
  })
}
