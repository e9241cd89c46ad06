import { holdsOnlyPicture } from '#ui/kit/selected-picture.ts'
import { isBlock, isElement, isTextNode, rangeIn, showsSomething } from './nodes.ts'

/**
 * Positions in the body are counted in steps, independent of the nodes: one for each character, line break, picture and
 * start of a block. So the end of a line differs from the start of the next, and an empty line has its own position.
 */
const stepsOf = (node: Node) => {
  if (isTextNode(node)) return node.length
  return isBlock(node) || node.nodeName === 'BR' || node.nodeName === 'IMG' ? 1 : 0
}

const nodesOf = (body: HTMLElement) =>
  body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)

/** The first node that starts after this position; null at the end of the body. */
function behind(body: HTMLElement, node: Node, offset: number): Node | null {
  const next = node.childNodes[offset]
  if (next) return next
  for (let at: Node | null = node; at && at !== body; at = at.parentNode) if (at.nextSibling) return at.nextSibling
  return null
}

function stepsTo(body: HTMLElement, node: Node, offset: number): number {
  const stop = isTextNode(node) ? node : behind(body, node, offset)
  const nodes = nodesOf(body)
  let steps = 0
  while (nodes.nextNode() && nodes.currentNode !== stop) steps += stepsOf(nodes.currentNode)
  return isTextNode(node) ? steps + offset : steps
}

/** The selection in steps; 0 and 0 if it is outside the body. */
export function selectedSteps(body: HTMLElement): { start: number; end: number } {
  const range = rangeIn(body)
  if (!range) return { start: 0, end: 0 }
  const start = stepsTo(body, range.startContainer, range.startOffset)
  return { start, end: range.collapsed ? start : stepsTo(body, range.endContainer, range.endOffset) }
}

/** Converts steps to a node and offset. Between two text nodes, a selection's start belongs to the second. */
function placeAt(body: HTMLElement, steps: number, isStart: boolean): [Node, number] {
  const nodes = nodesOf(body)
  let found: [Node, number] = [body, 0]
  let passed = 0
  while (passed <= steps && nodes.nextNode()) {
    const node = nodes.currentNode
    const rest = steps - passed
    if (isTextNode(node) && (rest < node.length || (rest === node.length && !isStart))) return [node, rest]
    passed += stepsOf(node)
    if (passed !== steps) continue
    if (isTextNode(node)) found = [node, node.length]
    else if (isBlock(node)) found = [node, 0]
    else if (stepsOf(node) && node.parentNode)
      found = [node.parentNode, [...node.parentNode.childNodes].indexOf(node as ChildNode) + 1]
  }
  return found
}

export function selectSteps(body: HTMLElement, start: number, end: number): void {
  const from = placeAt(body, start, start !== end)
  const to = start === end ? from : placeAt(body, end, false)
  body.ownerDocument.getSelection()?.setBaseAndExtent(...from, ...to)
}

/**
 * The ids (`block-<index>`) of the top-level blocks of which something visible is selected. None for a picture alone:
 * every click on one selects it, and "这段" then means the text.
 */
export function selectedBlockIds(body: HTMLElement, range: Range | null): string[] {
  if (!range || range.collapsed || !body.contains(range.commonAncestorContainer) || holdsOnlyPicture(range)) return []
  return [...body.childNodes].flatMap((node, index) => {
    if (!range.intersectsNode(node)) return []
    const part = body.ownerDocument.createRange()
    part.selectNodeContents(node)
    // Rules and pictures have no content, so the element itself counts as selected.
    if (isElement(node) && node.matches('img,hr')) part.selectNode(node)
    if (range.compareBoundaryPoints(Range.START_TO_START, part) > 0)
      part.setStart(range.startContainer, range.startOffset)
    if (range.compareBoundaryPoints(Range.END_TO_END, part) < 0) part.setEnd(range.endContainer, range.endOffset)
    return !part.collapsed && showsSomething(part.cloneContents()) ? [`block-${index}`] : []
  })
}
