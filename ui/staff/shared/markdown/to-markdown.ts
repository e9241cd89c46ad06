import { lines, pastedHtml, withPlainFormats } from '#ui/console/shared/rich-text.ts'
import { markdownToHtml } from './markdown-lite.ts'

/** Converts the editable surface's HTML back to the dialect of markdown-lite.ts. */

const blockNames = new Set(['P', 'DIV', 'UL', 'OL', 'BLOCKQUOTE', 'H2', 'H3', 'H4', 'H5', 'H6'])
const isList = (node: Node) => node.nodeName === 'UL' || node.nodeName === 'OL'
const isBlock = (node: Node) => blockNames.has(node.nodeName)
/** Also for formats around paragraphs, as articles have them. */
const isOwnLine = (node: Node): boolean =>
  isBlock(node) || node.nodeName === 'LI' || [...node.childNodes].some(isOwnLine)

const marks: Readonly<Record<string, readonly [opening: string, closing: string]>> = {
  STRONG: ['**', '**'],
  B: ['**', '**'],
  EM: ['*', '*'],
  I: ['*', '*'],
  U: ['<u>', '</u>'],
  S: ['~~', '~~'],
  DEL: ['~~', '~~'],
  STRIKE: ['~~', '~~'],
}

const withoutEnd = (text: string) => text.replace(/\n$/, '')

/** `around`: the first characters of the markers that are open here. */
function inline(node: Node, around = ''): string {
  if (node.nodeType === Node.TEXT_NODE) return (node.nodeValue ?? '').replace(/[*_=[<`]/g, '\\$&')
  if (!(node instanceof Element)) return ''
  if (node.nodeName === 'BR') return '\n'
  const mark = marks[node.nodeName]
  const sign = mark?.[0][0] ?? ''
  // Strong and emphasis both use asterisks, which would be ambiguous when nested.
  if (!mark || around.includes(sign)) return inlineOf(node.childNodes, around)
  const [opening, closing] = mark
  // Markers can't span lines.
  return inlineOf(node.childNodes, around + sign)
    .split('\n')
    .map(line => (line ? opening + line + closing : ''))
    .join('\n')
}
/** Starts a new line for paragraphs within a line, which pasting into a list creates, and after skipped elements. */
function inlineOf(nodes: Iterable<Node>, around = '', isLeftOut = (_: Node) => false): string {
  let text = ''
  let isBehindBlock = false
  for (const node of nodes) {
    const next = isLeftOut(node) ? '' : inline(node, around)
    const isLine = isOwnLine(node)
    if (next && text && !text.endsWith('\n') && (isLine || isBehindBlock)) text += '\n'
    text += next
    isBehindBlock = isLine
  }
  return text
}

export function htmlToMarkdown(root: Element, normalise = true): string {
  const numberOf = (element: Element, name: string, other: number) =>
    Number.parseInt(element.getAttribute(name) ?? '', 10) || other

  function list(element: Element, level: number): string {
    const isOrdered = element.nodeName === 'OL'
    const indent = '  '.repeat(level)
    let count = normalise ? 1 : numberOf(element, 'start', 1)
    let text = ''
    for (const item of element.children) {
      if (item.nodeName !== 'LI') {
        text += block(item, level)
        continue
      }
      const number = normalise ? count : numberOf(item, 'value', count)
      count = number + 1
      const sign = isOrdered ? `${number}. ` : normalise ? '* ' : '- '
      const words = inlineOf(item.childNodes, '', isList).trim()
      text += `${indent}${sign}${words.replaceAll('\n', `\n${indent}  `)}\n`
      for (const node of item.childNodes) if (isList(node)) text += block(node, level + 1)
    }
    return text
  }
  function block(node: Node, level = 0): string {
    if (!(node instanceof Element) || !isBlock(node)) return inline(node)
    if (isList(node)) return list(node, level)
    if (node.nodeName === 'BLOCKQUOTE')
      return `${pieces(node)
        .split('\n')
        .map(line => `> ${line}`)
        .join('\n')}\n`
    if (node.nodeName.startsWith('H'))
      return `${'#'.repeat(Number(node.nodeName[1]))} ${inlineOf(node.childNodes).trim()}\n`
    return `${[...node.childNodes].some(isBlock) ? pieces(node) : withoutEnd(inlineOf(node.childNodes))}\n`
  }
  /** The nested blocks, separated by blank lines. Text between blocks becomes a block of its own. */
  function pieces(element: Element): string {
    const found: string[] = []
    let run: Node[] = []
    const endRun = () => {
      const text = withoutEnd(inlineOf(run))
      if (text.trim()) found.push(text)
      run = []
    }
    for (const node of element.childNodes) {
      if (!isBlock(node)) {
        run.push(node)
        continue
      }
      endRun()
      found.push(withoutEnd(block(node)))
    }
    endRun()
    return found.join('\n\n')
  }
  return pieces(root)
}

const MOST_CHARACTERS = 100_000
const MOST_NODES = 5000
const MOST_NESTED = 32

const dropped = new Set(
  'SCRIPT STYLE IFRAME OBJECT EMBED SVG MATH IMG AUDIO VIDEO SOURCE LINK META BASE NOSCRIPT'.split(' '),
)
const kept = new Set('P DIV H2 H3 H4 H5 H6 STRONG B EM I U S DEL STRIKE BLOCKQUOTE UL OL LI BR'.split(' '))
const numbers: Readonly<Record<string, string>> = { OL: 'start', LI: 'value' }

/** Reduces clipboard HTML to what the Markdown dialect supports. Null if it is empty or too large. */
export function sanitizeClipboardHtml(html: string): string | null {
  if (!html || html.length > MOST_CHARACTERS) return null
  // Nothing in a template runs or loads. Attributes of formats are removed first, because they can make even a short
  // text very slow.
  const template = document.createElement('template')
  template.innerHTML = withPlainFormats(pastedHtml(html))
  const { ownerDocument } = template.content
  let count = 0

  /** False if there is too much content. */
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
      const made = kept.has(name) ? name : lines.includes(name.toLowerCase()) ? 'p' : null
      if (!made) return copy(node, to, depth + 1)
      const element = ownerDocument.createElement(made)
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
