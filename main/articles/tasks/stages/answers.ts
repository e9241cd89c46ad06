import type { ArticleBlock } from '#common/articles/blocks.ts'
import {
  type ModelResult,
  normalizeNewDraft,
  parseExpression,
  parseModelResult,
  protectExpression,
  readPlan,
} from '#common/articles/method/index.ts'
import type { ArticleDraft, TaskPreview } from '#common/articles/tasks.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { expressionSource, expressionSpec, presentationSpec, restoreImages } from '../../method/index.ts'
import type { GrowthTask, StagedTask, TaskRecord } from '../../task-records.ts'

/** Blocks as the model knows them, with their pictures. */
export const shownBlocks = ({ imageRefs }: GrowthTask, blocks: readonly ArticleBlock[]): ArticleBlock[] =>
  validateBlocks(restoreImages(blocks, imageRefs))

/** What a stage that writes text has answered. */
export function readText(task: StagedTask, answer: string): ModelResult {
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

/** What an answer leaves for the stages behind it. */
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

export const previewOf = (task: StagedTask, { title, blocks, design }: ArticleDraft): TaskPreview => ({
  title,
  blocks: shownBlocks(task, blocks),
  design,
  phase: task.phase,
})

/** The places of the blocks that may change. */
export const selectedPlaces = ({ input }: TaskRecord): number[] =>
  (input.constraints.blockIds ?? []).map(id => Number(id.replace('block-', '')))

/** The article as far as the model has written it, completed with what it hasn't come to yet. */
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
      const places = selectedPlaces(task)
      const edited = article.blocks.map((block, place) => (places.includes(place) && blocks[place]) || block)
      return { title: article.title, blocks: shownBlocks(task, edited), design, phase: task.phase }
    }
    const rest = task.phase === 'compose' ? [] : (draft?.blocks.slice(blocks.length) ?? [])
    const preview = { title: written.title || draft?.title || '', design, phase: task.phase }
    return normalizeNewDraft({ ...preview, blocks: shownBlocks(task, [...blocks, ...rest]) }, task)
  } catch {
    // What isn't written to its end may not be valid yet.
    return undefined
  }
}
