import type { ArticleBlock } from '#common/articles/blocks.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { isRecord } from '#common/checks.ts'
import { memberAt, nextPlace, readString, valueEnd } from './json-prefix.ts'

export type ArticlePreview = { title: string; blocks: ArticleBlock[] }

export const LONGEST_ANSWER = 2_000_000
const LONGEST_TITLE = 200
const MOST_BLOCKS = 2000

/** Pictures are references that lead nowhere until the whole answer has been checked. */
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

/** The article as far as it stands in the arguments of a submission that is still being written. */
export function partialArticle(argumentsText: unknown): ArticlePreview | null {
  if (typeof argumentsText !== 'string' || argumentsText.length > LONGEST_ANSWER) return null
  const result = memberAt(argumentsText, 'result')
  const answer = result === null ? null : readString(argumentsText, result)
  if (!answer) return null
  const titled = memberAt(answer.value, 'title')
  const title = titled === null ? null : readString(answer.value, titled)
  const blocks = blocksOf(answer.value)
  // Together they may be too much for an article.
  const whole = blocks.length ? checked(blocks) : null
  return whole && { title: title?.end ? title.value.slice(0, LONGEST_TITLE) : '', blocks: whole }
}
