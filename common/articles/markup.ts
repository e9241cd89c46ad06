import { type ArticleBlock, type ArticleElement, isText } from './blocks.ts'
import { validateBlocks } from './validate.ts'

const marks: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Text as it stands in the markup of an article, between tags and in attributes. */
export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, mark => marks[mark] ?? mark)

/** A text of the article; its line ends are breaks. */
export const textHtml = (text: string) => escapeHtml(text).replaceAll('\n', '<br>')

export const styleText = (style: ArticleElement['style'] = {}) =>
  Object.entries(style)
    .map(([name, value]) => `${name}:${value}`)
    .join(';')

/** They hold nothing and have no closing tag. */
export const isVoid = ({ tag }: ArticleElement) => tag === 'img' || tag === 'hr' || tag === 'br'

/** A checked block as the editor holds it, without a theme. */
export function blockHtml(block: ArticleBlock): string {
  if (isText(block)) return textHtml(block.text)
  const { tag, variant, href, src, alt, style, children = [] } = block
  const attributes = Object.entries({ 'data-wg-variant': variant, href, src, alt, style: styleText(style) })
    .map(([name, value]) => (value ? ` ${name}="${escapeHtml(value)}"` : ''))
    .join('')
  return `<${tag}${attributes}>${isVoid(block) ? '' : `${children.map(blockHtml).join('')}</${tag}>`}`
}

/** The body as the editor holds it; it reads it back into the same blocks. */
export const renderBody = (blocks: unknown) => validateBlocks(blocks).map(blockHtml).join('')
