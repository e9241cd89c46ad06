import { type ArticleBlock, plainText } from '#common/articles/blocks.ts'
import type { ArticleCover, ArticleMessage } from '#common/articles/records.ts'
import type { GrowthImage, GrowthResult } from '#common/articles/tasks.ts'
import { openRevision, pushHistory } from '../store/index.ts'
import type { StoredArticle } from '../store/records.ts'
import type { StoredTask, TaskRecord } from '../task-records.ts'

const MOST_MESSAGES = 60

export const pictureBlock = ({ src, alt }: Pick<GrowthImage, 'src' | 'alt'>): ArticleBlock => ({ tag: 'img', src, alt })

type Change = Pick<GrowthResult, 'title' | 'blocks' | 'design' | 'sources'> & { cover?: GrowthImage }

/** Applies a result to the article as a new revision. Fields that the result lacks stay unchanged. */
export function applyResult(
  article: StoredArticle,
  { title, blocks, design, sources, cover }: Change,
  { keepHistory = true } = {},
): void {
  if (keepHistory) pushHistory(article, { replaced: true })
  else openRevision(article)
  if (title !== undefined) article.title = title
  if (blocks) article.blocks = blocks
  if (design) article.design = design
  if (sources) article.sourceRefs = sources
  if (cover) article.cover = cover as ArticleCover
}

/** To be called before a task's result is applied: notes the revision that brings the replaced text back. */
export const replacing = ({ revisionId, blocks }: StoredArticle): Pick<TaskRecord, 'replacedRevisionId'> => ({
  replacedRevisionId: blocks.length > 0 ? revisionId : undefined,
})

/** How much of their wording two texts share, from 0 to 1. */
function likeness(one: readonly ArticleBlock[], other: readonly ArticleBlock[]): number {
  const pairsOf = (text: string) => new Set(Array.from(text, (_, at) => text.slice(at, at + 2)))
  const [ours, theirs] = [pairsOf(plainText(one)), pairsOf(plainText(other))]
  const all = new Set([...ours, ...theirs]).size
  return all === 0 ? 1 : (ours.size + theirs.size - all) / all
}

type State = Pick<StoredArticle, 'revisionId' | 'blocks'>

/**
 * Lets results be used again that an earlier text has taken out of the article. `states` begin with that text and end with
 * the one that it has replaced. Each result's task notes the state in which the user had left it.
 */
export function withdraw(tasks: Record<string, StoredTask>, states: readonly State[]): void {
  const present = Object.values(tasks).filter(({ withdrawn }) => !withdrawn)
  const applied = states.flatMap(former =>
    present
      .filter(({ replacedRevisionId }) => replacedRevisionId === former.revisionId)
      .map(task => ({ task, former })),
  )
  for (const [at, { task, former }] of applied.entries()) {
    const left = applied[at + 1]?.former ?? states.at(-1) ?? former
    // After an undo in the editor the article held the user's own text. Only the task has the result then.
    const isOwn = likeness(left.blocks, former.blocks) > Math.max(0.5, likeness(left.blocks, task.result?.blocks ?? []))
    tasks[task.key] = { ...task, withdrawn: true, leftRevisionId: isOwn ? undefined : left.revisionId }
  }
}

function noteOf({ input: { workflow }, result = {} }: TaskRecord): string {
  if (result.topics) return '已生成选题'
  if (result.titles) return '已生成标题'
  if (result.dimensions) return '已完成表达检测'
  if (workflow === 'cover') return '封面已生成'
  return result.title || '内容已生成'
}

/** Adds the instruction and its outcome to the article's conversation, once per task. */
export function recordConversation(article: StoredArticle | undefined, task: TaskRecord): TaskRecord {
  if (!article || task.conversationRecorded) return task
  const rows: ArticleMessage[] = [
    { role: 'user', content: task.input.instruction },
    { role: 'assistant', content: noteOf(task), resultKey: task.key, theme: article.theme },
  ]
  article.messages = [...article.messages, ...rows].slice(-MOST_MESSAGES)
  return { ...task, conversationRecorded: true }
}
