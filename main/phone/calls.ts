/*
 * Turns a request body from the phone into a portrait task or a call of the helper's launcher.
 * `rpc` parses the body, passes helper operations on and gives the rest to the portrait tasks,
 * where validation comes before any work. A preparation answers at once with a running task; its
 * outcome lands later in the `tasks` map, where `portrait.status`, or `byKey` with the call's key,
 * finds it. `recorded` ties a key to its call, and `forget` empties both maps.
 */
import { randomUUID } from 'node:crypto'
import {
  hasExactly,
  hasOnly,
  isId,
  isKey,
  isNumberWithin,
  isRecord,
  matches,
  type PlainRecord,
} from '#common/checks.ts'
import { isNormalizedPortraitConfig } from '#common/creation/portrait.ts'
import { Failure, messageOf } from '#common/failure.ts'
import type { PortraitTask } from '#common/phone/calls.ts'
import type { PortraitService } from '../portrait/index.ts'
import { type Caller, type HostAccess, Refusal, type RemoteCalls } from './contract.ts'

/**
 * Finished tasks count too, since they stay in the map until `forget`.
 */
const MOST_TASKS = 30
const isUuid = matches(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)

export type PortraitCalls = Pick<PortraitService, 'current' | 'preview' | 'prepare' | 'cancel'>
/** A running call, with the id of the task that it created or changed. */
export type Started = { answer: Promise<unknown>; taskId?: string }

