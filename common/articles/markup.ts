import { type ArticleBlock, type ArticleElement, isText } from './blocks.ts'
import { validateBlocks } from './validate.ts'

const marks: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Escapes text for element contents and attribute values. */
export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, mark => marks[mark] ?? mark)

/** Escaped text; line breaks become <br>. */
export const textHtml = (text: string) => escapeHtml(text).replaceAll('\n', '<br>')

export const styleText = (style: ArticleElement['style'] = {}) =>
  Object.entries(style)
    .map(([name, value]) => `${name}:${value}`)
    .join(';')

/** Void elements: they have no contents and no closing tag. */
export const isVoid = ({ tag }: ArticleElement) => tag === 'img' || tag === 'hr' || tag === 'br'

/** The HTML of a validated block in the editor, without theme styles. */
export function blockHtml(block: ArticleBlock): string {
  if (isText(block)) return textHtml(block.text)
  const { tag, variant, href, src, alt, style, children = [] } = block
  const attributes = Object.entries({ 'data-wg-variant': variant, href, src, alt, style: styleText(style) })
    .map(([name, value]) => (value ? ` ${name}="${escapeHtml(value)}"` : ''))
    .join('')
  return `<${tag}${attributes}>${isVoid(block) ? '' : `${children.map(blockHtml).join('')}</${tag}>`}`
}

/** The body as the editor's HTML. The editor parses it back into the same blocks. */
export const renderBody = (blocks: unknown) => validateBlocks(blocks).map(blockHtml).join('')
