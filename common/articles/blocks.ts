import { codePointLength } from '../checks.ts'
import type { BlockVariant } from './themes/records.ts'

export const articleTags = [
  ...['section', 'blockquote', 'pre', 'table', 'thead', 'tbody', 'tr', 'th', 'td', 'p', 'h1', 'h2', 'h3', 'ul', 'ol'],
  ...['li', 'strong', 'b', 'em', 'i', 'u', 's', 'span', 'code', 'a', 'img', 'hr', 'br'],
] as const

export type ArticleTag = (typeof articleTags)[number]

export type TextLeaf = { text: string }

export type ArticleElement = {
  tag: ArticleTag
  variant?: BlockVariant
  /** Links only: their HTTPS URL. */
  href?: string
  /** Pictures only: an HTTPS URL or a data URL. */
  src?: string
  alt?: string
  style?: Record<string, string>
  children?: ArticleBlock[]
}

/** A node of an article: text, or an element with an allowed tag. An article's body is a list of them. */
export type ArticleBlock = TextLeaf | ArticleElement

export const isText = (block: ArticleBlock): block is TextLeaf => 'text' in block

/** Every node in reading order, parents before their children. */
export function* walkBlocks(blocks: readonly ArticleBlock[]): Generator<ArticleBlock> {
  for (const block of blocks) {
    yield block
    if (!isText(block) && block.children) yield* walkBlocks(block.children)
  }
}

const seenWithoutText: readonly ArticleTag[] = ['img', 'hr', 'table']

/** Whether the article shows nothing: a text that was deleted leaves a line with the format of its beginning. */
export const isBlank = (blocks: readonly ArticleBlock[]): boolean =>
  blocks.every(block =>
    isText(block) ? !block.text.trim() : !seenWithoutText.includes(block.tag) && isBlank(block.children ?? []),
  )

const paragraphs: readonly ArticleTag[] = ['p', 'h1', 'h2', 'h3', 'li', 'blockquote', 'pre', 'section', 'tr']

function endOf(tag: ArticleTag): string {
  if (paragraphs.includes(tag)) return '\n\n'
  return tag === 'td' || tag === 'th' ? '\t' : ''
}

function textOf(block: ArticleBlock): string {
  if (isText(block)) return block.text
  if (block.tag === 'img') return ''
  if (block.tag === 'br') return '\n'
  return (block.children ?? []).map(textOf).join('') + endOf(block.tag)
}

/** The article as text: paragraphs are separated by empty lines, table cells by tabs. */
export const plainText = (blocks: readonly ArticleBlock[]) => blocks.map(textOf).join('').trim()

/** The word count that every screen shows: characters without white space. */
export const visibleChars = (blocks: readonly ArticleBlock[]) => codePointLength(plainText(blocks).replace(/\s/g, ''))
