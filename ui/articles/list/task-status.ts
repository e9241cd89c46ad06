/*
 * Picks the generation that counts for an article and puts its state into words for the lists.
 */
import { activeTasks } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'

export const isActiveTask = (task: Pick<PublicTask, 'status'> | null | undefined) =>
  task != null && activeTasks.includes(task.status)

type Dated = Pick<PublicTask, 'articleId' | 'createdAt'>

/**
 * Needs no sorted list. Of tasks created at the same time the first one stays: with times 5, 9 and
 * 9 the second task is taken. Null if the article has none.
 */
export const newestTask = <Task extends Dated>(tasks: readonly Task[], articleId: string): Task | null =>
  tasks.reduce<Task | null>(
    (newest, task) => (task.articleId === articleId && (!newest || task.createdAt > newest.createdAt) ? task : newest),
    null,
  )

type Outcome = Pick<PublicTask, 'workflow' | 'status'> & Partial<Pick<PublicTask, 'mediaFailures'>>

/** How an article's last generation stands, in the lists. */
export function taskStatusText({ status, workflow, mediaFailures = 0 }: Outcome): string {
  // The order of the checks below matters: a task in review with two media failures is reported as
  // lacking pictures, not as awaiting confirmation.
  const isTopic = workflow === 'topic'
  if (status === 'unknown') return '正在确认生成结果，可稍后查看'
  if (status === 'prepared' || status === 'pending') return isTopic ? '正在选题' : '正在生成，可离开页面'
  if (mediaFailures > 0) return '正文已保存，部分配图待补'
  if (status === 'review') return '生成结果待确认'
  if (status === 'failed') return '生成未完成，原稿已保留'
  if (status === 'cancelled') return '已停止生成'
  return isTopic ? '选题已就绪' : '已生成'
}
