import { codePointLength } from '#common/checks.ts'
import { bridges, endings, forbiddenWords, hookOpenings, middles, openings, structures } from '../catalog/phrases.ts'

const clausesOf = (copy: string) => copy.trim().split(/[，。！？,.!?\n]/)
const shortened = (clause = '') => Array.from(clause.trim()).slice(0, 20).join('')

/** A film's headline: the first clause that is longer than a greeting. */
export const writeHeadline = (speech: string) => shortened(clausesOf(speech).find(({ length }) => length > 4) ?? speech)

/** A title for a copy, with hashtags. */
export function writeTitle(copy: string): string {
  const headline = shortened(clausesOf(copy)[0])
  return `${headline || '今日新鲜'} #同城好店 #门店日常 #真实分享`
}

export const writePrompt = (wish: string) =>
  `${wish.trim().replace(/[。.]$/, '')}。镜头平稳推进，主体清晰居中，自然柔光，动作连贯，画面干净。`

/** Who a copy is written for: the shop's name if it may be used, and how many copies were written before. */
export type Speaker = { name?: string; round: number }

const [SHORTEST, LONGEST] = [120, 200]
const inTurn = (phrases: readonly string[], round: number) => phrases[round % phrases.length] ?? ''
const sentencesOf = (text: string) => text.match(/[^。！？!?\n]+[。！？!?”]*\n*/g)?.filter(each => each.trim()) ?? []
const asSentence = (words: string) =>
  words
    .trim()
    .replace(/[，、；：,;]$/, '')
    .replace(/[^。！？!?”]$/u, '$&。')

/** The beginning of a text, in whole sentences, or in whole clauses if the first sentence is too long. */
function beginningOf(whole: string, most: number): string {
  const text = whole.trim().slice(0, most * 2)
  const fitting = (parts: string[]) => parts.filter((_, at) => parts.slice(0, at + 1).join('').length < most).join('')
  const words = fitting(sentencesOf(text).map(asSentence)) || fitting(text.split(/(?<=[，；,;])/))
  return asSentence(words || text.slice(0, most - 1).replace(/[\ud800-\udbff]$/, ''))
}

type Frame = { opening: string; turn?: string; ending?: string }

/** Builds a copy of four short paragraphs around the user's words. */
function compose(words: string, { name, round }: Speaker, frame: Frame): string {
  const { opening, turn = '', ending = inTurn(endings, round) } = frame
  const shop = name ? `在${name.slice(0, 20)}这儿，这件事从来不含糊。` : ''
  const whole = (own: string, middle: string) => [opening, inTurn(bridges, round) + own, middle, ending].join('\n')
  let middle = shop + (turn || inTurn(middles, round))
  const own = beginningOf(words, LONGEST - whole('', middle).length)
  for (let more = 1; whole(own, middle).length < SHORTEST; more++) middle += inTurn(middles, round + more)
  return whole(own, middle)
}

/** A copy about `words`. The instructions may name a hook for its opening. */
export function writeCopy(words: string, instructions: string, speaker: Speaker): string {
  const hook = /^钩子创作：用“(.+?)”/.exec(instructions)?.[1] ?? ''
  return compose(words, speaker, { opening: hookOpenings[hook] ?? inTurn(openings, speaker.round) })
}

/** A copy from the content of another one, in a given structure or reworded. */
export function writeFromSource(source: string, structure: unknown, speaker: Speaker): string {
  const frame = structures.find(({ listed }) => listed.key === structure)
  return compose(source, speaker, frame ?? { opening: inTurn(openings, speaker.round) })
}

/** Revises a copy: adds the notes before its last sentence, or shortens it where they ask for that. */
export function reviseCopy(copy: string, notes: string, { round }: Speaker): string {
  const sentences = sentencesOf(copy.trim())
  const last = sentences.length > 1 ? (sentences.pop() ?? '') : ''
  const before = sentences.join('')
  if (notes.includes('缩短')) {
    // Cuts between clauses only. With a single clause before the last sentence, that sentence is dropped.
    const clause = before.search(/[，；,;。！？!?\n]|$/) + 2
    const shorter = beginningOf(before, Math.max(clause, before.length * 0.6))
    return clause >= before.trim().length ? shorter : `${shorter}\n${last}`.trim()
  }
  const lead = inTurn(['对了，还有一句要紧的：', '再多说一句：', '顺便告诉你：'], round)
  return [asSentence(before), lead + asSentence(notes), last].join('\n').trim()
}

/** A variant of a copy with another beginning and ending. */
export function writeVariant(copy: string, variant: number): string {
  const lines = copy.trim().split(/\n+/)
  const parts = lines.length > 3 ? lines.map(line => `${line}\n`) : sentencesOf(copy.trim())
  const matter = parts.length > 3 ? parts.slice(1, -1) : parts
  const another = (phrases: string[]) =>
    inTurn(
      phrases.filter(each => !copy.includes(each)),
      variant,
    )
  return [another(openings), asSentence(matter.join('')), another(endings)].join('\n').trim()
}

/** Exceptions: "第一次" and "第一，" are ordinals and "你最好" is advice, so they are no claims. */
const notAClaim = /(?<!第一(?=[次步天个口眼件时]))(?<!(?:^|[，。：；！？\n])第一(?=[，、]))(?<![你您]最好)/
const forbidden = new RegExp(`(${forbiddenWords.map(([word]) => word).join('|')})${notAClaim.source}`)

