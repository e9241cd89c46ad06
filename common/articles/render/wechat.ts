/*
 * Renders an article as one section of HTML in its theme. renderWechat resolves the theme,
 * validates the blocks and passes them to bodyHtml, which walks the tree depth-first: children are
 * rendered before their parent, and each node learns from its parent where it stands. That place
 * decides the base style, the margins in boxes and the number of a list item. The count of
 * headings is shared by the whole walk, so it runs on across nested sections.
 */
import { type ArticleBlock, type ArticleElement, isText } from '../blocks.ts'
import type { ArticleDesign } from '../design.ts'
import { escapeHtml, isVoid, styleText, textHtml } from '../markup.ts'
import { itemPresentation, separatorLabel } from '../themes/index.ts'
import { validateBlocks } from '../validate.ts'
import { baseStyle, isBox, type Place } from './base-styles.ts'
import { headingHtml } from './headings.ts'
import { fill, type Look, lookOf } from './look.ts'

export type DrawnArticle = {
  title: string
  theme: number
  design?: ArticleDesign | null
  blocks: readonly ArticleBlock[]
}

/**
 * Style and words are inserted as they are, so callers escape what needs it. Screen readers skip
 * the element.
 */
const decoration = (style: string, words: string, tag = 'span') =>
  `<${tag} aria-hidden="true" style="${style}">${words}</${tag}>`

/** An element's contents, with the decorations that the theme adds to items and quotes. */
function insideOf({ components }: Look, { tag }: ArticleElement, children: string, at: Place): string {
  const { accent, quoteMark, list, id } = components
  if (tag === 'li' && list !== 'plain') {
    const { badge, label } = itemPresentation(components, at.position, at.parent === 'ol')
    // With min-width:0 the words can shrink beside the badge in a flex row, where a long word
    // would otherwise widen the item.
    const words = `<section style="min-width:0;flex:1">${children}</section>`
    return label ? decoration(escapeHtml(badge), escapeHtml(label)) + words : children
  }
  if (tag === 'blockquote' && quoteMark) {
    const type = `color:${accent};font-size:36px;line-height:1`
    const end = id === 16 ? decoration(`display:block;text-align:right;${type}`, '”') : ''
    return decoration(`display:block;${type};font-weight:900`, quoteMark) + children + end
  }
  return children
}

function bodyHtml(look: Look, blocks: readonly ArticleBlock[]): string {
  const { accent, pale, inset, outroTail } = look.components
  const separator = separatorLabel(look.components)
  let headings = 0

  function nodeHtml(block: ArticleBlock, at: Place): string {
    if (isText(block)) return textHtml(block.text)
    const { tag, variant, href, src, alt = '', style } = block
    // A block without a variant passes on its ancestor's, so a paragraph deep inside a lead still
    // counts as part of it.
    const role = variant ?? at.role
    // Outside a box this is -1, which no index equals, so no child is marked as the last one.
    const last = isBox(block, at) ? (block.children?.length ?? 0) - 1 : -1
    let items = 0
    const children = (block.children ?? [])
      .map((child, index) => {
        // Indented items are a list of their own between the others, and take no number from them.
        const position = !isText(child) && child.tag === 'li' ? items++ : index
        return nodeHtml(child, { parent: tag, role, position, isLast: index === last })
      })
      .join('')
    // Headings leave here, before the general markup: their own style goes to headingHtml. An h1
    // takes the general path and isn't counted.
    if (tag === 'h2' || tag === 'h3') return headingHtml(look, block, children, ++headings)
    if (tag === 'hr' && separator)
      return decoration(`text-align:center;margin:26px 0;color:${accent};font-size:12px`, separator, 'section')

    // The block's own style follows the theme's, so its declarations win.
    const attributes = [
      `style="${escapeHtml(`${baseStyle(look, block, at)};${styleText(style)}`)}"`,
      variant && `data-wg-variant="${variant}"`,
      tag === 'a' && `href="${escapeHtml(href ?? '')}"`,
      // Sending drafts finds the pictures by exactly this text.
      tag === 'img' && `src="${escapeHtml(src ?? '')}" alt="${escapeHtml(alt)}"`,
    ]
    const start = `<${tag} ${attributes.filter(Boolean).join(' ')}>`
    if (isVoid(block)) return start
    // An element without size whose top and right borders meet draws a small triangle; the
    // negative margin pulls it up towards the block.
    const tail =
      variant === 'outro' && outroTail
        ? decoration(
            `width:0;height:0;border-top:14px solid ${pale};border-right:24px solid transparent;margin:-22px ${inset}px 28px`,
            '',
            'section',
          )
        : ''
    return `${start}${insideOf(look, block, children, at)}</${tag}>${tail}`
  }
  return blocks.map(block => nodeHtml(block, { position: 0 })).join('')
}

/** Font settings of all themes. */
const type =
  'font-family:-apple-system,BlinkMacSystemFont,Arial,sans-serif;font-size:15px;line-height:1.9;' +
  'word-break:break-word;max-width:100%;'

/**
 * The article in its theme as an HTML fragment with inline styles only, because the official accounts' editor accepts
 * nothing else. It also removes SVG, so `wechatCompatible` leaves that out.
 */
export function renderWechat(
  { title, theme, design, blocks }: DrawnArticle,
  { includeTitle = true, wechatCompatible = false } = {},
): string {
  const look = lookOf(theme, design)
  const body = bodyHtml(look, validateBlocks(blocks))
  // The title is escaped before it is filled in, because the template is already HTML.
  const head = includeTitle ? fill(look.record.title, { TITLE: escapeHtml(title) }) : ''
  // The common font settings come last and override the theme's size and line height for the body.
  const style = `${escapeHtml(look.record.body)};${look.components.body};${type}`
  const html = `<section style="${style}">${head}${body}</section>`
  // The match is lazy and ends at the first closing tag, so content between two drawings is kept.
  return wechatCompatible ? html.replace(/<svg\b[\s\S]*?<\/svg>/g, '') : html
}
