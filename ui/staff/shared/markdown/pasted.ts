import { pastedHtml, withPlainFormats } from '#ui/console/shared/rich-text.ts'
import { markdownToHtml } from '#ui/staff/shared/markdown/markdown-lite.ts'
import { htmlToMarkdown } from './to-markdown.ts'

const MOST_CHARACTERS = 100_000
const MOST_NODES = 5000
const MOST_NESTED = 32

const dropped = new Set(
  'SCRIPT STYLE IFRAME OBJECT EMBED SVG MATH IMG AUDIO VIDEO SOURCE LINK META BASE NOSCRIPT'.split(' '),
)
const kept = new Set('P DIV H2 H3 H4 H5 H6 STRONG B EM I U S DEL STRIKE BLOCKQUOTE UL OL LI BR'.split(' '))
const numbers: Readonly<Record<string, string>> = { OL: 'start', LI: 'value' }

/** The HTML of a clipboard as far as the field's markdown can hold it; null where it is too much, or nothing. */
export function sanitizeClipboardHtml(html: string): string | null {
  if (!html || html.length > MOST_CHARACTERS) return null
  // In a template nothing runs and nothing loads. Formats with attributes could make a short text stop the page there.
  const template = document.createElement('template')
  template.innerHTML = withPlainFormats(pastedHtml(html))
  const { ownerDocument } = template.content
  let count = 0

  /** False when there is too much of it. */
  function copy(from: Node, to: Element, depth: number): boolean {
    return [...from.childNodes].every(node => {
      count++
      if (count > MOST_NODES || depth > MOST_NESTED) return false
      if (node.nodeType === Node.TEXT_NODE) {
        to.append(node.nodeValue ?? '')
        return true
      }
      if (node.nodeType !== Node.ELEMENT_NODE) return true
      const name = node.nodeName.toUpperCase()
      if (dropped.has(name)) return true
      const isCell = name === 'TD' || name === 'TH'
      if (!isCell && !kept.has(name)) return copy(node, to, depth + 1)
      const element = ownerDocument.createElement(isCell ? 'p' : name)
      const attribute = numbers[name]
      const number = (attribute && (node as Element).getAttribute(attribute)) || ''
      if (attribute && /^[1-9]\d{0,5}$/.test(number)) element.setAttribute(attribute, number)
      to.append(element)
      return copy(node, element, depth + 1)
    })
  }
  const container = ownerDocument.createElement('div')
  if (!copy(template.content, container, 1)) return null
  return markdownToHtml(htmlToMarkdown(container, false), false)
}
