/*
 * Turns lines into blocks and the text within them into inline HTML. `markdownToHtml` walks the
 * lines with one cursor, `at`, which its inner functions share and move forward; `blocks` chooses
 * the kind of block, and nested lists come about as `list`, `restOfItem` and `blocks` call each
 * other. Whoever accepts a line must advance the cursor, or the loops would never end. Text
 * reaches the output through `renderInlineMarkdown`, which escapes whatever isn't a marker.
 */
import { escapeHtml } from '#common/articles/markup.ts'

/**
 * Renders the Markdown dialect of the long texts as HTML. Markers must be closed on the same line, a single "#" is
 * plain text, and there are no links or pictures.
 */

export const MARKDOWN_ESCAPABLE = new Set('*_=[<`\\')

type ListLine = {
  /**
   * Counted in whitespace characters, so a tab counts as one.
   */
  indent: number
  ordered: boolean
  /** 0 if the list isn't numbered. */
  number: number
  text: string
}
/**
 * Whitespace must follow the marker, so a line starting with "**" is no list. "  3. Tee" gives
 * indent 2, ordered, number 3 and the text "Tee".
 */
export function matchListLine(line: string): ListLine | null {
  const found = /^(\s*)(?:(\d+)\.|[-*])\s+(.*)$/s.exec(line)
  if (!found) return null
  const [, space = '', digits, text = ''] = found
  return { indent: space.length, ordered: digits !== undefined, number: Number(digits ?? 0), text }
}

const MOST_NESTED = 32
/**
 * The first match wins, so "**" has to stand before "*"; otherwise bold text would open as
 * emphasis.
 */
const marks = [
  ['**', '**', 'strong'],
  ['~~', '~~', 's'],
  ['*', '*', 'em'],
  ['<u>', '</u>', 'u'],
] as const

/**
 * A backslash before any other character, or at the end of the text, stays an ordinary character.
 */
const isEscape = (text: string, at: number) => text[at] === '\\' && MARKDOWN_ESCAPABLE.has(text[at + 1] ?? '')

/**
 * Steps over escaped pairs: in "*a\*b*", searched from 1, it passes the star at 3 and returns 5.
 */
function findClosing(text: string, from: number, closing: string): number {
  for (let at = from; at < text.length; at++) {
    if (isEscape(text, at)) at++
    else if (text.startsWith(closing, at)) return at
  }
  return -1
}

/** Renders one line. */
export function renderInlineMarkdown(text: string, depth = 0): string {
  // Ends the recursion for deeply nested markers; what is left appears as plain text.
  if (depth > MOST_NESTED) return escapeHtml(text)
  /**
   * Markers without a closing one in the rest of the line. Remembered, so that a text full of them doesn't take
   * quadratic time.
   */
  const single = new Set<string>()
  let html = ''
  let at = 0
  while (at < text.length) {
    if (isEscape(text, at)) {
      html += escapeHtml(text[at + 1] ?? '')
      at += 2
      continue
    }
    const mark = marks.find(([opening]) => text.startsWith(opening, at))
    if (mark && !single.has(mark[1])) {
      const [opening, closing, tag] = mark
      const start = at + opening.length
      const end = findClosing(text, start, closing)
      if (end < 0) single.add(closing)
      // An empty pair such as "<u></u>" is shown literally. So is an opening without an end, one
      // character at a time: "**a*" becomes "*<em>a</em>", because the second star is tried again
      // by itself.
      if (end > start) {
        html += `<${tag}>${renderInlineMarkdown(text.slice(start, end), depth + 1)}</${tag}>`
        at = end + closing.length
        continue
      }
    }
    html += escapeHtml(text[at] ?? '')
    at++
  }
  return html
}

/**
 * The end of the text isn't blank, which stops the loop that skips blank lines.
 */
const isBlank = (line: string | undefined) => line !== undefined && line.trim() === ''
const indentOf = (line: string) => line.length - line.trimStart().length
const quoted = /^> ?(.*)$/s
const heading = /^(#{2,6})\s+(.*)$/s

/** Renders a whole text. With `normalise`, lists are numbered from 1; pasted lists keep their numbers. */
export function markdownToHtml(markdown: string, normalise = true): string {
  const lines = markdown.replaceAll('\r\n', '\n').split('\n')
  let at = 0

  function list(first: ListLine): string {
    const { indent, ordered } = first
    // Without `normalise`, "3." and "5." give a list with start 3 and the values 3 and 5; with it
    // the values are 1 and 2.
    const start = ordered && !normalise && first.number !== 1 ? ` start="${first.number}"` : ''
    let count = 0
    let items = ''
    for (let line = matchListLine(lines[at] ?? ''); line; line = matchListLine(lines[at] ?? '')) {
      // Another indent or kind of marker ends this list without consuming the line, so the caller
      // decides what it opens.
      if (line.indent !== indent || line.ordered !== ordered) break
      count++
      // Must come before `restOfItem`, which reads on from the line after the marker.
      at++
      const value = ordered ? ` value="${normalise ? count : line.number}"` : ''
      items += `<li${value}>${renderInlineMarkdown(line.text)}${restOfItem(indent)}</li>`
    }
    return ordered ? `<ol${start}>${items}</ol>` : `<ul>${items}</ul>`
  }
  function restOfItem(indent: number): string {
    let html = ''
    while (at < lines.length) {
      // Blank lines between items are dropped and so don't split a list.
      while (isBlank(lines[at])) at++
      const line = lines[at]
      // Only lines indented deeper than the marker belong to the item.
      if (line === undefined || indentOf(line) <= indent) break
      if (matchListLine(line)) html += blocks(indentOf(line))
      else {
        html += `<br>${renderInlineMarkdown(line.trimStart())}`
        at++
      }
    }
    return html
  }
  /** The following lines that `read` accepts, joined by <br>. */
  function joined(read: (line: string) => string | null): string {
    const texts: string[] = []
    for (let line = lines[at]; line !== undefined; line = lines[at]) {
      const text = read(line)
      // The refused line isn't consumed; `blocks` looks at it next.
      if (text === null) break
      texts.push(renderInlineMarkdown(text))
      at++
    }
    return texts.join('<br>')
  }
  function blocks(indent: number): string {
    let html = ''
    while (at < lines.length) {
      const line = lines[at] ?? ''
      if (isBlank(line)) {
        at++
        continue
      }
      if (indentOf(line) < indent) break
      const item = matchListLine(line)
      // Extra spaces beyond the block's indent remain, so " ## x" at the top level becomes a
      // paragraph, not a heading.
      const text = line.slice(indent)
      const head = heading.exec(text)
      if (item) html += list(item)
      else if (quoted.test(text))
        html += `<blockquote><p>${joined(each =>
          indentOf(each) < indent ? null : (quoted.exec(each.slice(indent))?.[1] ?? null),
        )}</p></blockquote>`
      else if (head) {
        const level = head[1]?.length
        html += `<h${level}>${renderInlineMarkdown(head[2] ?? '')}</h${level}>`
        at++
      } else {
        const first = at
        html += `<p>${joined(each => {
          const rest = each.slice(indent)
          const ends =
            isBlank(each) || matchListLine(each) || indentOf(each) < indent || heading.test(rest) || quoted.test(rest)
          return at > first && ends ? null : rest
        })}</p>`
      }
    }
    return html
  }
  // Empty text still yields one paragraph.
  return blocks(0) || '<p><br></p>'
}
