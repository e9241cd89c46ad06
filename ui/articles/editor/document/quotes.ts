import { around, isBlock, rangeIn } from './nodes.ts'
import { keepingSelection, wrapLines } from './tidy.ts'

/** A quote becomes the paragraphs that it holds. */
export function unquote(body: HTMLElement, quote: HTMLElement): void {
  keepingSelection(body, () => {
    wrapLines(quote)
    quote.replaceWith(...quote.childNodes)
  })
}

/**
 * A new line in a quote: the browser would begin another quote with marks of its own. An empty line at the end of the
 * quote leaves it. False where the browser does the right thing by itself.
 */
export function breakInQuote(body: HTMLElement): boolean {
  const range = rangeIn(body)
  const quote = around(body, range?.startContainer ?? null, 'blockquote')
  if (!range?.collapsed || !quote) return false
  const page = body.ownerDocument
  const line = around(body, range.startContainer, 'p,li,h1,h2,h3')
  const inParagraph = line !== null && quote.contains(line)
  const rest = page.createRange()
  rest.setStart(range.startContainer, range.startOffset)
  rest.setEnd(quote, quote.childNodes.length)
  const atEnd = !rest.toString().trim()
  const before = range.startContainer === quote ? quote.childNodes[range.startOffset - 1] : null
  const emptyLine = inParagraph ? !line.textContent : before?.nodeName === 'BR' && atEnd
  if (!atEnd || !emptyLine) return !inParagraph && page.execCommand('insertLineBreak')

  if (inParagraph) line.remove()
  else while (quote.lastChild?.nodeName === 'BR') quote.lastChild.remove()
  const next = page.createElement('p')
  next.append(page.createElement('br'))
  quote.after(next)
  if (!quote.textContent && ![...quote.childNodes].some(isBlock)) quote.remove()
  page.getSelection()?.collapse(next, 0)
  return true
}
