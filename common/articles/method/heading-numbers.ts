import { type ArticleBlock, isText, type TextLeaf, walkBlocks } from '../blocks.ts'

/** The themes that number the headings themselves. */
const numbering = [0, 3, 6, 11, 14, 15, 17, 18]
const numerals = '一二三四五六七八九十'

/** A decimal such as "1.5 倍" is no heading number. */
const prefix = /^\s*(\d{1,2}|[一二三四五六七八九十])(?:、|[．.](?!\d))\s*/

function withoutNumber(text: string, place: number): string {
  const [whole, number = ''] = prefix.exec(text) ?? []
  if (!whole) return text
  const value = numerals.includes(number) ? numerals.indexOf(number) + 1 : Number(number)
  return value === place ? text.slice(whole.length) : text
}

const isHeading = (block: ArticleBlock) => !isText(block) && (block.tag === 'h2' || block.tag === 'h3')

function unnumbered(blocks: readonly ArticleBlock[]): ArticleBlock[] {
  const copy = structuredClone([...blocks])
  let place = 0
  for (const block of walkBlocks(copy)) {
    if (!isHeading(block)) continue
    place++
    const first = [...walkBlocks([block])].find((node): node is TextLeaf => isText(node) && node.text.trim() !== '')
    if (first) first.text = withoutNumber(first.text, place)
  }
  return copy
}

type Drafted = {
  input: { workflow: string; constraints: { editScope?: string } }
  phase?: string
  context?: { article: { theme?: number } | null } | null
}

/** Removes heading numbers from a new draft if its theme adds them anyway. Texts that the user wrote stay unchanged. */
export function normalizeNewDraft<Result extends object>(result: Result, { input, phase, context }: Drafted): Result {
  const { blocks } = result as { blocks?: ArticleBlock[] }
  const applies =
    blocks &&
    ['write', 'remix'].includes(input.workflow) &&
    ['compose', 'review'].includes(phase ?? 'compose') &&
    (input.constraints.editScope ?? 'full') === 'full' &&
    numbering.includes(context?.article?.theme ?? -1)
  return applies ? { ...result, blocks: unnumbered(blocks) } : result
}
