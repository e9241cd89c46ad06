/*
 * Runs portrait work for the phone and keeps its tasks in memory. `start` looks an operation up,
 * which checks its arguments and hands back a closure; the closure runs once the caller is known
 * to be current still. A preparation answers at once with a running task, and its outcome is
 * written into that task later, where status, cancel and `read` find it. Callers get copies, so
 * they can't change a stored task. `forget` empties the map, and a result that arrives after that
 * is dropped.
 */
import { randomUUID } from 'node:crypto'
import { hasExactly, hasOnly, isId, isNumberWithin, matches, type PlainRecord } from '#common/checks.ts'
import { isNormalizedPortraitConfig } from '#common/creation/portrait.ts'
import { Failure, messageOf } from '#common/failure.ts'
import type { PortraitTask } from '#common/phone/calls.ts'
import type { PortraitService } from '../../portrait/index.ts'
import { type Caller, Refusal } from '../contract.ts'

/**
 * Finished tasks count as well, because nothing removes a single one: with 30 kept, the next
 * preparation is refused until `forget` is called.
 */
const MOST_TASKS = 30
const isUuid = matches(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)

export type PortraitCalls = Pick<PortraitService, 'current' | 'preview' | 'prepare' | 'cancel'>
/** A call that is under way; one that made or changed a task names it. */
export type Started = { answer: Promise<unknown>; taskId?: string }

/** The portrait service's work for the phone. A task goes on without the phone, which asks for it later. */
export function createPortraitTasks({ portrait, generation }: { portrait: PortraitCalls; generation(): number }) {
  const tasks = new Map<string, PortraitTask>()

  // Gives a shallow copy of the checked settings, or refuses before any work has begun.
  const settingsOf = ({ config }: PlainRecord) => {
    if (!isNormalizedPortraitConfig(config)) throw new Refusal(422, '人像参数无效')
    return { ...config }
  }

  function taskOf(args: PlainRecord): PortraitTask {
    const task = hasExactly(args, ['id']) && isUuid(args.id) ? tasks.get(args.id) : undefined
    if (!task) throw new Refusal(404, '原任务不存在，请在电脑上查看')
    return task
  }

  /** Whatever comes of it is written into the task, even after a cancel: the finished video may be in the cloud. */
  async function prepare(task: PortraitTask, input: PlainRecord, startedIn: number): Promise<void> {
    // Compares the object itself, so a run that outlives `forget` no longer counts as kept.
    const isKept = () => tasks.get(task.id) === task
    try {
      const { assetId } = await portrait.prepare(input)
      if (!isKept() || generation() !== startedIn) return
      Object.assign(task, { status: 'succeeded', assetId })
      // A cancel may have written an error while the run went on. A late success replaces the
      // status, and the old error must go with it.
      delete task.error
    } catch (error) {
      console.warn('手机发起的人像处理未完成', messageOf(error))
      if (isKept()) Object.assign(task, { status: 'failed', error: '电脑人像处理未完成，请在电脑上查看原任务' })
    }
  }

  async function cancel(task: PortraitTask): Promise<PortraitTask> {
    if (task.status === 'running') {
      // `prepare` can write its outcome during this wait, so the status is read again afterwards.
      // The cast there is needed because the compiler still takes the status for 'running'. If the
      // service's cancel rejects, the task stays as it was and the caller gets the error.
      await portrait.cancel()
      // It may have been finished in the last moment.
      if (task.status !== ('succeeded' as PortraitTask['status']))
        Object.assign(task, { status: 'failed', error: '任务已取消' })
    }
    return { ...task }
  }

  /** Each checks its arguments, and only then gives what starts the work. */
  const operations: Record<string, (args: PlainRecord, caller: Caller) => () => Started> = {
    'portrait.current'(args) {
      if (!hasExactly(args, ['assetId']) || !isId(args.assetId)) throw new Refusal(422, '请选择当前作品原片')
      return () => ({ answer: portrait.current(args) })
    },
    'portrait.preview'(args) {
      const { sourceId, seconds } = args
      if (!isUuid(sourceId) || !hasOnly(args, ['sourceId', 'config', 'seconds']) || !isNumberWithin(seconds, 0, 86_400))
        throw new Refusal(422, '预览参数无效')
      const config = settingsOf(args)
      return () => ({ answer: portrait.preview({ sourceId, config, seconds }) })
    },
    'portrait.prepare'(args, caller) {
      const { assetId } = args
      if (!hasOnly(args, ['assetId', 'config']) || !isId(assetId)) throw new Refusal(422, '请选择当前作品原片')
      const config = settingsOf(args)
      // This check and the next run in the same synchronous stretch as the closure that adds the
      // task, so two calls can't both pass them. An `await` in between would break that.
      if (tasks.size >= MOST_TASKS) throw new Refusal(422, '请重新登录后继续处理人像')
      if ([...tasks.values()].some(({ status }) => status === 'running'))
        throw new Refusal(422, '电脑正在美化视频，请先查询原任务')
      return () => {
        const task: PortraitTask = { id: randomUUID(), status: 'running' }
        // Stored before the work starts, since `prepare` ignores the outcome of a task that isn't
        // in the map.
        tasks.set(task.id, task)
        // Copied before the work starts, so the answer says 'running' even if the service fails
        // immediately.
        const answer = Promise.resolve({ ...task })
        void prepare(task, { assetId, config }, caller.generation)
        return { answer, taskId: task.id }
      }
    },
    'portrait.status'(args) {
      const task = taskOf(args)
      return () => ({ answer: Promise.resolve({ ...task }) })
    },
    'portrait.cancel'(args) {
      const task = taskOf(args)
      return () => ({ answer: cancel(task), taskId: task.id })
    },
  }

  return {
    start(operation: unknown, args: PlainRecord, caller: Caller): Started {
      // An own-property check keeps inherited names such as 'toString' from being taken for
      // operations.
      const known = typeof operation === 'string' && Object.hasOwn(operations, operation)
      const begin = known ? operations[operation]?.(args, caller) : undefined
      if (!begin) throw new Refusal(422, '不允许的电脑操作')
      if (!caller.current()) throw new Failure('登录或连接已变化')
      return begin()
    },
    /** A task as it stands now. */
    read(id: string): PortraitTask | null {
      const task = tasks.get(id)
      return task ? { ...task } : null
    },
    forget: () => tasks.clear(),
  }
}
