import { parseRows } from '#common/table-text.ts'

/** Something that staff can tell, and what it is found by. */
export type Passage = { told: string; found: string }

const listMark = /^\s*(?:[-*•]|\d+[.、]|>)\s+/
const headMark = /^\s*#{1,6}\s+/
/** The small markdown without its marks. */
const plain = (line: string) =>
  line
    .replace(headMark, '')
    .replace(listMark, '')
    .replace(/\*\*|~~|<\/?u>/g, '')
    .replace(/\\([*_=[<`\\])/g, '$1')
    .trim()

const isHead = (line: string) => headMark.test(line) || /^【.*】$/.test(line.trim()) || /[？?]$/.test(line.trim())

/** The phrases of a text: without headings and marks, and without what the merchant has still to fill in. */
export const phrasesOf = (text = ''): string[] =>
  text
    .split(/\r?\n/)
    .map(plain)
    .filter(line => line && !line.startsWith('【') && !line.includes('〔'))

/** A text by its lines. A heading or a question is told by what stands below it. */
export function passagesOf(text: string): Passage[] {
  let head = ''
  return text.split(/\r?\n/).flatMap(line => {
    const told = plain(line)
    if (isHead(line)) head = told
    if (!told || isHead(line) || told.includes('〔')) return []
    return { told: told.replace(/^答[:：]\s*/, ''), found: `${head} ${told}` }
  })
}

/** A table by its rows, without the first. Where the first column asks, the others answer. */
export function rowsOf(table: string): Passage[] {
  const [[head = ''] = [], ...rows] = parseRows(table)
  return rows.flatMap(row => {
    const cells = row.map(cell => cell.trim()).filter(Boolean)
    const told = (head.includes('问') ? cells.slice(1) : cells).join('，')
    return told ? { told, found: cells.join() } : []
  })
}

/** What every question is full of. */
const askingWords = /什么时候|什么|多少钱?|怎么样?|收费|可以|(.)[不没]\1|请问|你们|我们|哪里|一下|[吗呢啊吧呀的了]/g
const aboutMoney = /多少钱|价格|价位|收费|报价|几块|贵/

function pairsOf(text: string): Set<string> {
  const words = text.toLowerCase().split(/[\s\p{P}]+/u)
  return new Set(
    words.flatMap(word => {
      const letters = [...word]
      return letters.slice(1).map((letter, index) => `${letters[index]}${letter}`)
    }),
  )
}

const askedIn = (question: string) => [...pairsOf(question.replace(askingWords, ' '))]

/** Whether somebody says more or less what an example says. */
export function isLike(text: string, example: string): boolean {
  const pairs = askedIn(example)
  return pairs.length > 0 && pairs.filter(pair => text.includes(pair)).length / pairs.length > 0.6
}

/** Words that nearly every passage has say nothing of what is asked. */
const LEAST = 0.15

/** The passage that has most in common with a question; rare words count for more, and a price is a number. */
export function bestPassage(passages: readonly Passage[], question: string): string | undefined {
  const read = passages
    .filter(({ told }) => !aboutMoney.test(question) || /\d/.test(told))
    .map(({ told, found }) => ({ told, pairs: pairsOf(found) }))
  const weights = askedIn(question).map(pair => {
    const count = read.filter(({ pairs }) => pairs.has(pair)).length
    return { pair, weight: count && 1 / count }
  })
  const [best] = read
    .map(({ told, pairs }) => ({
      told,
      fit: weights.reduce((sum, { pair, weight }) => sum + (pairs.has(pair) ? weight : 0), 0),
    }))
    .sort((one, other) => other.fit - one.fit)
  return best && best.fit >= LEAST ? best.told : undefined
}
