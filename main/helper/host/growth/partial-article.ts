import type { ArticleBlock } from '#common/articles/blocks.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { isRecord } from '#common/checks.ts'

/** An incremental JSON reader: it takes the complete parts of a text that may stop anywhere. */

const spaceFrom = /[ \t\n\r]*/y
const plainFrom = /[^"\\]*/y
const wordFrom = /(?:true|false|null|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?)(?=[ \t\n\r]*[,}\]])/y

function endOf(pattern: RegExp, text: string, at: number): number | null {
  pattern.lastIndex = at
  return pattern.test(text) ? pattern.lastIndex : null
}

const afterSpace = (text: string, at: number): number => endOf(spaceFrom, text, at) ?? at

/** Skips white space and at most one comma. */
function nextPlace(text: string, at: number): number {
  const place = afterSpace(text, at)
  return text[place] === ',' ? afterSpace(text, place + 1) : place
}

const escapes: Record<string, string> = {
  '"': '"',
  '\\': '\\',
  '/': '/',
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
}

/**
 * Reads the string at this position; `end` is null while it is unfinished. An incomplete escape sequence is left out.
 */
function readString(text: string, at: number): { value: string; end: number | null } | null {
  if (text[at] !== '"') return null
  const pieces: string[] = []
  const unfinished = () => ({ value: pieces.join(''), end: null })
  for (let place = at + 1; ; ) {
    const stop = endOf(plainFrom, text, place) ?? place
    pieces.push(text.slice(place, stop))
    if (text[stop] === '"') return { value: pieces.join(''), end: stop + 1 }
    const mark = text[stop + 1]
    if (mark === undefined) return unfinished()
    if (mark === 'u') {
      const code = text.slice(stop + 2, stop + 6)
      if (!/^[\da-f]{4}$/i.test(code)) return unfinished()
      pieces.push(String.fromCharCode(Number.parseInt(code, 16)))
      place = stop + 6
    } else {
      const letter = escapes[mark]
      if (letter === undefined) return null
      pieces.push(letter)
      place = stop + 2
    }
  }
}

/** The end of the value at this position; null while it is incomplete. */
function valueEnd(text: string, at: number): number | null {
  const first = text[at]
  if (first === '"') return readString(text, at)?.end ?? null
  if (first !== '{' && first !== '[') return endOf(wordFrom, text, at)
  const open: string[] = []
  for (let place = at; place < text.length; place++) {
    const letter = text[place]
    if (letter === '"') {
      const end = readString(text, place)?.end
      if (!end) return null
      place = end - 1
    } else if (letter === '{') open.push('}')
    else if (letter === '[') open.push(']')
    else if (letter === '}' || letter === ']') {
      if (open.pop() !== letter) return null
      if (!open.length) return place + 1
    }
  }
  return null
}

/** The position of a member's value in the outermost object; null while it is missing. */
function memberAt(text: string, name: string): number | null {
  let place = afterSpace(text, 0)
  if (text[place] !== '{') return null
  for (place++; ; ) {
    const key = readString(text, nextPlace(text, place))
    if (!key?.end) return null
    const colon = afterSpace(text, key.end)
    if (text[colon] !== ':') return null
    const value = afterSpace(text, colon + 1)
    if (key.value === name) return value
    const end = valueEnd(text, value)
    if (end === null) return null
    place = end
  }
}

export type ArticlePreview = { title: string; blocks: ArticleBlock[] }

export const LONGEST_ANSWER = 2_000_000
const LONGEST_TITLE = 200
const MOST_BLOCKS = 2000

/** Drops pictures: until the whole answer has been validated, they are placeholders without a file. */
function withoutPictures(node: unknown): unknown {
  if (!isRecord(node)) return node
  if (node.tag === 'img') return { tag: 'p' }
  return Array.isArray(node.children) ? { ...node, children: node.children.map(withoutPictures) } : node
}

function checked(nodes: readonly unknown[]): ArticleBlock[] | null {
  try {
    return validateBlocks(nodes.map(withoutPictures))
  } catch {
    return null
  }
}

function blocksOf(answer: string): ArticleBlock[] {
  const blocks: ArticleBlock[] = []
  const list = memberAt(answer, 'blocks')
  if (list === null || answer[list] !== '[') return blocks
  for (let place = list + 1, read = 0; read < MOST_BLOCKS; read++) {
    const start = nextPlace(answer, place)
    const end = answer[start] === ']' ? null : valueEnd(answer, start)
    if (end === null) break
    const block = checked([parsed(answer.slice(start, end))])
    if (!block) break
    blocks.push(...block)
    place = end
  }
  return blocks
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** The article so far, from the arguments of a submission that is still being streamed. */
export function partialArticle(argumentsText: unknown): ArticlePreview | null {
  if (typeof argumentsText !== 'string' || argumentsText.length > LONGEST_ANSWER) return null
  const result = memberAt(argumentsText, 'result')
  const answer = result === null ? null : readString(argumentsText, result)
  if (!answer) return null
  const titled = memberAt(answer.value, 'title')
  const title = titled === null ? null : readString(answer.value, titled)
  const blocks = blocksOf(answer.value)
  // Together the blocks may exceed an article's limits.
  const whole = blocks.length ? checked(blocks) : null
  return whole && { title: title?.end ? title.value.slice(0, LONGEST_TITLE) : '', blocks: whole }
}
