import { isRecord, type PlainRecord } from '../checks.ts'
import { type ArticleBlock, type ArticleElement, type ArticleTag, articleTags } from './blocks.ts'
import { storedPicture } from './stored-pictures.ts'
import { type BlockVariant, blockVariants } from './themes/records.ts'

/** Characters of a whole data URL: about 2 MB of picture. */
export const MOST_PICTURE = 2_800_000

const pictureStart = /^data:image\/(?:png|jpeg|webp|gif);base64,/

/** Checked in two steps: a single pattern overflows the regex engine's stack on megabytes of base64. */
function isPictureData(value: string): boolean {
  const start = pictureStart.exec(value)?.[0].length ?? value.length
  return value.length <= MOST_PICTURE && start < value.length && !/[^A-Za-z0-9+/=]/.test(value.slice(start))
}

/** The normalised HTTPS URL, or an empty text if an article may not hold it. `image` allows data URLs, too. */
export function safeUrl(value: unknown, image = false): string {
  if (typeof value !== 'string') return ''
  if (image && isPictureData(value)) return value
  // A refused data URL can be megabytes long: it isn't worth parsing.
  if (/^data:/i.test(value) || !URL.canParse(value)) return ''
  const url = new URL(value)
  return url.protocol === 'https:' && !url.username && !url.password ? url.href : ''
}

const MOST_BLOCKS = 2000
const MOST_NODES = 15_000
const MOST_DEPTH = 20
const MOST_TEXT = 300_000
/** Length of the body's JSON. */
const MOST_SIZE = 8_000_000
const MOST_ALT = 200

const colour = /^(?:#[0-9a-f]{3,8}|rgba?\([\d., %]+\)|transparent|black|white)$/i
const styles = new Map<string, RegExp>([
  ['color', colour],
  ['background-color', colour],
  ['text-align', /^(?:left|center|right|justify)$/],
  ['font-size', /^(?:[12]\d|3[0-6])px$/],
  ['text-decoration', /^(?:underline|line-through|none)$/],
  ['font-weight', /^(?:bold|normal|400|600|700)$/],
  ['font-style', /^(?:italic|normal)$/],
  ['padding-left', /^(?:\d{1,2}|0\d\d|1[0-8]\d|19[0-2])px$/],
])

/** The CSS properties that an article may use. */
export const styleNames: readonly string[] = [...styles.keys()]

/** How much of the article's limits the checked blocks use up. */
type Tally = { nodes: number; text: number }

/** A validated top-level block with its share of the limits, so that an unchanged block needn't be validated again. */
export type CheckedBlock = Tally & { block: ArticleBlock; size: number }

function take(tally: Tally, nodes: number, text: number): void {
  tally.nodes += nodes
  if (tally.nodes > MOST_NODES) throw new Error('文章结构过于复杂')
  tally.text += text
  if (tally.text > MOST_TEXT) throw new Error('文章内容过长')
}

/** Pictures are long and need no escaping, so only their length is added. */
function sizeOf(block: ArticleBlock): number {
  let pictures = 0
  const rest = JSON.stringify(block, (key, value) => {
    if (key !== 'src' || typeof value !== 'string' || !value.startsWith('data:')) return value
    pictures += value.length
    return ''
  })
  return rest.length + pictures
}

function styleOf(value: unknown): Record<string, string> | undefined {
  if (!isRecord(value)) return undefined
  const kept = Object.entries(value).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string' && styles.get(entry[0])?.test(entry[1]) === true,
  )
  return kept.length > 0 ? Object.fromEntries(kept) : undefined
}

const isTag = (value: unknown): value is ArticleTag => articleTags.some(tag => tag === value)
const isVariant = (value: unknown): value is BlockVariant => blockVariants.some(variant => variant === value)

/** Returns the picture for a source, or an empty text to refuse it. */
type FindPicture = (src: unknown) => string
const checkedHere: FindPicture = src => safeUrl(src, true)

function pictureOf(node: PlainRecord, find: FindPicture): Pick<ArticleElement, 'src' | 'alt'> {
  const src = find(node.src)
  if (!src) throw new Error('图片格式无效')
  return { src, alt: String(node.alt ?? '').slice(0, MOST_ALT) }
}

function linkOf(node: PlainRecord): Pick<ArticleElement, 'href'> {
  const href = safeUrl(node.href)
  if (!href) throw new Error('链接格式无效，请使用 HTTPS 链接')
  return { href }
}

function normalise(node: unknown, depth: number, tally: Tally, find: FindPicture): ArticleBlock {
  take(tally, 1, 0)
  if (depth > MOST_DEPTH || !isRecord(node)) throw new Error('文章结构过于复杂')
  const { tag, text, variant, children } = node
  if (typeof text === 'string' && !tag) {
    take(tally, 0, text.length)
    return { text }
  }
  if (!isTag(tag)) throw new Error('文章包含不支持的格式')
  if (variant !== undefined && !isVariant(variant)) throw new Error('文章区块样式无效')
  const element: ArticleElement = {
    tag,
    ...(variant && { variant }),
    ...(tag === 'a' && linkOf(node)),
    ...(tag === 'img' && pictureOf(node, find)),
  }
  const style = styleOf(node.style)
  if (style) element.style = style
  if (children !== undefined) {
    if (!Array.isArray(children)) throw new Error('文章格式无效')
    element.children = children.map(child => normalise(child, depth + 1, tally, find))
  }
  return element
}

/**
 * Validates one top-level block and adds it to `tally`. A caller that has already checked the pictures passes `find`,
 * because checking megabytes again would slow down typing.
 */
export function checkBlock(input: unknown, tally: Tally, find = checkedHere): CheckedBlock {
  const { nodes, text } = tally
  const block = normalise(input, 0, tally, find)
  return { block, nodes: tally.nodes - nodes, text: tally.text - text, size: sizeOf(block) }
}

/** Adds a block that was validated before to the tally. */
export function countBlock(checked: CheckedBlock, tally: Tally): CheckedBlock {
  take(tally, checked.nodes, checked.text)
  return checked
}

export function checkLength(blocks: number): void {
  if (blocks > MOST_BLOCKS) throw new Error('文章内容格式无效')
}

/** The whole body, unless it is too large. */
export function joinChecked(checked: readonly CheckedBlock[]): ArticleBlock[] {
  const commas = Math.max(0, checked.length - 1)
  if (checked.reduce((sum, { size }) => sum + size, 2 + commas) > MOST_SIZE)
    throw new Error('文章图片过大，请压缩后插入')
  return checked.map(({ block }) => block)
}

/**
 * Validates and normalises an article's body; throws with a message for the user. All articles pass through here, so
 * later code never meets scripts, unknown markup or unsafe URLs. `stored`: the pictures that the body may refer to by
 * index.
 */
export function validateBlocks(input: unknown, stored: readonly string[] = []): ArticleBlock[] {
  if (!Array.isArray(input)) throw new Error('文章内容格式无效')
  checkLength(input.length)
  const tally = { nodes: 0, text: 0 }
  const find: FindPicture = src => storedPicture(src, stored) ?? checkedHere(src)
  return joinChecked(input.map(node => checkBlock(node, tally, find)))
}
