/*
 * Changes the blocks of an existing article: shortens it, extends it, edits chosen blocks or lays
 * it out again. Nothing is composed freely; new text comes from fixed sentences and stored
 * passages that the article does not contain yet. A wish decides only between shorter and longer,
 * and a longer revision ends in the same step as continuing an article. Several helpers write into
 * the text leaves, so a caller that must keep its input has to copy it first. Length is counted in
 * visible characters, with a tenth of the limit held back where whole articles are fitted.
 */
import {
  type ArticleBlock,
  type ArticleElement,
  isText,
  plainText,
  type TextLeaf,
  visibleChars,
  walkBlocks,
} from '#common/articles/blocks.ts'
import { MINIMAL, passageBlocks, shortened } from './compose.ts'
import { plainBlocks } from './expression.ts'
import { fill, type Subject } from './order.ts'
import { written } from './written.ts'

/**
 * A wish that matches none of these words is treated as one for more text, even if it asks for
 * something else, such as another tone.
 */
const isShorter = (wish: string) => /短一?[点些]|改短|更短|精简|缩短|删减|简洁|压缩|少一?[点些]/.test(wish)

/** Sentences that can follow any advice. */
const additions = [
  '先从最小的一步试起，顺手了再往下做。',
  '拿不准的时候，先停一停，看清楚再动手。',
  '不用一次做完，分两天也来得及。',
  '做完回头看一眼，哪里省了事，下次就照着来。',
  '家里人一起做，会比一个人快得多。',
]
const openings = ['先把要紧的说在前面。', '这件事其实不难，难在开头。', '换个顺序讲，会更清楚。']

/**
 * Picks the first sentence that the text does not contain. When all are used it returns an empty
 * string, so the callers add nothing.
 */
const fresh = (sentences: readonly string[], blocks: readonly ArticleBlock[]) => {
  const text = plainText(blocks)
  return sentences.find(sentence => !text.includes(sentence)) ?? ''
}

const isElement = (block: ArticleBlock, ...tags: string[]): block is ArticleElement =>
  !isText(block) && tags.includes(block.tag)
/**
 * Callers assign to these leaves, so they must be the nodes of the tree and not copies. Blank
 * leaves are left out.
 */
const leavesOf = (block: ArticleBlock) =>
  [...walkBlocks([block])].filter((node): node is TextLeaf => isText(node) && node.text.trim() !== '')
const holdsPicture = (block: ArticleBlock) => [...walkBlocks([block])].some(node => isElement(node, 'img'))

/** Shortens longer texts by about a third, in whole sentences. */
function shorten(block: ArticleBlock): void {
  // A text of 30 characters gets a target of 20, as 19.5 is rounded up. Texts of up to 24 stay
  // whole.
  for (const leaf of leavesOf(block))
    if (leaf.text.length > 24) leaf.text = shortened(leaf.text, Math.ceil(leaf.text.length * 0.65))
}

/** Drops text from the end until the limit is met. Pictures always stay. */
function withinLimit(blocks: ArticleBlock[], limit: number): ArticleBlock[] {
  // A limit of 1000 leaves room for 900 characters; the target is at least 1.
  const most = Math.max(1, Math.floor(limit * 0.9))
  const kept = [...blocks]
  while (visibleChars(kept) > most) {
    const last = kept.findLastIndex(block => !holdsPicture(block) && plainText([block]) !== '')
    const others = kept.filter((_, at) => at !== last)
    // Stops when no droppable block is left or when the removal would leave no visible text at
    // all.
    if (last < 0 || visibleChars(others) === 0) break
    kept.splice(last, 1)
  }
  // If the text is still too long, its first leaf is cut as a last resort.
  const [only] = kept.flatMap(leavesOf)
  if (only && visibleChars(kept) > most) only.text = shortened(only.text, most)
  return kept
}

/** Revises the article by the wish: shorter, or longer. Pictures keep their places in the text. */
export function revised(
  article: readonly ArticleBlock[],
  wish: string,
  values: Subject,
  theme: number,
  limit: number,
): ArticleBlock[] {
  const blocks = plainBlocks(article)
  if (isShorter(wish)) {
    blocks.forEach(shorten)
    // If shortening changed nothing, the present length becomes the limit. 200 characters must
    // then fit into 180, so something goes and the wish has an effect.
    const isSame = plainText(blocks) === plainText(article)
    return withinLimit(blocks, isSame ? visibleChars(blocks) : limit)
  }
  const first = blocks.flatMap(block => (isElement(block, 'p', 'section') ? leavesOf(block) : []))[0]
  // Done before the passage is added, so the opening counts towards the limit.
  if (first) first.text = fresh(openings, blocks) + first.text
  return continued(blocks, values, theme, limit)
}

