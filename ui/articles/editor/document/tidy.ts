import { isBlock, isElement, isTextNode, showsSomething } from './nodes.ts'

const lineHolders = ':is(p,h1,h2,h3)'
const cannotBeInLines = ':is(p,h1,h2,h3,ul,ol,blockquote,pre,table,hr,section)'

const isBreak = (node: Node) => node.nodeName === 'BR'
const hasContent = (element: HTMLElement) => showsSomething(element) || element.querySelector('br') !== null

/** A block inside a line ends it: the page would read it back as three blocks, two of them empty. */
function lift(block: HTMLElement): void {
  const line = block.parentElement
  if (!line) return
  const rest = line.cloneNode(false) as HTMLElement
  while (block.nextSibling) rest.append(block.nextSibling)
  line.after(block)
  if (hasContent(rest)) block.after(rest)
  if (!hasContent(line)) line.remove()
}

/** The browser leaves a nested list beside its item, and an item that moves outwards inside its old one. */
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

/** Text that stands in the body itself becomes paragraphs; a line end in it ends one. */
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

/** A picture between blocks is a block of its own. */
const isApart = (image: Node) => !image.nextSibling || isBlock(image.nextSibling)

/** Puts the caret where a letter can be typed, if the browser left it between the blocks. */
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

/** A place before text that stands in the body itself, as a place in that text: it will get a paragraph. */
function inText(body: HTMLElement, node: Node | null = null, offset = 0): [Node | null, number] {
  const next = node === body ? body.childNodes[offset] : null
  return next && !isBlock(next) && (isTextNode(next) || next.firstChild) ? [next, 0] : [node, offset]
}

/** Moves nodes about; the selection stays on its letters. */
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
 * Brings the document back into the form that it is read in, after the browser has changed it: one block a top-level
 * node, text in paragraphs only.
 */
export function tidyBody(body: HTMLElement): void {
  const astray = [...body.querySelectorAll<HTMLElement>(`${lineHolders} > ${cannotBeInLines}`)]
  const brokenLists = body.querySelector(':is(ul,ol) > :is(ul,ol), li > li') !== null
  const bareText = [...body.childNodes].some(node => !isBlock(node) && node.nodeName !== 'IMG')
  // Setting the selection anew would end a bold that was switched on for the next letter.
  if (astray.length > 0 || brokenLists || bareText)
    keepingSelection(body, () => {
      for (const block of astray) lift(block)
      mendLists(body)
      wrapLines(body)
    })
  const selection = body.ownerDocument.getSelection()
  if (selection) settleCaret(body, selection)
}

/** An article without a word has one empty line: the first letter, an input method's too, finds its paragraph there. */
export function keepOneLine(body: HTMLElement): void {
  if (showsSomething(body) || (body.childNodes.length === 1 && body.firstElementChild?.matches('p,ul,ol,blockquote')))
    return
  const line = body.ownerDocument.createElement('p')
  line.append(body.ownerDocument.createElement('br'))
  const selected = body.contains(body.ownerDocument.getSelection()?.anchorNode ?? null)
  body.replaceChildren(line)
  if (selected) body.ownerDocument.getSelection()?.collapse(line, 0)
}
