import type { ArticleElement, ArticleTag } from '../blocks.ts'
import { type BlockVariant, cardFill, itemPresentation } from '../themes/index.ts'
import type { Look } from './look.ts'

/** A node's position in its parent. */
export type Place = {
  parent?: ArticleTag
  /** The variant of the closest ancestor that has one. */
  role?: BlockVariant
  /** The node's index among all children of its parent. */
  position: number
  /** The last element in a box, an item or a quote has no bottom margin: the box has its own padding. */
  isLast?: boolean
}

/** Cards that stand side by side. */
const isCard = ({ tag }: ArticleElement, { parent, role }: Place) =>
  tag === 'section' && parent === 'section' && (role === 'metrics' || role === 'navigation')

export const isBox = (block: ArticleElement, at: Place) =>
  block.variant !== undefined || block.tag === 'blockquote' || block.tag === 'li' || isCard(block, at)

const inBox = (isLast = false) =>
  `;margin:0 0 ${isLast ? '0' : '8px'};color:inherit;font-size:inherit;line-height:inherit`

/** The theme's style for an element, without the element's own style. */
export function baseStyle({ record, components, spacing }: Look, { tag, variant }: ArticleElement, at: Place): string {
  const { accent, text, pale, border, inset } = components
  if (variant) return components.roles[variant]
  switch (tag) {
    case 'section':
      if (at.parent !== 'section') return ''
      if (at.role === 'metrics')
        return `flex:1;text-align:center;background:${cardFill(components)};border:1px solid ${border};border-radius:6px;padding:10px 8px`
      return at.role === 'navigation'
        ? `display:inline-block;flex:0 0 110px;white-space:normal;border:1px solid ${border};border-radius:8px;padding:12px;font-size:12px`
        : ''
    case 'p':
      return record.paragraph + (at.parent === 'li' || at.parent === 'blockquote' || at.role ? inBox(at.isLast) : '')
    case 'h1':
    case 'h2':
    case 'h3':
      return `font-size:20px;${spacing.heading};color:${record.color}`
    case 'blockquote':
      return components.quote
    case 'strong':
    case 'b':
      return record.strong + (at.role ? ';color:inherit' : '')
    case 'img':
      return components.image
    case 'a':
      return 'color:#ff6a00;text-decoration:underline'
    case 'ul':
    case 'ol':
      return components.list === 'plain'
        ? spacing.list
        : `list-style:none;margin:0 ${inset}px 20px;padding:0;line-height:1.9;counter-reset:wg-item`
    case 'li':
      return itemPresentation(components, at.position, at.parent === 'ol').style
    case 'pre':
      return components.code
    case 'code':
      return at.parent === 'pre'
        ? 'background:transparent;color:inherit;font:inherit;padding:0'
        : `background:${pale};color:${accent};font:13px/1.8 monospace;padding:2px 6px;border-radius:3px`
    case 'table':
      return `border-collapse:collapse;width:100%;margin:20px 0;font-size:13px;line-height:1.8;color:${text}`
    case 'td':
      return `border-bottom:1px solid ${border};padding:10px 12px;text-align:left`
    case 'th':
      return `border-bottom:1px solid ${border};padding:10px 12px;text-align:left;background:${pale};font-weight:700`
    case 'hr':
      return `border:0;border-top:1px solid ${accent};margin:24px ${inset}px`
    default:
      return ''
  }
}
