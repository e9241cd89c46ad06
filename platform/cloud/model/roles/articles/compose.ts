/*
 * Composes articles from ready-written passages, as blocks that suit a theme. `newArticle` picks
 * the text that matches the subject and tries ever shorter versions until one fits the limit;
 * `bodyOf` decides what each length contains, and `passageBlocks` turns a passage into headings,
 * paragraphs, quotes and lists with the subject's values filled in. `withPlaces` works on finished
 * blocks and makes room for pictures.
 */
import { type ArticleBlock, type ArticleTag, isText, plainText, visibleChars } from '#common/articles/blocks.ts'
import type { BlockVariant } from '#common/articles/themes/index.ts'
import { fill, type Subject } from './order.ts'
import { type Passage, type Written, written } from './written.ts'

export const element = (tag: ArticleTag, ...children: ArticleBlock[]): ArticleBlock => ({ tag, children })

/** A text with its `**` marks as bold. */
const inline = (text: string): ArticleBlock[] =>
  text
    .split('**')
    .map((part, at): ArticleBlock => (at % 2 ? element('strong', { text: part }) : { text: part }))
    .filter(part => !isText(part) || part.text !== '')

/**
 * Parts at odd places stand between two marks: “a**b**c” gives a, bold b and c. Empty parts are
 * left out, as when a text begins with a mark.
 */
export const paragraph = (text: string) => element('p', ...inline(text))

/** The plainest theme. */
export const MINIMAL = 20

/** A block with a variant; the plainest theme has no variants. */
export const special = (theme: number, variant: BlockVariant, ...children: ArticleBlock[]): ArticleBlock[] =>
  theme === MINIMAL ? children : [{ tag: 'section', variant, children }]

/**
 * `full` adds the passage's further paragraphs, and `heading` is h3 when the passage stands within
 * another article's chapter.
 */
type Shape = { theme: number; heading?: 'h2' | 'h3'; full?: boolean }

export function passageBlocks(
  { heading, parts, more }: Passage,
  values: Subject,
  { theme, heading: tag = 'h2', full = true }: Shape,
): ArticleBlock[] {
  const words = (text: string) => paragraph(fill(text, values))
  return [
    element(tag, { text: fill(heading, values) }),
    ...parts.flatMap((part): ArticleBlock[] => {
      if (typeof part === 'string') return [words(part)]
      if ('quote' in part) return [element('blockquote', words(part.quote))]
      if ('callout' in part) return special(theme, 'callout', words(part.callout))
      const rows = part.list.map(row => element('li', words(row)))
      return [element(part.ordered ? 'ol' : 'ul', ...rows)]
    }),
    ...(full ? more.map(words) : []),
  ]
}

/** Blocks that are typical of some themes and need no facts. */
function themed(theme: number, passages: readonly Passage[], values: Subject): ArticleBlock[] {
  if (passages.length < 2) return []
  if (theme === 14) return special(theme, 'formula', paragraph(fill('先问清楚 + 小份试过 + 记下结果', values)))
  if (theme !== 17) return []
  const cards = passages
    .slice(0, 3)
    .map(({ heading }, at) => element('section', paragraph(`PART 0${at + 1}`), paragraph(fill(heading, values))))
  return special(theme, 'navigation', ...cards)
}

/**
 * The first match wins, so the order of `written` matters; its last entry serves subjects that
 * match none and makes an empty list impossible.
 */
const suiting = (subject: string): Written =>
  written.find(({ about }) => about.test(subject)) ?? (written.at(-1) as Written)

/** The beginning of a text, up to a whole sentence or clause. */
export function shortened(text: string, most: number): string {
  const parts = text.match(/[^，。！？；]+[，。！？；]?/g) ?? []
  let kept = ''
  for (const part of parts) {
    // Spreading counts whole code points, so an emoji outside the basic plane counts as one.
    if ([...kept, ...part].length > most) break
    kept += part
  }
  // With at most 6 characters, “今天开门，欢迎光临。” becomes “今天开门。”: the second clause would make 10, and
  // the comma left at the end turns into a full stop. If even the first clause is too long, the
  // text is cut within it.
  return kept ? kept.replace(/[，；]$/, '。') : [...text].slice(0, most).join('')
}