/** Adds a passage to the article, before its closing block if it has one. */
export function continued(
  article: readonly ArticleBlock[],
  values: Subject,
  theme: number,
  limit: number,
): ArticleBlock[] {
  const text = plainText(article)
  // A passage counts as used when its filled-in heading occurs anywhere in the text.
  const passage = written
    .flatMap(({ passages }) => passages)
    .find(({ heading }) => !text.includes(fill(heading, values)))
  const end = article.at(-1)
  // An empty article has no last block, and the passage goes to position 0.
  const at = end && !isText(end) && end.variant === 'outro' ? article.length - 1 : article.length
  const added = passage ? passageBlocks(passage, values, { theme }) : []
  const longer = article.toSpliced(at, 0, ...added)
  // A passage that does not fit is dropped whole, and the article without it is trimmed if needed.
  return visibleChars(longer) <= limit * 0.9 ? longer : withinLimit([...article], limit)
}

/** Revises only the blocks with these ids. */
export function revisedParts(
  article: readonly ArticleBlock[],
  ids: readonly string[],
  wish: string,
  limit: number,
): ArticleBlock[] {
  const blocks = structuredClone([...article])
  // Reserves 30 characters for each id: 500 characters and two ids need a limit of at least 560.
  // Otherwise the blocks are shortened whatever the wish says.
  const roomy = visibleChars(blocks) + ids.length * 30 <= limit
  for (const id of ids) {
    // The number is the block's index from 0. An id without a number, or past the end, selects no
    // block and is skipped.
    const at = Number(id.slice('block-'.length))
    const [block] = plainBlocks(blocks.slice(at, at + 1))
    const last = block && leavesOf(block).at(-1)
    if (!block || !last) continue
    // Headings switch: 先说 is put in front, or taken away if it is there. Other blocks get a
    // sentence at their end.
    if (isShorter(wish) || !roomy) shorten(block)
    else if (isElement(block, 'h1', 'h2', 'h3'))
      last.text = last.text.startsWith('先说') ? last.text.slice(2) : `先说${last.text}`
    else last.text += fresh(additions, blocks)
    // Stored before the next id, so that fresh() sees the sentence just added and picks another.
    blocks[at] = block
  }
  return blocks
}

const isPlain = (block: ArticleBlock): block is ArticleElement =>
  isElement(block, 'p') && !block.variant && !holdsPicture(block)

/** Makes the first words of a paragraph bold. */
function stress(block: ArticleElement): void {
  const [leaf, ...others] = block.children ?? []
  // Paragraphs with inner elements or several leaves stay as they are, so existing emphasis is not
  // lost.
  if (!leaf || !isText(leaf) || others.length) return
  // "先看水温，再放茶叶" gets 先看水温 in bold. A clause under three characters, or one that fills the
  // paragraph, gets no emphasis.
  const [start = ''] = /^[^，。！？；：]{3,16}/.exec(leaf.text) ?? []
  if (start && start.length < leaf.text.length)
    block.children = [{ tag: 'strong', children: [{ text: start }] }, { text: leaf.text.slice(start.length) }]
}

/** Lays the text out with a lead, a callout and emphasis; the plainest theme gets emphasis only. */
export function laidOut(article: readonly ArticleBlock[], theme: number): ArticleBlock[] {
  const blocks = structuredClone([...article])
  const plain = blocks.filter(isPlain)
  const has = (variant: string) => blocks.some(block => !isText(block) && block.variant === variant)
  const [first] = plain
  if (theme !== MINIMAL) {
    // The lead must open the text: a heading or other element before the paragraph prevents it, a
    // picture does not.
    if (first && first === blocks.find(block => !isText(block) && block.tag !== 'img') && !has('lead'))
      first.variant = 'lead'
    // The search starts at the second paragraph, so the lead cannot become the callout as well.
    // Without a word of advice the third is taken.
    const advice = plain.slice(1).find(block => /别|不要|记得|注意|先/.test(plainText([block]))) ?? plain[2]
    if (advice && !has('callout')) advice.variant = 'callout'
  }
  // Lead and callout now have a variant and drop out. Of the rest, the first, third, fifth and
  // seventh are chosen.
  plain
    .filter(({ variant }) => !variant)
    .filter((_, at) => at % 2 === 0)
    .slice(0, 4)
    .forEach(stress)
  return blocks
}
