/*
 * Checks three helpers on small task literals: the status sentence, the choice of an article's
 * current task, and the merge of the polled task into the listed ones. Position in these arrays
 * stands for the order of starting, and the timestamps contradict it.
 */
import { expect, it } from 'vitest'
import type { PublicTask } from '#common/articles/tasks.ts'
import { emptyGrowth } from './state.ts'
import { currentTask, taskStatusText, tasksOf } from './tasks.ts'

const basics = { key: '', articleId: 'a', workflow: 'write', status: 'succeeded', createdAt: 1 } as const
const task = (more: object) => ({ ...basics, ...more })

// Rows that meet two conditions pin the order of the checks: `unknown` and `pending` win over
// `mediaFailures`, which in turn wins over the inherited `succeeded`.
it.each([
  [{ status: 'unknown', mediaFailures: 2 }, '正在确认生成结果，可稍后查看'],
  [{ status: 'prepared', workflow: 'topic' }, '正在选题'],
  [{ status: 'pending', mediaFailures: 1 }, '正在生成，可离开页面'],
  [{ mediaFailures: 2 }, '正文已保存，部分配图待补'],
  [{ status: 'review' }, '生成结果待确认'],
  [{ status: 'failed', workflow: 'topic' }, '生成未完成，原稿已保留'],
  [{ status: 'cancelled' }, '已停止生成'],
  [{ workflow: 'topic' }, '选题已就绪'],
  [{}, '已生成'],
])('%o: %s', (more, text) => expect(taskStatusText(task(more))).toBe(text))

it('takes the article’s running task, or else its last one, also after the clock was set back', () => {
  // `late` inherits `createdAt: 1` but stands after `early` with 9, so place decides, not time.
  const tasks = [task({ createdAt: 9, key: 'early' }), task({ key: 'late' }), task({ articleId: 'b' })]
  expect(currentTask(tasks, 'a')?.key).toBe('late')
  expect(currentTask([task({ status: 'pending', key: 'retried' }), ...tasks], 'a')?.key).toBe('retried')
  expect(currentTask(tasks, 'c')).toBeNull()
})

it('lists the tasks of an article, newest first, with the polled one as it is now', () => {
  const early: PublicTask = {
    ...basics,
    key: 'early',
    createdAt: 9,
    message: '',
    result: null,
    mediaFailures: 0,
    stages: [],
    plannedStages: [],
    preview: null,
    baseRevisionId: null,
  }
  const keys = (polled: PublicTask) =>
    tasksOf({ task: polled, growth: { ...emptyGrowth, tasks: [early] } }, 'a').map(({ key, message }) => key + message)
  expect(keys({ ...early, message: '好了' })).toEqual(['early好了'])
  // An unlisted key is appended before the list is reversed, so it comes first despite its smaller
  // time.
  expect(keys({ ...early, key: 'late', createdAt: 1 })).toEqual(['late', 'early'])
})
