import { blockHtml } from '#common/articles/markup.ts'
import { safeUrl } from '#common/articles/validate.ts'
import { leaveBox, quoteAround, touchedBoxes, unbox } from './boxes.ts'
import { around, isBlock, isElement, isTextNode, rangeIn, showsSomething } from './nodes.ts'
import { caretBehindLetters, lettersBeforeCaret } from './selection.ts'
import { tidyBody } from './tidy.ts'
import { withoutTheme } from './without-theme.ts'

export const editorFontSizes = [12, 14, 16, 18, 20, 24, 28, 32]

const INDENT = 24
const MOST_INDENT = 192

type LinkValue = { address: string; text: string }
export type CommandValue = string | number | LinkValue

/** Behind the last letter: a caret behind the last block would begin a line of its own. */
function caretToEnd(node: Node): void {
  let last = node
  while (isBlock(last.lastChild) || isTextNode(last.lastChild)) last = last.lastChild as Node
  const end = isTextNode(last) ? last.length : last.childNodes.length
  node.ownerDocument?.getSelection()?.collapse(last, end)
}

function insertLink(body: HTMLElement, { address, text }: LinkValue): void {
  const href = safeUrl(address)
  const range = rangeIn(body)
  if (!href || !text || !range) return
  const page = body.ownerDocument
  const link = around(body, range.startContainer, 'a')
  if (link?.contains(range.endContainer)) {
    link.setAttribute('href', href)
    if (link.textContent !== text) link.textContent = text
    caretToEnd(link)
  } else if (!range.collapsed && range.toString() === text) page.execCommand('createLink', false, href)
  else page.execCommand('insertHTML', false, blockHtml({ tag: 'a', href, children: [{ text }] }))
}

/** Nothing that can be seen lies before the selection or behind it. */
function coversAll(body: HTMLElement, range: Range): boolean {
  const [before, behind] = [range.cloneRange(), range.cloneRange()]
  before.setStart(body, 0)
  before.setEnd(range.startContainer, range.startOffset)
  behind.setStart(range.endContainer, range.endOffset)
  behind.setEnd(body, body.childNodes.length)
  return !showsSomething(before.cloneContents()) && !showsSomething(behind.cloneContents())
}

function insertHtml(body: HTMLElement, markup: string): void {
  const range = rangeIn(body)
  // An empty article is replaced, too: its line would become the frame of what is put in.
  if (range && (!range.collapsed || !showsSomething(body)) && coversAll(body, range)) {
    body.innerHTML = markup
    caretToEnd(body)
  } else body.ownerDocument.execCommand('insertHTML', false, markup)
}

/** The browser knows seven sizes only: the largest one marks what gets the chosen pixels. */
const MARK = '7'
const chosenSizes = new WeakMap<HTMLElement, number>()

function setFontSize(body: HTMLElement, size: number): void {
  if (!editorFontSizes.includes(size)) return
  const page = body.ownerDocument
  chosenSizes.set(body, size)
  page.execCommand('styleWithCSS', false, 'false')
  page.execCommand('fontSize', false, MARK)
  sizeMarked(body)
}

/** Gives marked letters their pixels: a size that was chosen at the caret marks what is typed next. */
export function sizeMarked(body: HTMLElement): void {
  for (const font of body.querySelectorAll<HTMLElement>(`font[size="${MARK}"]`)) {
    font.removeAttribute('size')
    font.style.fontSize = `${chosenSizes.get(body)}px`
  }
}

/** The size that the next letter will have, if it was chosen at the caret. */
export const sizeToCome = (body: HTMLElement) =>
  body.ownerDocument.queryCommandValue('fontSize') === MARK ? chosenSizes.get(body) : undefined

function indent(body: HTMLElement, command: 'indent' | 'outdent'): void {
  const range = rangeIn(body)
  if (!range) return
  if (around(body, body.ownerDocument.getSelection()?.anchorNode ?? null, 'li')) {
    body.ownerDocument.execCommand(command)
    return
  }
  const touched = [...body.children].filter(isElement).filter(block => range.intersectsNode(block))
  // What isn't indented any further comes out of its box.
  if (command === 'outdent' && touched.every(block => !block.style.paddingLeft) && leaveBox(body)) return
  for (const block of touched) {
    const now = Number.parseFloat(block.style.paddingLeft) || 0
    const next = Math.max(0, Math.min(MOST_INDENT, now + (command === 'indent' ? INDENT : -INDENT)))
    block.style.paddingLeft = next ? `${next}px` : ''
    if (!block.getAttribute('style')) block.removeAttribute('style')
  }
}

/** Where the letters have no look of their own any more, the box around them goes. */
function removeFormat(body: HTMLElement): void {
  const boxes = touchedBoxes(body)
  const markup = () => boxes.map(box => box.innerHTML).join()
  const before = markup()
  body.ownerDocument.execCommand('removeFormat')
  if (markup() === before) for (const box of boxes) unbox(body, box)
}

/** They move text between blocks or put some in. The others work inside a line and need its present look. */
const moving = [
  'delete',
  'insertHTML',
  'insertLink',
  'insertOrderedList',
  'insertUnorderedList',
  'formatBlock',
  'indent',
  'outdent',
]

/** They change what the lines are, and none of their letters. */
const reshaping = ['insertOrderedList', 'insertUnorderedList', 'formatBlock', 'indent', 'outdent']

function apply(body: HTMLElement, command: string, value?: CommandValue): void {
  const quote = command === 'formatBlock' && value === 'blockquote' && quoteAround(body)
  if (typeof value === 'object') insertLink(body, value)
  else if (command === 'insertHTML') insertHtml(body, String(value ?? ''))
  else if (command === 'fontSize') setFontSize(body, Number(value))
  else if (command === 'indent' || command === 'outdent') indent(body, command)
  else if (command === 'removeFormat') removeFormat(body)
  else if (quote) unbox(body, quote)
  else body.ownerDocument.execCommand(command, false, value === undefined ? undefined : String(value))
}

/** Applies one formatting command to the selection. */
export function runEditorCommand(body: HTMLElement, command: string, value?: CommandValue): void {
  const text = body.textContent
  const letters = reshaping.includes(command) ? lettersBeforeCaret(body) : null
  if (moving.includes(command)) withoutTheme(body.ownerDocument, () => apply(body, command, value))
  else apply(body, command, value)
  tidyBody(body)
  // The browser forgets where the caret was in a line that becomes an item.
  if (letters !== null && text === body.textContent) caretBehindLetters(body, letters)
}
