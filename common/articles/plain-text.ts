/*
 * Flattens a block tree into a string and counts its visible characters. Paragraphs and rows end
 * in a blank line and cells in a tab; pictures add nothing.
 */
import { codePointLength } from '../checks.ts'
import { type ArticleBlock, type ArticleTag, isText } from './blocks.ts'

const paragraphs: readonly ArticleTag[] = ['p', 'h1', 'h2', 'h3', 'li', 'blockquote', 'pre', 'section', 'tr']

function endOf(tag: ArticleTag): string {
  if (paragraphs.includes(tag)) return '\n\n'
  return tag === 'td' || tag === 'th' ? '\t' : ''
}

function textOf(block: ArticleBlock): string {
  if (isText(block)) return block.text
  if (block.tag === 'img') return ''
  if (block.tag === 'br') return '\n'
  // The ends of nested blocks add up: a paragraph inside a quote is followed by four line breaks.
  return (block.children ?? []).map(textOf).join('') + endOf(block.tag)
}

export const plainText = (blocks: readonly ArticleBlock[]) => blocks.map(textOf).join('').trim()

/** The word count of an article, everywhere: what a reader sees, without white space. */
export const visibleChars = (blocks: readonly ArticleBlock[]) => codePointLength(plainText(blocks).replace(/\s/g, ''))
