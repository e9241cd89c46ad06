import { isDeepStrictEqual } from 'node:util'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { ArticleCover, ArticleMessage } from '#common/articles/records.ts'
import type { GrowthImage, GrowthResult } from '#common/articles/tasks.ts'
import { openRevision, pushHistory } from '../store/index.ts'
import type { StoredArticle } from '../store/records.ts'
import type { TaskRecord } from '../task-records.ts'

const MOST_MESSAGES = 60

export const pictureBlock = ({ src, alt }: Pick<GrowthImage, 'src' | 'alt'>): ArticleBlock => ({ tag: 'img', src, alt })

type Change = Pick<GrowthResult, 'title' | 'blocks' | 'design' | 'sources'> & { cover?: GrowthImage }

/** Applies the result of the task `key` to the article as a new revision. Fields that it lacks stay unchanged. */
export function applyResult(
  article: StoredArticle,
  key: string,
  { title, blocks, design, sources, cover }: Change,
  { keepHistory = true } = {},
): void {
  if (keepHistory) pushHistory(article, { replaced: true })
  else openRevision(article)
  if (title !== undefined) article.title = title
  if (blocks) {
    article.blocks = blocks
    // Drops the oldest keys, whose tasks have left the conversation.
    article.results = [...without(article.results, key), key].slice(-MOST_MESSAGES)
  }
  if (design) article.design = design
  if (sources) article.sourceRefs = sources
  if (cover) article.cover = cover as ArticleCover
}

/**
 * Whether title and text of the article are still those of this revision. A new cover or theme makes another revision of
 * the same text.
 */
export function isUnchanged({ revisionId, title, blocks, history }: StoredArticle, since: string | null): boolean {
  if (revisionId === since) return true
  const before = history.find(row => row.revisionId === since)
  return before?.title === title && isDeepStrictEqual(before.blocks, blocks)
}

export const without = (results: readonly string[], key: string) => results.filter(result => result !== key)

/**
 * To be called before a task's result is applied: notes the revision that brings the replaced text back. In an empty
 * article that stays the one which the result has replaced before.
 */
export const replacing = (
  { replacedRevisionId = '' }: TaskRecord,
  { revisionId, blocks }: StoredArticle,
): Pick<TaskRecord, 'replacedRevisionId'> => ({
  replacedRevisionId: blocks.length > 0 ? revisionId : replacedRevisionId,
})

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
