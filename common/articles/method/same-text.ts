import { type ArticleBlock, type ArticleTag, isText, walkBlocks } from '../blocks.ts'
import { plainText } from '../plain-text.ts'

const bare = (text: string) => text.replace(/\s/g, '')

const paragraphs: readonly ArticleTag[] = ['p', 'h1', 'h2', 'h3', 'li', 'blockquote', 'pre', 'td', 'th']
const holders: readonly ArticleTag[] = ['p', 'h1', 'h2', 'h3', 'li', 'blockquote', 'pre', 'section', 'ul', 'ol']

const isHolder = (block: ArticleBlock) => !isText(block) && holders.includes(block.tag)

/** The text of every innermost paragraph. */
function paragraphsOf(blocks: readonly ArticleBlock[]): string[] {
  return blocks.flatMap(block => {
    if (isText(block)) return []
    const { tag, children = [] } = block
    return paragraphs.includes(tag) && !children.some(isHolder) ? [bare(plainText([block]))] : paragraphsOf(children)
  })
}

/** Pictures and links, each with the number of characters before it. */
function marksOf(blocks: readonly ArticleBlock[]): unknown[] {
  const marks: unknown[] = []
  let offset = 0
  for (const block of walkBlocks(blocks)) {
    if (isText(block)) offset += bare(block.text).length
    else if (block.tag === 'img') marks.push(['img', offset, block.src, block.alt ?? ''])
    else if (block.tag === 'a') marks.push(['a', offset, block.href, plainText(block.children ?? [])])
  }
  return marks
}

const signature = (blocks: readonly ArticleBlock[]) =>
  JSON.stringify([bare(plainText(blocks)), marksOf(blocks), paragraphsOf(blocks)])

/** Whether only the look differs: the same words in the same paragraphs, pictures and links at the same places. */
export const sameText = (a: readonly ArticleBlock[], b: readonly ArticleBlock[]) => signature(a) === signature(b)
