import { parseHtml } from '#ui/kit/parse-html.ts'

/**
 * Sanitises the small subset of HTML that formatted messages may contain. Everything that is stored, pasted or shown
 * passes through here.
 */

const MOST_CHARACTERS = 20_000
const stored: Record<string, string> = { b: 'strong', i: 'em', div: 'p', font: 'span' }
const kept = ['p', 'br', 'strong', 'em', 'span']
/** Elements that start a new line in their source; in a pasted text they become paragraphs. */
export const lines =
  'div p li dt dd tr td th caption h1 h2 h3 h4 h5 h6 blockquote pre section article header footer aside figure figcaption address'.split(
    ' ',
  )
/** Removed together with their content. */
const dropped = 'script style iframe object embed svg math input video audio'.split(' ')

const isAssetId = (id: string | null): id is string => /^[0-9a-f]{32}$/.test(id ?? '')
export const isPictureSize = (text: string | null): text is string => /^[1-9][0-9]{0,3}$/.test(text ?? '')

const isColor = (text: string) => /^(?:#[0-9a-f]{3,6}|rgb\(\d{1,3}, \d{1,3}, \d{1,3}\))$/i.test(text)

/** Creates elements in a separate document, where no script runs and nothing is loaded. */
const inert = () => document.implementation.createHTMLDocument('')

/**
 * Inline formats with attributes. The HTML parser reopens unclosed formats in later paragraphs, but at most three
 * identical ones, and formats without attributes are identical.
 */
const formats = /(<(?:a|b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u))[\s/][^<>]*/gi
const MOST_FORMATS = 200
export const withPlainFormats = (html: string): string => html.replace(formats, '$1')
/** No real message has so many formats. Without attributes they cost the parser nothing. */
const parse = (text: string) =>
  parseHtml((text.match(formats)?.length ?? 0) > MOST_FORMATS ? withPlainFormats(text) : text)

function picture(source: Element, page: Document): HTMLElement | null {
  const id = source.getAttribute('data-asset-id')
  if (!isAssetId(id)) return null
  const image = page.createElement('img')
  image.setAttribute('data-asset-id', id)
  const alt = source.getAttribute('alt')
  if (alt !== null) image.setAttribute('alt', alt.slice(0, 2000))
  for (const name of ['width', 'height']) {
    const size = source.getAttribute(name)
    if (isPictureSize(size)) image.setAttribute(name, size)
  }
  return image
}

/** HTML paragraphs can't be nested: the content around inner paragraphs becomes paragraphs beside them. */
function unnested(paragraph: Element, page: Document): Node {
  if (!paragraph.querySelector('p')) return paragraph
  const beside = page.createDocumentFragment()
  let run: Element | null = null
  for (const child of [...paragraph.childNodes]) {
    if (child instanceof Element && (child.matches('p') || child.querySelector('p'))) {
      run = null
      beside.append(child)
    } else if (run || child.nodeType !== Node.TEXT_NODE || child.textContent?.trim()) {
      run ??= beside.appendChild(page.createElement('p'))
      run.append(child)
    }
  }
  return beside
}

/** A table row of short cells becomes one line; a row that is used for layout doesn't. */
const isLine = (row: Element) => !row.querySelector('li, tr, :is(td, th) :is(p, div) ~ :is(p, div)')

/** "kept" for stored markup, "pasted" for markup from elsewhere, "row" inside a row of a pasted table. */
type Place = 'kept' | 'pasted' | 'row'

function convert(node: Node, page: Document, place: Place): Node | null {
  if (node.nodeType === Node.TEXT_NODE) return page.createTextNode(node.textContent ?? '')
  // DOM clobbering: a form's fields can shadow its own properties, even `tagName`, so forms are dropped first.
  if (node.nodeType !== Node.ELEMENT_NODE || node instanceof HTMLFormElement) return null
  const element = node as HTMLElement
  if (element.namespaceURI !== 'http://www.w3.org/1999/xhtml') return null
  const tag = element.tagName.toLowerCase()
  const isOwnLine = place !== 'kept' && lines.includes(tag)
  const name = isOwnLine ? 'p' : (stored[tag] ?? tag)
  if (dropped.includes(tag)) return null
  if (name === 'img') return picture(element, page)

  const isKept = kept.includes(name) && !(place !== 'kept' && name === 'span') && !(place === 'row' && isOwnLine)
  const made: Node = isKept ? page.createElement(name) : page.createDocumentFragment()
  if (isKept && name === 'span') {
    const color = element.style.color || (tag === 'font' ? (element.getAttribute('color') ?? '') : '')
    if (isColor(color)) (made as HTMLElement).style.color = color
    if ((made as HTMLElement).getAttribute('style') === '') (made as HTMLElement).removeAttribute('style')
  }
  if (place === 'row' && isOwnLine && element.previousSibling) made.appendChild(page.createTextNode(' '))
  const inside = place === 'pasted' && tag === 'tr' && isLine(element) ? 'row' : place
  for (const child of element.childNodes) {
    const result = convert(child, page, inside)
    if (result) made.appendChild(result)
  }
  return place === 'pasted' && name === 'p' ? unnested(made as Element, page) : made
}

/**
 * Sanitises the children of `liveRoot`, or else `html`, up to 20,000 characters of it. Pasted text loses its colours.
 */
export function sanitizeRichHtml(html: string, liveRoot?: Element | null, pasteMode = false): string {
  const page = inert()
  const source = liveRoot ?? parse(html.slice(0, MOST_CHARACTERS))
  const output = page.createElement('div')
  for (const child of source.childNodes) {
    const result = convert(child, page, pasteMode ? 'pasted' : 'kept')
    if (result) output.appendChild(result)
  }
  return output.innerHTML
}

/** Parses a message for display, without running or loading anything. */
export function richTree(html: string): Element {
  const root = inert().createElement('div')
  root.innerHTML = sanitizeRichHtml(html)
  return root
}

/**
 * Removes what programs put around the copied text on the clipboard, such as white space that our surface would show.
 */

const START = '<!--StartFragment-->'
const END = '<!--EndFragment-->'
/** What stands around the `<body>`: programs that mark no fragment copy a whole page. */
const aroundBody = /^.*?<body\b[^<>]*>|<\/body>.*$/gis
/** All attributes except these are removed first: the data URL of a picture alone may be longer than any message. */
const needless = /\s(?!data-asset-id=|alt=|width=|height=|start=|value=)[\w:-]+=(?:"[^"]*"|'[^']*')/gi
const around = ['br', 'hr', 'ul', 'ol', 'dl', 'table', 'colgroup', 'col', 'thead', 'tbody', 'tfoot']
const blocks = [...lines, ...around].join('|')
const beforeBlock = new RegExp(`\\n(?=</?(?:${blocks})\\b)`, 'gi')
const behindBlock = new RegExp(`(</?(?:${blocks})\\b[^<>]*>)\\n`, 'gi')

/** Spreadsheets mark only the rows as copied, without their table, but the parser accepts cells only inside a table. */
const withTable = (html: string) =>
  /^\s*<(?:colgroup|col|thead|tbody|tfoot|tr|t[dh])\b/i.test(html) ? `<table>${html}</table>` : html

/**
 * Returns the copied fragment. Line breaks are kept only where they are significant, as in a copy from a surface like
 * ours.
 */
export function pastedHtml(clipboard: string): string {
  const [start, end] = [clipboard.indexOf(START), clipboard.lastIndexOf(END)]
  const html =
    start >= 0 && end > start
      ? withTable(clipboard.slice(start + START.length, end))
      : clipboard.replace(aroundBody, '')
  const isExact = /white-space(?:-collapse)?:\s*(?:pre|break-spaces)/i.test(html) || /<pre\b/i.test(html)
  const plain = html.replace(/<[^<>]+>/g, tag => tag.replace(needless, ''))
  if (isExact) return plain
  return plain
    .replace(/[ \t\r\n\f]+/g, gap => (gap.includes('\n') ? '\n' : ' '))
    .replace(beforeBlock, '')
    .replace(behindBlock, '$1')
    .trim()
    .replaceAll('\n', ' ')
}
