/*
 * Guards the content of an article while its layout or its wording changes. `sameText` compares
 * signatures that ignore white space and styling, while `protectExpression` compares the blocks
 * themselves and throws at the first breach. Neither alters its input.
 */
import { isRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import { type ArticleBlock, type ArticleTag, isText, plainText, walkBlocks } from '../blocks.ts'

const bare = (text: string) => text.replace(/\s/g, '')

const paragraphs: readonly ArticleTag[] = ['p', 'h1', 'h2', 'h3', 'li', 'blockquote', 'pre', 'td', 'th']
const holders: readonly ArticleTag[] = ['p', 'h1', 'h2', 'h3', 'li', 'blockquote', 'pre', 'section', 'ul', 'ol']

const isHolder = (block: ArticleBlock) => !isText(block) && holders.includes(block.tag)

/** The text of every innermost paragraph. */
function paragraphsOf(blocks: readonly ArticleBlock[]): string[] {
  return blocks.flatMap(block => {
    if (isText(block)) return []
    const { tag, children = [] } = block
    // A quote that holds two paragraphs yields these two, so wrapping paragraphs in a quote or
    // section makes no difference. Text directly beside a nested holder is left out here, but
    // `signature` still compares it within the whole text.
    return paragraphs.includes(tag) && !children.some(isHolder) ? [bare(plainText([block]))] : paragraphsOf(children)
  })
}

/** Pictures and links, each with its character offset. */
function marksOf(blocks: readonly ArticleBlock[]): unknown[] {
  const marks: unknown[] = []
  let offset = 0
  for (const block of walkBlocks(blocks)) {
    // Counted without white space, so new spacing moves no mark: a picture after "你 好" has offset
    // 2.
    if (isText(block)) offset += bare(block.text).length
    else if (block.tag === 'img') marks.push(['img', offset, block.src, block.alt ?? ''])
    else if (block.tag === 'a') marks.push(['a', offset, block.href, plainText(block.children ?? [])])
  }
  return marks
}

const signature = (blocks: readonly ArticleBlock[]) =>
  JSON.stringify([bare(plainText(blocks)), marksOf(blocks), paragraphsOf(blocks)])

/** Whether two texts differ in nothing but their layout: same words, paragraphs, pictures and links. */
export const sameText = (a: readonly ArticleBlock[], b: readonly ArticleBlock[]) => signature(a) === signature(b)

type Text = { title: string; blocks: readonly ArticleBlock[] }
type Scope = { editScope?: string; blockIds?: readonly string[] }

const exact = (value: unknown, wordless = false) =>
  JSON.stringify(value, (key, member: unknown) => {
    // Blanks the words at every depth, which leaves tags, styles, links and pictures to compare.
    if (wordless && key === 'text') return ''
    // Sorted keys make two blocks equal even if their members were written in a different order.
    return isRecord(member) ? Object.fromEntries(Object.entries(member).sort(([a], [b]) => (a < b ? -1 : 1))) : member
  })

/**
 * Longer units come first because the first alternative that fits wins: with 万 ahead of 万元, "3万元"
 * would count as "3万".
 */
const units = '万元|亿元|元|年|月|日|天|小时|分钟|次|倍|个|篇'
/** Numbers with their units, and quotations. */
const facts = new RegExp(
  `[+\\-−]?\\d+(?:[.,]\\d+)*(?:\\s*(?:[%％]|${units}|万|亿))?` +
    `|[零一二两三四五六七八九十百千万亿]+(?:${units})` +
    '|[“「『][^”」』\\r\\n]+[”」』]',
  'g',
)
/**
 * These often serve as a mere article, so a rewrite may add or drop them; "两个" still counts as a
 * fact.
 */
const phrases = ['一个', '一次', '一篇']

/**
 * Sorting lets facts change places within a block, but each must occur as often as before:
 * "3天涨了20%" gives "20%" and "3天".
 */
const factsOf = (block: ArticleBlock | undefined) =>
  (plainText(block ? [block] : []).match(facts) ?? [])
    .filter(fact => !phrases.includes(fact))
    .sort()
    .join('\n')

/** Throws if a rewrite changed more than the wording: structure, pictures, numbers, dates or quotations. */
export function protectExpression(source: Text, candidate: Text, { editScope, blockIds = [] }: Scope = {}): void {
  // Must come first: equal structure means equally many blocks, so the checks below can pair them
  // by index.
  if (exact(source.blocks, true) !== exact(candidate.blocks, true))
    throw new Failure('改写改变了段落、图片、链接或样式，原稿已保留')
  const changed = source.blocks.flatMap((block, index) =>
    exact(block) === exact(candidate.blocks[index]) ? [] : [`block-${index}`],
  )
  if (editScope === 'block_ids' && changed.some(id => !blockIds.includes(id)))
    throw new Failure('改写改变了未选中的段落，原稿已保留')
  if (editScope === 'title_only' && changed.length > 0) throw new Failure('本次只允许修改标题，原稿已保留')
  // A source without a title accepts whatever title the rewrite brings.
  if (source.title && candidate.title !== source.title) throw new Failure('改写改变了原文标题，原稿已保留')
  if (source.blocks.some((block, index) => factsOf(block) !== factsOf(candidate.blocks[index])))
    throw new Failure('改写改变了数字、日期或引文，原稿已保留')
}
