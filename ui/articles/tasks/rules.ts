import type { GrowthTopic, PublicTask, TaskPreview } from '#common/articles/tasks.ts'
import type { OpenArticle } from '../editor/saving.ts'
import { isActiveTask } from '../list/task-status.ts'
import type { GrowthPageState } from '../page/state.ts'

type Tasks = Pick<GrowthPageState, 'task' | 'growth'>

/** A generation is being asked for, or runs: nothing else can begin. */
export const isBusy = ({ starting, task }: Pick<GrowthPageState, 'starting' | 'task'>) =>
  starting !== null || isActiveTask(task)

/** Topics are being looked for. */
export const seeksTopics = ({ starting, task }: Pick<GrowthPageState, 'starting' | 'task'>) =>
  starting === 'topic' || (starting === null && isActiveTask(task) && task?.workflow === 'topic')

/** The tasks of an article, the newest first; of the followed one the state that was heard last. */
export const tasksOf = ({ task, growth }: Tasks, articleId: string): PublicTask[] =>
  [...(task ? [task] : []), ...growth.tasks.filter(each => each.key !== task?.key)]
    .filter(each => each.articleId === articleId)
    .sort((one, other) => other.createdAt - one.createdAt)

const none: readonly GrowthTopic[] = []

/** The suggestions that were made last for this article. */
export const topicsOf = (state: Tasks, articleId: string): readonly GrowthTopic[] =>
  tasksOf(state, articleId).find(task => task.result?.topics)?.result?.topics ?? none

/** The user's own title, text or look isn't stored yet; the writer's fields are no part of the article. */
export const hasOwnText = ({ unsaved }: Pick<OpenArticle, 'unsaved'>) => unsaved.some(field => field !== 'writing')

/** What the running generation has written of the open article, unless the user is changing it. */
export function livePreview(task: PublicTask | null, open: OpenArticle): TaskPreview | null {
  const { article } = open
  if (!task?.preview || !article || !isActiveTask(task) || hasOwnText(open)) return null
  const isOfThis = task.articleId === article.articleId && task.baseRevisionId === article.revisionId
  return isOfThis ? task.preview : null
}
