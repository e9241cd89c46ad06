import type { BlockVariant } from './themes/variants.ts'

export const articleTags = [
  ...['section', 'blockquote', 'pre', 'table', 'thead', 'tbody', 'tr', 'th', 'td', 'p', 'h1', 'h2', 'h3', 'ul', 'ol'],
  ...['li', 'strong', 'b', 'em', 'i', 'u', 's', 'span', 'code', 'a', 'img', 'hr', 'br'],
] as const

export type ArticleTag = (typeof articleTags)[number]

export type TextLeaf = { text: string }

export type ArticleElement = {
  tag: ArticleTag
  variant?: BlockVariant
  /** Of a link: its HTTPS address. */
  href?: string
  /** Of a picture: an HTTPS address, or the picture itself as a data URL. */
  src?: string
  alt?: string
  style?: Record<string, string>
  children?: ArticleBlock[]
}

/** A node of an article: text, or one of the allowed elements. A body is a list of them. */
export type ArticleBlock = TextLeaf | ArticleElement

export const isText = (block: ArticleBlock): block is TextLeaf => 'text' in block

/** Every node in the order of reading, containers before what they hold. */
export function* walkBlocks(blocks: readonly ArticleBlock[]): Generator<ArticleBlock> {
  for (const block of blocks) {
    yield block
    if (!isText(block) && block.children) yield* walkBlocks(block.children)
  }
}
