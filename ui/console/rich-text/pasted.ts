/** What programs put on the clipboard around and between the words, which a surface that keeps white space would show. */

const fragment = /<!--StartFragment-->([\s\S]*)<!--EndFragment-->/
const looks = /\s(?:style|class)=(?:"[^"]*"|'[^']*')/gi
const blocks = 'p|div|br|ul|ol|li|h[1-6]|table|thead|tbody|tr|td|th|section|article|header|footer|blockquote|hr'
const beforeBlock = new RegExp(`\\s*\\n\\s*(?=</?(?:${blocks})\\b)`, 'gi')
const behindBlock = new RegExp(`(</?(?:${blocks})\\b[^>]*>)\\s*\\n\\s*`, 'gi')

/** The copied part alone. Where its line ends mean something, as in a copy from a surface like ours, they stay. */
export function pastedHtml(clipboard: string): string {
  const html = fragment.exec(clipboard)?.[1] ?? clipboard
  const isExact = /white-space(?:-collapse)?:\s*(?:pre|break-spaces)/i.test(html) || /<pre\b/i.test(html)
  const plain = html.replace(/<[^>]+>/g, tag => tag.replace(looks, ''))
  if (isExact) return plain
  return plain
    .replace(beforeBlock, '')
    .replace(behindBlock, '$1')
    .trim()
    .replace(/\s*\n\s*/g, ' ')
}
