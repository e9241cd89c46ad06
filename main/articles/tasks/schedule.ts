import type { AccountScope } from '#common/account.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { type SerialQueue, serialQueue } from '#common/queues.ts'
import type { GrowthStore } from '../store/index.ts'
import { isActive } from '../task-records.ts'

/** One task and the account session that it belongs to. */
export type Work = { key: string; scope: AccountScope; store: GrowthStore }

const FIRST_MS = 2000
const LONGEST_MS = 30_000
const MOST_FAILURES = 4

/** Identifies a task within its account session. */
export const idOf = ({ key, scope }: Work) => `${scope.ownerId}:${scope.generation}:${key}`

/** Serialises the steps of each task, and advances tasks by timer, also while no page polls them. */
export function createSchedule({
  advance,
  autoAdvance,
}: {
  advance(work: Work): Promise<PublicTask>
  autoAdvance: boolean
}) {
  const queues = new Map<string, { inOrder: SerialQueue; waiting: number }>()
  const timers = new Map<string, NodeJS.Timeout>()
  const advancing = new Set<string>()
  /** Counts the calls of `whenIdle`: a step that was started before one arms no further timer. */
  let epoch = 0

  async function inTurn<T>(work: Work, run: () => Promise<T>): Promise<T> {
    const id = idOf(work)
    const queue = queues.get(id) ?? { inOrder: serialQueue(), waiting: 0 }
    queues.set(id, queue)
    queue.waiting++
    try {
      return await queue.inOrder(() => {
        work.scope.check()
        return run()
      })
    } finally {
      if (--queue.waiting === 0) queues.delete(id)
    }
  }

  /** Runs one step. Returns the number of failures in a row for the back-off, or null once the task has ended. */
  async function runStep(work: Work, failures: number): Promise<number | null> {
    const { key, scope, store } = work
    try {
      const task = await inTurn(work, () => advance(work))
      scope.check()
      return isActive(task) ? 0 : null
    } catch {
      const { tasks } = await store.read()
      scope.check()
      const task = tasks[key]
      return task && isActive(task) ? Math.min(failures + 1, MOST_FAILURES) : null
    }
  }

  function arm(work: Work, failures = 0): void {
    const id = idOf(work)
    if (!autoAdvance || timers.has(id) || advancing.has(id)) return
    const armedEpoch = epoch
    async function onTimer() {
      timers.delete(id)
      advancing.add(id)
      const next = await runStep(work, failures).catch(() => null)
      advancing.delete(id)
      if (next !== null && epoch === armedEpoch) arm(work, next)
    }
    timers.set(id, setTimeout(onTimer, Math.min(LONGEST_MS, FIRST_MS * 2 ** failures)).unref())
  }

  function disarm(work: Work): void {
    clearTimeout(timers.get(idOf(work)))
    timers.delete(idOf(work))
  }

  return {
    inTurn,
    arm,
    disarm,

    async whenIdle(): Promise<void> {
      epoch++
      for (const timer of timers.values()) clearTimeout(timer)
      timers.clear()
      await Promise.all([...queues.values()].map(({ inOrder }) => inOrder.idle()))
    },
  }
}
