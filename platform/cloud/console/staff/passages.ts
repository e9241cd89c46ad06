import { parseRows } from '#common/table-text.ts'

/** A piece of knowledge: what is told, and the text that it is found by. */
export type Passage = { told: string; found: string }

const listMark = /^\s*(?:[-*•]|\d+[.、]|>)\s+/
const headMark = /^\s*#{1,6}\s+/
/** A line without its Markdown marks. */
const plain = (line: string) =>
  line
    .replace(headMark, '')
    .replace(listMark, '')
    .replace(/\*\*|~~|<\/?u>/g, '')
    .replace(/\\([*_=[<`\\])/g, '$1')
    .trim()

const isHead = (line: string) => headMark.test(line) || /^【.*】$/.test(line.trim()) || /[？?]$/.test(line.trim())

/** The phrases of a text, without headings, marks and lines with placeholders (〔…〕) that are still to be filled in. */
export const phrasesOf = (text = ''): string[] =>
  text
    .split(/\r?\n/)
    .map(plain)
    .filter(line => line && !line.startsWith('【') && !line.includes('〔'))

/** One passage per line. A heading or question becomes part of what the lines below it are found by. */
export function passagesOf(text: string): Passage[] {
  let head = ''
  return text.split(/\r?\n/).flatMap(line => {
    const told = plain(line)
    if (isHead(line)) head = told
    if (!told || isHead(line) || told.includes('〔')) return []
    return { told: told.replace(/^答[:：]\s*/, ''), found: `${head} ${told}` }
  })
}

/** One passage per row, without the head. Where the first column holds questions, the others are the answer. */
export function rowsOf(table: string): Passage[] {
  const [[head = ''] = [], ...rows] = parseRows(table)
  return rows.flatMap(row => {
    const cells = row.map(cell => cell.trim()).filter(Boolean)
    const told = (head.includes('问') ? cells.slice(1) : cells).join('，')
    return told ? { told, found: cells.join() } : []
  })
}

/** Words that occur in every question. */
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

const keyPairsOf = (question: string) => [...pairsOf(question.replace(askingWords, ' '))]

/** Whether a text resembles an example, by their common pairs of characters. */
export function isLike(text: string, example: string): boolean {
  const pairs = keyPairsOf(example)
  return pairs.length > 0 && pairs.filter(pair => text.includes(pair)).length / pairs.length > 0.6
}

/** The lowest score of a match: words that nearly every passage has don't suffice. */
const MIN_FIT = 0.15

/** The passage that matches a question best, weighted by how rare its words are. For a price it has a number. */
export function bestPassage(passages: readonly Passage[], question: string): string | undefined {
  const read = passages
    .filter(({ told }) => !aboutMoney.test(question) || /\d/.test(told))
    .map(({ told, found }) => ({ told, pairs: pairsOf(found) }))
  const weights = keyPairsOf(question).map(pair => {
    const count = read.filter(({ pairs }) => pairs.has(pair)).length
    return { pair, weight: count && 1 / count }
  })
  const [best] = read
    .map(({ told, pairs }) => ({
      told,
      fit: weights.reduce((sum, { pair, weight }) => sum + (pairs.has(pair) ? weight : 0), 0),
    }))
    .sort((one, other) => other.fit - one.fit)
  return best && best.fit >= MIN_FIT ? best.told : undefined
}
