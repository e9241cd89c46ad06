import { blockHtml } from '#common/articles/markup.ts'
import { safeUrl } from '#common/articles/validate.ts'
import { keepCaret } from '#ui/kit/keep-caret.ts'
import { holdsOnlyPicture, leavePicture } from '#ui/kit/selected-picture.ts'
import { leaveBox, quoteAround, touchedBoxes, unbox } from './boxes.ts'
import { around, isBlock, isElement, isTextNode, rangeIn, showsSomething } from './nodes.ts'
import { tidyBody } from './tidy.ts'
import { withoutTheme } from './without-theme.ts'

export const editorFontSizes = [12, 14, 16, 18, 20, 24, 28, 32]

const INDENT = 24
const MOST_INDENT = 192

type LinkValue = { address: string; text: string }
export type CommandValue = string | number | LinkValue

/** Places the caret inside the last text node: after the last block, typing would begin a new line. */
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
    if (link.textContent !== text && !link.querySelector('img')) link.textContent = text
    caretToEnd(link)
  } else if (!range.collapsed && range.toString() === text) {
    const before = new Set(body.querySelectorAll('a'))
    page.execCommand('createLink', false, href)
    // The words stay selected otherwise, and what is typed next would replace them. After a triple click the selection
    // ends in the next line, perhaps in a link there, so the caret goes by the new link. There is none if the browser
    // has joined the words to a link with the same address behind them.
    const linked = [...body.querySelectorAll('a')].findLast(each => !before.has(each))
    if (linked) caretToEnd(linked)
    else page.getSelection()?.collapseToEnd()
  } else page.execCommand('insertHTML', false, blockHtml({ tag: 'a', href, children: [{ text }] }))
}

/** Whether the selection covers all visible content. */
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
  // An empty article is replaced as well: otherwise the markup would be inserted into its empty paragraph.
  if (range && (!range.collapsed || !showsSomething(body)) && coversAll(body, range)) {
    body.innerHTML = markup
    caretToEnd(body)
  } else body.ownerDocument.execCommand('insertHTML', false, markup)
}

/** `execCommand('fontSize')` only knows sizes 1 to 7: size 7 marks the text that then gets the size in pixels. */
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

/** Replaces the marker by the size in pixels. Also runs after typing, for a size that was chosen at the caret. */
export function sizeMarked(body: HTMLElement): void {
  for (const font of body.querySelectorAll<HTMLElement>(`font[size="${MARK}"]`)) {
    font.removeAttribute('size')
    font.style.fontSize = `${chosenSizes.get(body)}px`
  }
}

/** The size that was chosen at the caret for the next typed text, if any. */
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
  // "Outdent" without any indentation left moves the lines out of their box.
  if (command === 'outdent' && touched.every(block => !block.style.paddingLeft) && leaveBox(body)) return
  for (const block of touched) {
    const now = Number.parseFloat(block.style.paddingLeft) || 0
    const next = Math.max(0, Math.min(MOST_INDENT, now + (command === 'indent' ? INDENT : -INDENT)))
    block.style.paddingLeft = next ? `${next}px` : ''
    if (!block.getAttribute('style')) block.removeAttribute('style')
  }
}

/** Clears inline formats; if there were none, removes the touched boxes instead. */
function removeFormat(body: HTMLElement): void {
  const boxes = touchedBoxes(body)
  const markup = () => boxes.map(box => box.innerHTML).join()
  const before = markup()
  body.ownerDocument.execCommand('removeFormat')
  if (markup() === before) for (const box of boxes) unbox(body, box)
}

/** Commands that insert text or move it between blocks; they run without the theme (see `withoutTheme`). */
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

/** Commands that change the type of a block but not its text. */
const reshaping = ['insertOrderedList', 'insertUnorderedList', 'formatBlock', 'indent', 'outdent']

function apply(body: HTMLElement, command: string, value?: CommandValue): void {
  const range = rangeIn(body)
  if (range && command === 'insertHorizontalRule') leavePicture(range)
  // Every theme centres pictures. The browser would align the text below instead.
  if (range && command.startsWith('justify') && holdsOnlyPicture(range)) return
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
  function run() {
    if (moving.includes(command)) withoutTheme(body.ownerDocument, () => apply(body, command, value))
    else apply(body, command, value)
    tidyBody(body)
  }
  if (reshaping.includes(command)) keepCaret(body, run)
  else run()
}
