import { type ArticleBlock, plainText } from '#common/articles/blocks.ts'
import {
  type ExpressionSpec,
  type ModelResult,
  normalizeNewDraft,
  parseExpression,
  parseModelResult,
  protectExpression,
  readPlan,
  selectedPlaces,
  withinScope,
} from '#common/articles/method/index.ts'
import type { ArticleDraft, GrowthResult, TaskPreview } from '#common/articles/tasks.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { Failure } from '#common/failure.ts'
import { expressionSource, expressionSpec, presentationSpec, restoreImages } from '../../method/index.ts'
import type { GrowthTask, StagedTask, TaskRecord } from '../../task-records.ts'
import { resultSpecOf } from './request.ts'

/** Puts the pictures back into the model's blocks, and validates them. */
export const shownBlocks = ({ imageRefs }: GrowthTask, blocks: readonly ArticleBlock[]): ArticleBlock[] =>
  validateBlocks(restoreImages(blocks, imageRefs))

/** Parses the answer of a writing stage. */
function readText(task: StagedTask, answer: string): ModelResult {
  const { workflow, constraints } = task.input
  const wanted = constraints.editScope === 'title_only' ? 'title' : workflow
  return normalizeNewDraft(parseModelResult(answer, wanted, constraints, presentationSpec(task)), task)
}

export function readArticle(task: StagedTask, answer: string): ArticleDraft {
  const result = readText(task, answer)
  if ('blocks' in result) return result
  throw new Error('No article where one was asked for')
}

function rewriteOf(task: StagedTask, answer: string): ArticleDraft {
  const rewrite = readArticle(task, answer)
  protectExpression(expressionSource(task), rewrite, task.input.constraints)
  return { ...rewrite, sources: task.context.article?.sourceRefs ?? [] }
}

/** What later stages need of an answer. */
export function keepAnswer(
  task: StagedTask,
  answer: string,
): Pick<TaskRecord, 'plan' | 'beforeDetection' | 'draft' | 'preview'> {
  if (task.phase === 'plan') return { plan: readPlan(answer) }
  const spec = expressionSpec(task, task.phase)
  if (spec?.kind === 'detect') return { beforeDetection: parseExpression(answer, spec) }
  const draft = task.input.workflow === 'deai' ? rewriteOf(task, answer) : readArticle(task, answer)
  return { draft, preview: previewOf(task, draft) }
}

const previewOf = (task: StagedTask, { title, blocks, design }: ArticleDraft): TaskPreview => ({
  title,
  blocks: shownBlocks(task, blocks),
  design,
  phase: task.phase,
})

/** A preview of the article while the model writes it, completed with the blocks of the previous version. */
export function streamedPreview(
  task: StagedTask,
  written: { title: string; blocks: ArticleBlock[] } | null | undefined,
): TaskPreview | undefined {
  if (!written?.blocks?.length || !['compose', 'review', 'layout'].includes(task.phase)) return undefined
  const { draft, context } = task
  const { article } = context
  try {
    const blocks = validateBlocks(written.blocks)
    const design = draft?.design ?? article?.design
    if (task.input.constraints.editScope === 'block_ids' && article) {
      const places = selectedPlaces(task.input.constraints)
      const edited = article.blocks.map((block, place) => (places.includes(place) && blocks[place]) || block)
      return { title: article.title, blocks: shownBlocks(task, edited), design, phase: task.phase }
    }
    const rest = task.phase === 'compose' ? [] : (draft?.blocks.slice(blocks.length) ?? [])
    const preview = { title: written.title || draft?.title || '', design, phase: task.phase }
    return normalizeNewDraft({ ...preview, blocks: shownBlocks(task, [...blocks, ...rest]) }, task)
  } catch {
    // A partial text may not be valid yet.
    return undefined
  }
}

export type CheckedResult = { result: GrowthResult; message: string }
type WithText = GrowthResult & { title: string; blocks: ArticleBlock[] }

/** The text that an expression check was about. */
export const checkedText = ({ input, context }: StagedTask) =>
  input.referenceText || plainText(context.article?.blocks ?? [])

/** The rewrite, once the judge has compared it with the text that it came from. */
function auditedRewrite(task: StagedTask, answer: string, spec: ExpressionSpec & { kind: 'audit' }): CheckedResult {
  const audit = parseExpression(answer, spec)
  const { fidelity, beforeDetection, afterDetection } = audit
  if (fidelity.status !== 'pass') throw new Failure(`改写未保持原意，原稿已保留：${fidelity.note}`)
  if (!task.draft) throw new Error('No rewrite to audit')
  protectExpression(expressionSource(task), task.draft, task.input.constraints)
  const lowered = afterDetection.score < beforeDetection.score
  return {
    result: { ...task.draft, ...audit, evaluatedInput: checkedText(task) },
    message: lowered ? '' : '改写已完成，本次机械表达评分未降低，请对比原文选择更自然的表达。',
  }
}

function answered(task: StagedTask, answer: string): CheckedResult {
  const spec = expressionSpec(task, task.phase)
  if (spec?.kind === 'audit') return auditedRewrite(task, answer, spec)
  if (spec) return { result: { ...parseExpression(answer, spec), evaluatedText: checkedText(task) }, message: '' }
  return { result: readText(task, answer), message: '' }
}

/** The text within the task's limits, with its pictures. */
function shownText<Text extends ArticleDraft | WithText>(task: StagedTask, text: Text): Text {
  const article = withinScope(text, resultSpecOf(task))
  return { ...article, blocks: shownBlocks(task, article.blocks) }
}

/**
 * The text of a task that ends before its last stage: it is written and paid for. Null if there is none that the user
 * could want: a review has objected to it, or it changes more than he asked for.
 */
export function writtenText(task: StagedTask): GrowthResult | null {
  const { draft, input, quality } = task
  if (!draft || input.workflow === 'deai' || quality?.passed === false) return null
  try {
    return shownText(task, draft)
  } catch {
    return null
  }
}

const hasText = (result: GrowthResult): result is WithText => result.blocks !== undefined && result.title !== undefined

/** Parses the answer of the last stage and validates it against the task's constraints. */
export function checkedResult(task: StagedTask, answer: string): CheckedResult {
  const { result, message } = answered(task, answer)
  return { result: hasText(result) ? shownText(task, result) : result, message }
}
