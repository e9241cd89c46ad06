import { isFilledText, isRecord, isWhole } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import { type ArticleBlock, isText, visibleChars, walkBlocks } from '../blocks.ts'
import type { MediaPlanEntry } from '../tasks.ts'

export const MAX_ARTICLE_IMAGES = 6

const ratios = ['16:9', '4:3', '1:1', '3:4']
const numerals = '一二三四五六'

/** The number of pictures that the instruction asks for; null if it names none from 1 to 6. */
export function requestedImageCount(instruction: string): number | null {
  const count = /(?:配|插入|生成|加|放|需要)上?\s*([1-6一二三四五六])\s*张/.exec(instruction)?.[1]
  if (!count) return null
  return numerals.includes(count) ? numerals.indexOf(count) + 1 : Number(count)
}

/** The number of pictures for an article whose model planned none. */
export function imageBudget(instruction: string, blocks: readonly ArticleBlock[]): number {
  const length = visibleChars(blocks)
  return requestedImageCount(instruction) ?? (length < 700 ? 1 : length < 1400 ? 2 : 3)
}

/** A picture may not follow another picture or a rule, nor separate a heading from its text. */
const mayPrecede = (block: ArticleBlock) => isText(block) || !['img', 'hr', 'h2', 'h3'].includes(block.tag)

type PlanOptions = { limit?: number; required?: boolean; count?: number | null }

/** Validates the model's media plan and sorts it by position. */
export function validateMediaPlan(
  value: unknown,
  blocks: readonly ArticleBlock[],
  { limit = MAX_ARTICLE_IMAGES, required = false, count = null }: PlanOptions = {},
): MediaPlanEntry[] {
  if ((value === undefined || value === null) && !required) return []
  if (!Array.isArray(value) || value.length === 0 || value.length > limit)
    throw new Failure(`请安排1至${limit}张与段落内容对应的配图`)
  if (count && value.length !== count) throw new Failure(`本次需安排${count}张配图`)
  const taken = new Set<number>()
  const plan = value.map((entry): MediaPlanEntry => {
    const { afterBlock, prompt, alt, ratio = '16:9' } = isRecord(entry) ? entry : {}
    const known = ratios.find(name => name === ratio)
    const anchor = isWhole(afterBlock) ? blocks[afterBlock] : undefined
    if (
      !isWhole(afterBlock) ||
      !anchor ||
      !mayPrecede(anchor) ||
      taken.has(afterBlock) ||
      !isFilledText(prompt, 1200) ||
      prompt.trim().length < 10 ||
      !isFilledText(alt, 200) ||
      !known
    )
      throw new Failure('配图方案需包含有效且不同的段落位置、画面描述和比例')
    taken.add(afterBlock)
    return { afterBlock, prompt: prompt.trim(), alt: alt.trim(), ratio: known }
  })
  return plan.sort((a, b) => a.afterBlock - b.afterBlock)
}

const lettersOf = (block: ArticleBlock) =>
  [...walkBlocks([block])].map(node => (isText(node) ? node.text : '')).join('')

/** Spreads pictures evenly over an article whose model planned none. */
export function fallbackMediaPlan(
  { title, blocks }: { title: string; blocks: readonly ArticleBlock[] },
  instruction: string,
): MediaPlanEntry[] {
  const places = blocks
    .map((block, afterBlock) => ({ afterBlock, text: mayPrecede(block) ? lettersOf(block) : '' }))
    .filter(({ text }) => text.trim() !== '')
  const count = Math.min(imageBudget(instruction, blocks), places.length)
  return Array.from({ length: count }, (_, index) => {
    const at = Math.min(places.length - 1, Math.floor(((index + 0.7) * places.length) / count))
    const { afterBlock, text } = places[at] ?? { afterBlock: 0, text: '' }
    return {
      afterBlock,
      ratio: '16:9',
      alt: text.slice(0, 100),
      prompt:
        `为公众号文章「${title}」中的这一部分设计编辑插图：${text.slice(0, 700)}。` +
        '以具体场景或视觉隐喻表达该段观点，主体、构图和配色统一，不出现标题、标志或广告文字。',
    }
  })
}

type PlacedItem = { spec: Pick<MediaPlanEntry, 'afterBlock'>; image?: { src: string; alt: string } | null }

/** Inserts each finished picture after its block. `blocks` must be the text without pictures. */
export const placeMedia = (blocks: readonly ArticleBlock[], items: readonly PlacedItem[]): ArticleBlock[] =>
  blocks.flatMap((block, index) => [
    block,
    ...items.flatMap(({ spec, image }): ArticleBlock[] =>
      image && spec.afterBlock === index ? [{ tag: 'img', src: image.src, alt: image.alt }] : [],
    ),
  ])

/** The part of the instruction that asks the model for a media plan. */
export const mediaPlanContract = (limit: number) =>
  [
    `同时返回mediaPlan数组，安排1至${limit}张配图，每项格式`,
    '{"afterBlock":0,"prompt":"结合相邻段落的具体画面、构图、配色与风格，不超过1000字","alt":"简短画面说明","ratio":"16:9"}。',
    'afterBlock是本次最终blocks数组从0开始的下标，图片将插在该段后；位置分散且不同，不全部放文末，不在标题和紧接的正文之间插图。',
    '遵守用户明确的图片数量；没有指定时按文章信息密度安排。配图之间风格统一、内容不同，分别表达相邻段落，不重复封面。',
    '优先16:9横图，按内容可用4:3、1:1或3:4；不画无依据的数据图，不输出图片URL。只安排方案，程序会逐张生成。',
  ].join('')