/**
 * The text of an article, growing with `steps`: first the passages of the best matching article, then additions to
 * each, then other articles' passages as further chapters.
 */
function bodyOf(own: Written, steps: number, values: Subject, theme: number): ArticleBlock[] {
  const { length } = own.passages
  const others = written.filter(other => other !== own)
  // The own passages take `length` steps and their additions as many again; what remains goes to
  // other articles. With 3 own passages, 4 steps give all three and the additions to the first,
  // and 7 steps add one foreign passage.
  let left = steps - 2 * length
  return [
    ...own.passages
      .slice(0, steps)
      .flatMap((passage, at) => passageBlocks(passage, values, { theme, full: at < steps - length })),
    ...others.flatMap(({ chapter, passages }) => {
      const chosen = passages.slice(0, Math.max(0, left))
      // Subtracts all passages of the article, even if fewer were chosen; `left` is then zero or
      // less, and the later articles get none.
      left -= passages.length
      const told = chosen.flatMap(passage => passageBlocks(passage, values, { theme, heading: 'h3' }))
      return told.length ? [element('h2', { text: chapter }), ...told] : []
    }),
  ]
}

/** Writes the longest article that stays a tenth below its limit. */
export function newArticle(values: Subject, theme: number, limit: number): { title: string; blocks: ArticleBlock[] } {
  const own = suiting(values.subject)
  const most = Math.max(1, Math.floor(limit * 0.9))
  const [lead, close] = [fill(own.lead, values), fill(own.close, values)]
  const title = values.title || `${values.subject}：${own.promise}`
  // The own passages count twice, once for themselves and once for their additions, which matches
  // the steps in `bodyOf`.
  const all = own.passages.length + written.flatMap(({ passages }) => passages).length
  // Goes down from the longest version, so the first that fits is the longest. A limit of 1,000
  // allows 900 characters; the title isn't counted. At 0 steps just the frame of lead and ending
  // remains, and if that is still too long, a shortened lead is the whole article.
  for (let steps = all; steps >= 0; steps--) {
    const blocks = [
      ...special(theme, 'lead', paragraph(lead)),
      ...themed(theme, own.passages.slice(0, steps), values),
      ...bodyOf(own, steps, values, theme),
      ...special(theme, 'outro', paragraph(close)),
      ...(theme === 13 ? special(theme, 'cta', paragraph(`来${values.shop}看看`)) : []),
    ]
    if (visibleChars(blocks) <= most) return { title, blocks }
  }
  return { title, blocks: [paragraph(shortened(lead, most))] }
}

/** Whether a picture may follow the block. */
export const mayPrecede = (block: ArticleBlock) =>
  !isText(block) && !['img', 'hr', 'h1', 'h2', 'h3'].includes(block.tag) && plainText([block]) !== ''

const clausesOf = (block: ArticleBlock) => plainText([block]).match(/[^，。！？；\n]+[，。！？；]?/g) ?? []

/** Splits paragraphs until at least `count` blocks can be followed by a picture. */
export function withPlaces(blocks: readonly ArticleBlock[], count: number): ArticleBlock[] {
  const parts = [...blocks]
  while (parts.filter(mayPrecede).length < count) {
    const [longest] = parts.filter(mayPrecede).toSorted((a, b) => clausesOf(b).length - clausesOf(a).length)
    const clauses = longest ? clausesOf(longest) : []
    // Single clauses can't be split, so the result may offer fewer places than asked for.
    if (!longest || clauses.length < 2) break
    // Five clauses become three and two. The halves are new paragraphs of plain text, so bold
    // marks within the block are lost.
    const half = Math.ceil(clauses.length / 2)
    const halves = [clauses.slice(0, half), clauses.slice(half)].map(each =>
      paragraph(each.join('').replace(/[，；]$/, '。')),
    )
    parts.splice(parts.indexOf(longest), 1, ...halves)
  }
  return parts
}
