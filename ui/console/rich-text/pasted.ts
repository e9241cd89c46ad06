import { lines } from './sanitize.ts'

/** What programs put on the clipboard around and between the words, which a surface that keeps white space would show. */

const START = '<!--StartFragment-->'
const END = '<!--EndFragment-->'
/** Only these attributes of pictures and lists mean something; a picture's bytes alone may be longer than any message. */
const needless = /\s(?!data-asset-id=|alt=|width=|height=|start=|value=)[\w:-]+=(?:"[^"]*"|'[^']*')/gi
const around = ['br', 'hr', 'ul', 'ol', 'dl', 'table', 'colgroup', 'col', 'thead', 'tbody', 'tfoot']
const blocks = [...lines, ...around].join('|')
const beforeBlock = new RegExp(`\\n(?=</?(?:${blocks})\\b)`, 'gi')
const behindBlock = new RegExp(`(</?(?:${blocks})\\b[^<>]*>)\\n`, 'gi')

/** A spreadsheet marks its rows as the copied part, not their table; a parser takes cells only inside one. */
const withTable = (html: string) =>
  /^\s*<(?:colgroup|col|thead|tbody|tfoot|tr|t[dh])\b/i.test(html) ? `<table>${html}</table>` : html

/** The copied part alone. Where its line ends mean something, as in a copy from a surface like ours, they stay. */
export function pastedHtml(clipboard: string): string {
  const [start, end] = [clipboard.indexOf(START), clipboard.lastIndexOf(END)]
  const html = start >= 0 && end > start ? withTable(clipboard.slice(start + START.length, end)) : clipboard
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
