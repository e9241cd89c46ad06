import { isBlock, isElement, isTextNode, showsSomething } from './nodes.ts'

const lineHolders = ':is(p,h1,h2,h3)'
const cannotBeInLines = ':is(p,h1,h2,h3,ul,ol,blockquote,pre,table,hr,section)'

const isBreak = (node: Node) => node.nodeName === 'BR'
const hasContent = (element: HTMLElement) => showsSomething(element) || element.querySelector('br') !== null

/** Moves a block out of the paragraph around it, which is split there: HTML allows no such nesting. */
function lift(block: HTMLElement): void {
  const line = block.parentElement
  if (!line) return
  const rest = line.cloneNode(false) as HTMLElement
  while (block.nextSibling) rest.append(block.nextSibling)
  line.after(block)
  if (hasContent(rest)) block.after(rest)
  if (!hasContent(line)) line.remove()
}

/** Repairs list markup left by `execCommand`: lists directly in lists, and items directly in items. */
function mendLists(body: HTMLElement): void {
  for (const list of body.querySelectorAll<HTMLElement>(':is(ul,ol) > :is(ul,ol)')) {
    const item = list.previousElementSibling
    if (item?.tagName === 'LI') item.append(list)
  }
  for (const item of body.querySelectorAll<HTMLElement>('li > li')) {
    const outer = item.parentElement
    while (item.nextSibling) item.append(item.nextSibling)
    outer?.after(item)
  }
}

/** Wraps bare text and inline nodes in paragraphs, one for each line. */
export function wrapLines(holder: ParentNode & Node): void {
  const page = holder.ownerDocument
  let line: HTMLElement | null = null
  for (const node of [...holder.childNodes]) {
    const apart = isBlock(node) || (!line && isElement(node) && node.tagName === 'IMG' && isApart(node))
    if (apart) line = null
    else if (!line && isTextNode(node) && !node.data.trim()) node.remove()
    else if (isBreak(node) && line) {
      node.remove()
      line = null
    } else if (page) {
      if (!line) {
        line = page.createElement('p')
        node.before(line)
      }
      line.append(node)
      if (isBreak(node)) line = null
    }
  }
}

/** A picture directly between blocks counts as a block. */
const isApart = (image: Node) => !image.nextSibling || isBlock(image.nextSibling)

/** Moves a caret that the browser left between two blocks into a line. */
function settleCaret(body: HTMLElement, selection: Selection): void {
  if (selection.anchorNode !== body || !selection.isCollapsed) return
  const next = body.childNodes[selection.anchorOffset]
  if (isElement(next) && !next.matches('hr,img')) {
    selection.collapse(next, 0)
    return
  }
  const line = body.ownerDocument.createElement('p')
  line.append(body.ownerDocument.createElement('br'))
  body.insertBefore(line, next ?? null)
  selection.collapse(line, 0)
}

const lengthOf = (node: Node) => (isTextNode(node) ? node.length : node.childNodes.length)

/** Translates a position in the body, before a bare text, to one in that text, which `wrapLines` is about to wrap. */
function inText(body: HTMLElement, node: Node | null = null, offset = 0): [Node | null, number] {
  const next = node === body ? body.childNodes[offset] : null
  return next && !isBlock(next) && (isTextNode(next) || next.firstChild) ? [next, 0] : [node, offset]
}

/** Runs work that moves nodes, and restores the selection on the same text. */
export function keepingSelection(body: HTMLElement, work: () => void): void {
  const selection = body.ownerDocument.getSelection()
  const [anchorNode, anchorOffset] = inText(body, selection?.anchorNode, selection?.anchorOffset)
  const [focusNode, focusOffset] = inText(body, selection?.focusNode, selection?.focusOffset)
  work()
  if (!anchorNode || !focusNode || anchorNode === body || !body.contains(anchorNode) || !body.contains(focusNode))
    return
  selection?.setBaseAndExtent(
    anchorNode,
    Math.min(anchorOffset, lengthOf(anchorNode)),
    focusNode,
    Math.min(focusOffset, lengthOf(focusNode)),
  )
}

/**
 * Normalises the document after a change by the browser: one block for each top-level node, and text in paragraphs
 * only.
 */
export function tidyBody(body: HTMLElement): void {
  const misnested = [...body.querySelectorAll<HTMLElement>(`${lineHolders} > ${cannotBeInLines}`)]
  const brokenLists = body.querySelector(':is(ul,ol) > :is(ul,ol), li > li') !== null
  const bareText = [...body.childNodes].some(node => !isBlock(node) && node.nodeName !== 'IMG')
  // Only if needed: restoring the selection would reset a "bold" that was switched on for the next letter.
  if (misnested.length > 0 || brokenLists || bareText)
    keepingSelection(body, () => {
      for (const block of misnested) lift(block)
      mendLists(body)
      wrapLines(body)
    })
  const selection = body.ownerDocument.getSelection()
  if (selection) settleCaret(body, selection)
}

/** Gives an empty article one empty paragraph, into which the first text (also of an input method) is typed. */
export function keepOneLine(body: HTMLElement): void {
  if (showsSomething(body) || (body.childNodes.length === 1 && body.firstElementChild?.matches('p,ul,ol,blockquote')))
    return
  const line = body.ownerDocument.createElement('p')
  line.append(body.ownerDocument.createElement('br'))
  const selected = body.contains(body.ownerDocument.getSelection()?.anchorNode ?? null)
  body.replaceChildren(line)
  if (selected) body.ownerDocument.getSelection()?.collapse(line, 0)
}
