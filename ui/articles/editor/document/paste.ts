import { renderBody } from '#common/articles/markup.ts'
import { parseHtml } from '#ui/kit/parse-html.ts'
import { splitMergedCells } from './merged-cells.ts'
import { isBlock, isElement, isTextNode } from './nodes.ts'
import { blocksFromDom } from './reading.ts'
import { wrapLines } from './tidy.ts'

/** Clipboard type that marks a copy from an article, whose formats are kept. */
export const articleType = 'application/x-morvia-article'

/** Elements that hold items, rows or cells, and no text of their own. */
export const rows = 'ul,ol,table,thead,tbody,tfoot,tr'
const holders = `${rows},li,td,th,blockquote`
const lines = 'p,h1,h2,h3,pre,hr'
const inline = 'a,strong,b,em,i,u,s,strike,del,code,img,br,font'

/** Styles of the source page that are dropped: colours and sizes would clash with the theme; emphasis is kept. */
const foreign = ['color', 'background', 'background-color', 'font-size', 'padding-left']
/** Formats of letters, which a block doesn't bring along. */
const emphasis = ['font-weight', 'font-style', 'text-decoration']

/** Whether the source page showed the line breaks of this element's text. */
const showsBreaks = (element: Element) =>
  /^(?:preserve|break)/.test(element.closest<HTMLElement>('[style*="white-space"]')?.style.whiteSpaceCollapse ?? '')

/** Removes comments and the white space that only formatted the HTML source. */
function tidySpaces(root: HTMLElement): void {
  const page = root.ownerDocument
  const texts = page.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_COMMENT)
  const nodes: Node[] = []
  while (texts.nextNode()) nodes.push(texts.currentNode)
  for (const node of nodes) if (!isTextNode(node)) node.parentNode?.removeChild(node)
  for (const text of nodes.filter(isTextNode)) {
    const parent = text.parentElement
    if (!parent || parent.closest('pre')) continue
    const atEnd = parent === root && (!text.previousSibling || !text.nextSibling)
    const besideBlock = isBlock(text.previousSibling) || isBlock(text.nextSibling)
    const isBlank = /^[ \t\r\n]*$/.test(text.data)
    if (isBlank && (atEnd || besideBlock || parent.matches(rows))) text.remove()
    else {
      const lines = showsBreaks(parent) ? text.data.split(/\r?\n/) : [text.data]
      const shown = lines.map(line => line.replace(/[ \t\r\n]+/g, ' '))
      text.replaceWith(...shown.flatMap((line, at) => (at === 0 ? line : [page.createElement('br'), line])))
    }
  }
  root.normalize()
  let end: Node = root
  while (end.lastChild) end = end.lastChild
  // A line that is copied whole brings its break along, behind which nothing is shown.
  if (end.nodeName === 'BR' && isTextNode(end.previousSibling)) end.parentNode?.removeChild(end)
}

function dropLook(element: HTMLElement): void {
  const { style } = element
  for (const name of isBlock(element) ? [...foreign, ...emphasis] : foreign) style?.removeProperty(name)
  // `normal` only has a meaning inside bold or italic text.
  if (/^(?:normal|400)$/.test(style?.fontWeight) && !element.parentElement?.closest('b,strong'))
    style.removeProperty('font-weight')
  if (style?.fontStyle === 'normal' && !element.parentElement?.closest('i,em')) style.removeProperty('font-style')
  for (const name of ['color', 'size', 'data-wg-variant']) element.removeAttribute(name)
}

function rename(element: HTMLElement, tag: string): void {
  const other = element.ownerDocument.createElement(tag)
  const align = element.style?.textAlign
  if (align) other.style.textAlign = align
  other.append(...element.childNodes)
  element.replaceWith(other)
}

const unwrap = (element: HTMLElement) => element.replaceWith(...element.childNodes)

/** Flattens nested wrappers into paragraphs, headings, lists and tables. */
function flatten(element: HTMLElement): void {
  for (const child of [...element.children]) if (isElement(child)) flatten(child)
  const blocks = [...element.childNodes].filter(isBlock)
  const holdsBlocks = blocks.length > 0
  if (element.matches(holders)) {
    // The text of a list item stays directly before its nested list.
    const onlyLists = blocks.every(block => isElement(block) && block.matches('ul,ol'))
    if (!onlyLists && !element.matches(rows)) wrapLines(element)
    const only = element.firstElementChild
    if (element.childNodes.length === 1 && only?.matches('p') && isElement(only)) unwrap(only)
  } else if (holdsBlocks) {
    wrapLines(element)
    unwrap(element)
  } else if (/^H[4-6]$/.test(element.tagName)) rename(element, 'h3')
  else if (isBlock(element)) {
    // Takes no room on its page. The browser copies such a shell of the block in which a selection ends.
    if (!element.hasChildNodes() && element.tagName !== 'HR') element.remove()
    else if (!element.matches(lines)) rename(element, 'p')
  } else if (!element.matches(inline) && !emphasis.some(name => element.style?.getPropertyValue(name))) unwrap(element)
}

/** The marked `br` only says that a selection ended at the start of the next line, as after a triple click. */
const useless =
  'script,style,iframe,object,embed,video,audio,template,noscript,title,meta,link,colgroup,br.Apple-interchange-newline'

/** Converts HTML from the clipboard to article markup. */
export function pastedMarkup(html: string, fromArticle: boolean): string {
  const body = parseHtml(html)
  for (const element of body.querySelectorAll(useless)) element.remove()
  body.normalize()
  splitMergedCells(body)
  tidySpaces(body)
  if (!fromArticle) {
    for (const element of body.querySelectorAll<HTMLElement>('*')) dropLook(element)
    for (const child of [...body.children]) if (isElement(child)) flatten(child)
    if ([...body.childNodes].some(isBlock)) wrapLines(body)
  }
  return renderBody(blocksFromDom(body))
}
