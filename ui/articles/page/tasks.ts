import { activeTasks } from '#common/articles/records.ts'
import type { GrowthTopic, PublicTask, TaskPreview } from '#common/articles/tasks.ts'
import type { OpenArticle } from '../editor/saving.ts'
import type { GrowthPageState } from './state.ts'

export const isActiveTask = (task: Pick<PublicTask, 'status'> | null | undefined) =>
  task != null && activeTasks.includes(task.status)

/**
 * The article's running task, or else its last one. The lists hold tasks in the order of their start. Their times don't
 * tell it: the user may set his clock.
 */
export function currentTask<Task extends Pick<PublicTask, 'articleId' | 'status'>>(
  tasks: readonly Task[],
  articleId: string,
): Task | null {
  const own = tasks.filter(task => task.articleId === articleId)
  return own.find(isActiveTask) ?? own.at(-1) ?? null
}

/** Whether the task has a result that waits for "使用生成结果". */
export const isWaiting = ({ status, result, withdrawn }: Pick<PublicTask, 'status' | 'result' | 'withdrawn'>) =>
  (status === 'review' || withdrawn === true) && Boolean(result?.blocks || result?.image)

type Outcome = Pick<PublicTask, 'workflow' | 'status'> & Partial<Pick<PublicTask, 'mediaFailures'>>

/** The status of an article's last generation, as shown in lists. */
export function taskStatusText({ status, workflow, mediaFailures = 0 }: Outcome): string {
  const isTopic = workflow === 'topic'
  if (status === 'unknown') return '正在确认生成结果，可稍后查看'
  if (status === 'prepared' || status === 'pending') return isTopic ? '正在选题' : '正在生成，可离开页面'
  if (mediaFailures > 0) return '正文已保存，部分配图待补'
  if (status === 'review') return '生成结果待确认'
  if (status === 'failed') return '生成未完成，原稿已保留'
  if (status === 'cancelled') return '已停止生成'
  return isTopic ? '选题已就绪' : '已生成'
}

type Tasks = Pick<GrowthPageState, 'task' | 'growth'>

/** A generation is being requested or running, so no other can start. */
export const isBusy = ({ starting, task }: Pick<GrowthPageState, 'starting' | 'task'>) =>
  starting !== null || isActiveTask(task)

/** Topic suggestions are being generated. */
export const seeksTopics = ({ starting, task }: Pick<GrowthPageState, 'starting' | 'task'>) =>
  starting === 'topic' || (starting === null && isActiveTask(task) && task?.workflow === 'topic')

/** The article's tasks, newest first. The polled task is newer than its copy in the lists, which may lack it yet. */
export function tasksOf({ task, growth: { tasks } }: Tasks, articleId: string): PublicTask[] {
  const isListed = tasks.some(({ key }) => key === task?.key)
  const all = task && !isListed ? [...tasks, task] : tasks.map(each => (each.key === task?.key ? task : each))
  return all.filter(each => each.articleId === articleId).reverse()
}

const none: readonly GrowthTopic[] = []

/** The newest topic suggestions for this article. */
export const topicsOf = (state: Tasks, articleId: string): readonly GrowthTopic[] =>
  tasksOf(state, articleId).find(task => task.result?.topics)?.result?.topics ?? none

/** The user has unsaved changes to title or text. */
export const hasOwnText = ({ unsaved }: Pick<OpenArticle, 'unsaved'>) =>
  unsaved.includes('title') || unsaved.includes('blocks')

/** The live preview of the running generation, unless the user is editing the article. */
export function livePreview(task: PublicTask | null, open: OpenArticle): TaskPreview | null {
  const { article, sameText } = open
  if (!task?.preview || !article || !isActiveTask(task) || hasOwnText(open)) return null
  // The next poll tells the revision of a theme that was saved since the last one.
  const isBase = [article.revisionId, ...sameText].includes(task.baseRevisionId ?? '')
  return task.articleId === article.articleId && isBase ? task.preview : null
}