/** Finds forbidden advertising words in a copy, and replaces them. */
export function reviewCopy(copy: string) {
  const original_text = copy.trim()
  const pieces = original_text.split(forbidden).map((original, at) => ({
    original,
    rule: at % 2 ? forbiddenWords.find(([word]) => word === original) : undefined,
  }))
  const segments = pieces
    .filter(({ original }) => original)
    .map(({ original, rule }) => ({ original, replacement: rule?.[1] ?? original, changed: rule !== undefined }))
  const broken = new Set(pieces.flatMap(({ rule }) => (rule ? [rule] : [])))
  return {
    original_text,
    reviewed_text: segments.map(({ replacement }) => replacement).join(''),
    issues: [...broken].map(([original, replacement, risk, reason]) => ({ risk, original, reason, replacement })),
    change_count: segments.filter(({ changed }) => changed).length,
    segments,
  }
}

/** Lines that can follow a thought, selected by its words; the last entry suits everything. */
const continuations: readonly (readonly [about: RegExp, lines: readonly string[]])[] = [
  [
    /谢|感恩|顾客|客人|老客/,
    [
      '这些年\n谢谢你一直都在\n门常开着\n茶也温着',
      '话不会说\n就把每一单做好\n你常来\n我常在',
      '你记得这家小店\n我记得你的口味',
    ],
  ],
  [
    /累|难|坚持|苦|熬|努力/,
    [
      '难走的路\n走着走着就宽了\n别停\n天会亮的',
      '慢一点没关系\n心别散就好\n今天的辛苦\n明天会记得',
      '熬过的夜\n都会变成底气',
    ],
  ],
  [
    /生意|开店|赚钱|创业|品质|质量/,
    [
      '价钱会被忘记\n用心会被记得\n招牌是人做的\n不是灯做的',
      '不求一天卖完\n只求人人放心\n日子长了\n口碑就来了',
      '便宜是一时的\n放心是一辈子的',
    ],
  ],
  [
    /./s,
    [
      '话不多\n心意都在里面\n日子很长\n我们慢慢来',
      '小事做久了\n就成了大事',
      '认真过好今天\n就是最好的答案\n其余的\n交给时间',
    ],
  ],
]

const withoutEndMarks = (text: string) => text.replace(/[\s，。！？、,.!?；;：:]+$/u, '')

/** Writes the lines of a heartfelt video, on a topic or from a copy. */
export function writeHeartfelt(words: string, isRewrite: boolean, { round }: Speaker): string {
  const clauses = words.split(/[\n，。！？；,.!?;]+/u).flatMap(clause => withoutEndMarks(clause.trim()) || [])
  const wish = /^(?:我?想|请|帮我|写一?[篇段个条]?|关于|表达)+/u
  const own = (isRewrite ? clauses.slice(0, 2) : [clauses.join('').replace(wish, '')]).flatMap(clause => {
    const all = [...clause]
    // A long thought takes two lines.
    return all.length > 9 ? [all.slice(0, Math.ceil(all.length / 2)), all.slice(Math.ceil(all.length / 2))] : [all]
  })
  const lines = continuations.find(([about]) => about.test(words))?.[1] ?? []
  const beginning = own.slice(0, 2).map(line => line.slice(0, 12).join(''))
  return [...beginning, lines[round % lines.length]].join('\n')
}

type CoverSlot = { key: string; max_length: number; example: string }

/** Fillers for slots beyond the text's last clause. */
const stock = ['真实分享', '同城好店', '值得一看', '记得收藏']
const isGreeting = (clause: string) => /^(大家好|你好|您好|哈喽|家人们|朋友们)/.test(clause)

/** The whole words at the beginning that fit. */
function openingWords(clause: string, room: number): string {
  let taken = ''
  for (const { segment } of new Intl.Segmenter('zh', { granularity: 'word' }).segment(clause)) {
    if (codePointLength(taken + segment) > room) break
    taken += segment
  }
  return (taken || Array.from(clause).slice(0, room).join('')).trim()
}

/** Fills a cover's text slots: one clause each, or one clause spread over several slots for one or two characters. */
export function writeCoverTexts(brief: string, slots: readonly CoverSlot[]): Record<string, string> {
  const said = brief
    .replace(/#\S*/g, '')
    .split(/[，。！？、；：,!?;\p{Cc}]|\.(?!\d)/u)
    .map(clause => clause.trim())
    .filter(clause => clause !== '' && !isGreeting(clause))
  let next = 0
  const clause = () => said[next++] ?? stock[(next - said.length - 1) % stock.length] ?? ''
  const signs: string[] = []
  const write = ({ max_length, example }: CoverSlot) => {
    const length = codePointLength(example)
    if (length > 2) return openingWords(clause(), Math.min(max_length, length + 6))
    while (signs.length < length) signs.push(...clause().replace(/\s/g, ''))
    return signs.splice(0, length).join('')
  }
  // Headlines get the first clauses, wherever they are in the list.
  const isLead = ({ key }: CoverSlot) => Number(/^(headline|word_card)/.test(key))
  const texts = new Map(slots.toSorted((a, b) => isLead(b) - isLead(a)).map(slot => [slot.key, write(slot)]))
  return Object.fromEntries(slots.map(({ key }) => [key, texts.get(key) ?? '']))
}

/** Splits a title into the two texts of a numbered style, without dropping a word. */
export function splitTitle(title: string): Record<string, string> {
  const whole = title.trim()
  const [first = ''] = /^.+?(?:[！？!?]|(?=[，。；：,;\s])|$)/u.exec(whole) ?? []
  const headline = openingWords(first, 16)
  return { headline, subtitle: whole.slice(headline.length).replace(/^[，。；：,;\s]+|。$/g, '') }
}
