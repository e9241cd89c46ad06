import type { StoredTask } from '../task-records.ts'
import type { StoredArticle } from './records.ts'

type State = Pick<StoredArticle, 'revisionId' | 'blocks'>

/**
 * Follows a text that comes back by "恢复生成前的正文", an undo or a redo. The tasks note which results have left the article
 * with that and in which state the user had left them, and which are in it again. To be called before the article changes;
 * `hasNewText` tells whether a state has the new text. The answer is whether an earlier text has come back.
 */
export function followResults(
  tasks: Record<string, StoredTask>,
  article: StoredArticle,
  hasNewText: (state: State) => boolean,
): boolean {
  const states: State[] = [...article.history, article]
  const done = Object.values(tasks).filter(
    ({ articleId, status }) => articleId === article.articleId && status === 'succeeded',
  )

  const present = states.flatMap(former =>
    done
      .filter(({ withdrawn, replacedRevisionId }) => !withdrawn && replacedRevisionId === former.revisionId)
      .map(task => ({ task, former })),
  )
  const first = present.findIndex(({ former }) => hasNewText(former))
  if (first >= 0) {
    const leaving = present.slice(first)
    for (const [at, { task }] of leaving.entries()) {
      const { revisionId: leftRevisionId } = leaving[at + 1]?.former ?? article
      tasks[task.key] = { ...task, withdrawn: true, leftRevisionId }
    }
    return true
  }

  const isBack = ({ revisionId }: State, { withdrawn, leftRevisionId }: StoredTask) =>
    withdrawn === true && leftRevisionId === revisionId
  let back = done.find(task => states.some(state => isBack(state, task) && hasNewText(state)))
  if (!back) return false
  while (back) {
    const { withdrawn, leftRevisionId, ...task }: StoredTask = back
    tasks[task.key] = task
    // The result that this one had replaced left the article with it.
    back = done.find(other => other.withdrawn && other.leftRevisionId === task.replacedRevisionId)
  }
  return true
}
