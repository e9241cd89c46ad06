import { renderBody } from '#common/articles/markup.ts'
import { parseHtml } from '#ui/kit/parse-html.ts'
import { isBlock, isElement, isTextNode } from './nodes.ts'
import { blocksFromDom } from './reading.ts'
import { wrapLines } from './tidy.ts'

/** Marks a copy out of an article: its looks are the user's own. */
export const articleType = 'application/x-morvia-article'

const rows = 'ul,ol,table,thead,tbody,tfoot,tr'
const holders = `${rows},li,td,th,blockquote`
const lines = 'p,h1,h2,h3,pre,hr'
const inline = 'a,strong,b,em,i,u,s,strike,del,code,img,br,font'

/** The look of the page that the text comes from. What it stresses stays; its colours and sizes don't fit the article. */
const foreign = ['color', 'background', 'background-color', 'font-size', 'padding-left']
const foreignInBlocks = ['font-weight', 'font-style', 'text-decoration']

/** White space that only laid out the source of the page. */
function tidySpaces(root: HTMLElement): void {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_COMMENT)
  const nodes: Node[] = []
  while (texts.nextNode()) nodes.push(texts.currentNode)
  for (const node of nodes) if (!isTextNode(node)) node.parentNode?.removeChild(node)
  for (const text of nodes.filter(isTextNode)) {
    const parent = text.parentElement
    if (!parent || parent.closest('pre')) continue
    text.data = text.data.replace(/[ \t\r\n]+/g, ' ')
    const atEnd = parent === root && (!text.previousSibling || !text.nextSibling)
    const besideBlock = isBlock(text.previousSibling) || isBlock(text.nextSibling)
    if (text.data === ' ' && (atEnd || besideBlock || parent.matches(rows))) text.remove()
  }
}

function dropLook(element: HTMLElement): void {
  const { style } = element
  for (const name of isBlock(element) ? [...foreign, ...foreignInBlocks] : foreign) style?.removeProperty(name)
  // Pages say that plain text is plain; only inside a bold one does that mean anything.
  if (/^(?:normal|400)$/.test(style?.fontWeight) && !element.parentElement?.closest('b,strong'))
    style.removeProperty('font-weight')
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

/** Frames within frames become what they hold: paragraphs, headings, lists and tables. */
function flatten(element: HTMLElement): void {
  for (const child of [...element.children]) if (isElement(child)) flatten(child)
  const blocks = [...element.childNodes].filter(isBlock)
  const holdsBlocks = blocks.length > 0
  if (element.matches(holders)) {
    // An item's words stand right before the list in it.
    const onlyLists = blocks.every(block => isElement(block) && block.matches('ul,ol'))
    if (!onlyLists && !element.matches(rows)) wrapLines(element)
    const only = element.firstElementChild
    if (element.childNodes.length === 1 && only?.matches('p') && isElement(only)) unwrap(only)
  } else if (holdsBlocks) {
    wrapLines(element)
    unwrap(element)
  } else if (/^H[4-6]$/.test(element.tagName)) rename(element, 'h3')
  else if (isBlock(element)) {
    if (!element.matches(lines)) rename(element, 'p')
  } else if (!element.matches(inline) && !element.style?.cssText) unwrap(element)
}

const useless = 'script,style,iframe,object,embed,video,audio,template,noscript,title,meta,link,colgroup'

/** Markup of the clipboard as the body of an article takes it. */
export function pastedMarkup(html: string, fromArticle: boolean): string {
  const body = parseHtml(html)
  for (const element of body.querySelectorAll(useless)) element.remove()
  body.normalize()
  tidySpaces(body)
  if (!fromArticle) {
    for (const element of body.querySelectorAll<HTMLElement>('*')) dropLook(element)
    for (const child of [...body.children]) if (isElement(child)) flatten(child)
    if ([...body.childNodes].some(isBlock)) wrapLines(body)
  }
  return renderBody(blocksFromDom(body))
}