/** Portrait tasks for the phone. They run on when the connection ends, and the phone polls them. */
function createPortraitTasks({ portrait, generation }: { portrait: PortraitCalls; generation(): number }) {
  // The tasks in here are changed in place; answers carry copies, so they don't change after they
  // are given.
  const tasks = new Map<string, PortraitTask>()

  const settingsOf = ({ config }: PlainRecord) => {
    if (!isNormalizedPortraitConfig(config)) throw new Refusal(422, '人像参数无效')
    return { ...config }
  }

  // A malformed id and an unknown one end in the same 404.
  function taskOf(args: PlainRecord): PortraitTask {
    const task = hasExactly(args, ['id']) && isUuid(args.id) ? tasks.get(args.id) : undefined
    if (!task) throw new Refusal(404, '原任务不存在，请在电脑上查看')
    return task
  }

  /** Stores the outcome in the task even after a cancel, since the finished video may already be in the cloud. */
  async function prepare(task: PortraitTask, input: PlainRecord, startedIn: number): Promise<void> {
    // False once `forget` has emptied the map while the service was still working.
    const isKept = () => tasks.get(task.id) === task
    try {
      const { assetId } = await portrait.prepare(input)
      // A result that arrives in another account generation is dropped: begun in 1 and finished in
      // 2, it leaves the task as it was.
      if (!isKept() || generation() !== startedIn) return
      Object.assign(task, { status: 'succeeded', assetId })
      // A cancel may have marked the task as failed before the video came; its message must not
      // stay beside the success.
      delete task.error
    } catch (error) {
      console.warn('手机发起的人像处理未完成', messageOf(error))
      if (isKept()) Object.assign(task, { status: 'failed', error: '电脑人像处理未完成，请在电脑上查看原任务' })
    }
  }

  async function cancel(task: PortraitTask): Promise<PortraitTask> {
    if (task.status === 'running') {
      // The service gets no id. That suffices because `portrait.prepare` refuses to start while a
      // task in the map is running.
      await portrait.cancel()
      // Race: the task may have succeeded just before the cancel.
      if (task.status !== ('succeeded' as PortraitTask['status']))
        Object.assign(task, { status: 'failed', error: '任务已取消' })
    }
    return { ...task }
  }

  /** Each validates its arguments first and returns a function that starts the work. */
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
      // A missing `config` passes this check and is refused by `settingsOf`, with its own
      // sentence.
      if (!hasOnly(args, ['assetId', 'config']) || !isId(assetId)) throw new Refusal(422, '请选择当前作品原片')
      const config = settingsOf(args)
      if (tasks.size >= MOST_TASKS) throw new Refusal(422, '请重新登录后继续处理人像')
      if ([...tasks.values()].some(({ status }) => status === 'running'))
        throw new Refusal(422, '电脑正在美化视频，请先查询原任务')
      return () => {
        const task: PortraitTask = { id: randomUUID(), status: 'running' }
        tasks.set(task.id, task)
        // Copied before `prepare` begins, so the first answer says running whatever follows.
        const answer = Promise.resolve({ ...task })
        // Not awaited, so the phone gets the id at once. `prepare` catches the service's errors
        // itself and stores them in the task.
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
      // `hasOwn` keeps inherited names such as `toString` from being taken for operations.
      const known = typeof operation === 'string' && Object.hasOwn(operations, operation)
      const begin = known ? operations[operation]?.(args, caller) : undefined
      if (!begin) throw new Refusal(422, '不允许的电脑操作')
      // Comes after the validation and before `begin`, so a caller that is no longer current
      // starts nothing.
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

const MOST_KEYS = 200

type Call = { operation: unknown; args: PlainRecord; key: string }
type Recorded = { signature: string; answer: Promise<unknown>; taskId: string }

function readCall(body: Uint8Array): Call {
  let call: unknown
  try {
    // `fatal` makes invalid UTF-8 throw instead of becoming replacement characters; `call` then
    // stays undefined and fails the check below.
    call = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(body))
  } catch {
    // Invalid JSON is refused below.
  }
  if (!hasExactly(call, ['operation', 'args', 'key']) || !isKey(call.key) || !isRecord(call.args))
    throw new Refusal(422, '电脑操作参数无效')
  return call as Call
}

/**
 * The phone's remote procedure calls. Calls that create or change a portrait task are deduplicated by their idempotency
 * key; those of the helper by its launcher.
 */
export function createRemoteCalls({
  harness,
  portrait,
  generation,
}: {
  harness: Pick<HostAccess, 'mobileLaunch'>
  portrait: PortraitCalls
  /** The account session's. */
  generation(): number
}): RemoteCalls {
  const tasks = createPortraitTasks({ portrait, generation })
  const recorded = new Map<string, Recorded>()

  const helper: Record<string, (args: PlainRecord, key: string) => Promise<unknown>> = {
    'helper.launch'(args, key) {
      if (!hasExactly(args, ['persona', 'text']) && !hasExactly(args, ['persona', 'text', 'sessionId']))
        throw new Refusal(422, '帮手请求无效')
      return harness.mobileLaunch({ ...args, key })
    },
    'helper.history'(args) {
      if (!hasExactly(args, [])) throw new Refusal(422, '帮手查询参数无效')
      return harness.mobileLaunch({ operation: 'helper.history' })
    },
    'helper.status'(args) {
      if (!hasExactly(args, ['key']) || !isKey(args.key)) throw new Refusal(422, '原请求标识无效')
      return harness.mobileLaunch({ operation: 'helper.status', key: args.key })
    },
  }

  async function rpc(body: Uint8Array, caller: Caller): Promise<unknown> {
    const { operation, args, key } = readCall(body)
    const ofHelper = typeof operation === 'string' && Object.hasOwn(helper, operation) && helper[operation]
    // Helper calls take no place in `recorded`, so they still work when the keys are used up.
    if (ofHelper) return ofHelper(args, key)

    // The order of fields counts: the same arguments written in another order are refused as
    // changed.
    const signature = JSON.stringify({ operation, args })
    const earlier = recorded.get(key)
    if (earlier) {
      if (earlier.signature !== signature) throw new Refusal(422, '原请求参数已变化')
      // If the first call rejected, its repeat rejects with the same error.
      await earlier.answer
      const task = tasks.read(earlier.taskId)
      if (!task) throw new Refusal(404, '原任务不存在')
      return task
    }
    // Stands after the lookup, so a repeat can still join its task at the limit.
    if (recorded.size >= MOST_KEYS) throw new Refusal(422, '请重新登录后继续使用电脑能力')
    const { answer, taskId } = tasks.start(operation, args, caller)
    // Nothing is awaited between the lookup and this line, so two calls with one key can't both
    // start a task.
    if (taskId !== undefined) recorded.set(key, { signature, answer, taskId })
    return answer
  }

  return {
    rpc,
    async byKey(key) {
      const call = recorded.get(key)
      await call?.answer
      const task = call && tasks.read(call.taskId)
      if (!task) throw new Refusal(404, '原请求不存在')
      return task
    },
    // Stops no running preparation, but its outcome then finds no task to go to.
    forget() {
      recorded.clear()
      tasks.forget()
    },
  }
}
