import { type ArticleBlock, plainText } from '#common/articles/blocks.ts'
import type { ArticlePatch, GrowthArticle } from '#common/articles/records.ts'
import type { ExpressionReport, PublicTask } from '#common/articles/tasks.ts'
import { writerSettings } from '../page/brief.ts'

type Done = Pick<PublicTask, 'status' | 'result'>
type Result = NonNullable<PublicTask['result']>

const ownReport = ({ score, dimensions, summary, issues, ruleVersion }: Result): ExpressionReport | null =>
  score !== undefined && dimensions
    ? { score, dimensions, summary: summary ?? '', issues: issues ?? [], ruleVersion: ruleVersion ?? '' }
    : null

const resultsOf = (tasks: readonly Done[]) =>
  tasks.flatMap(({ status, result }) => (status === 'succeeded' && result ? [result] : []))

/** The score of the original text, from the newest check of exactly this text. */
export function sourceScore(tasks: readonly Done[], text: string): ExpressionReport | null {
  if (!text) return null
  const found = resultsOf(tasks).find(({ evaluatedText, evaluatedInput }) =>
    [evaluatedText, evaluatedInput].includes(text),
  )
  return found ? (found.beforeDetection ?? ownReport(found)) : null
}

/** The score of the rewritten text, also after the user has edited it and had it checked again. */
export function rewriteScore(tasks: readonly Done[], text: string): ExpressionReport | null {
  if (!text) return null
  const found = resultsOf(tasks).find(
    ({ evaluatedText, afterDetection, blocks }) =>
      evaluatedText === text || (afterDetection && blocks && plainText(blocks) === text),
  )
  return found ? (found.afterDetection ?? ownReport(found)) : null
}

export function scoreRating(score: number): string {
  if (score < 20) return '优秀'
  if (score < 40) return '良好'
  return score < 60 ? '一般' : '较高'
}

/** The change of the score as arrow and amount; lower is better. */
export function scoreChange(before: number | undefined, after: number | undefined): string {
  if (before === undefined || after === undefined) return '→'
  const way = before === after ? '→' : before > after ? '↓' : '↑'
  return `${way} ${Math.abs(before - after).toFixed(1)}`
}

/** Wraps a plain text into a single paragraph block. */
export const blocksOfText = (text: string): ArticleBlock[] => [{ tag: 'p', children: [{ text }] }]

/** The rewrites of a tool that is open, by their original text. */
export type Rewrites = Map<string, ArticleBlock[]>

/**
 * Another original text, which brings its own rewrite or none. Where there was none either, the patch has no blocks:
 * autosave would take emptied ones for an undo and save them at once, at every key.
 */
export function withSource(article: GrowthArticle | null, reference: string, rewrites: Rewrites): ArticlePatch {
  const writing = writerSettings(article?.writing)
  const { blocks = [] } = article ?? {}
  if (blocks.length > 0) rewrites.set(writing.reference, blocks)
  const own = rewrites.get(reference) ?? []
  return { writing: { ...writing, reference }, ...((own.length || blocks.length) && { blocks: own }) }
}
