/*
 * Sorts the phone's calls by operation: those of the helper are checked here and go to its
 * launcher, the others go to the portrait tasks. A call that names a task when it starts is
 * recorded under its key, and a repeat with the same operation and arguments gets that task's
 * present state instead of starting more work.
 */
import { hasExactly, isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import { type Caller, type HostAccess, Refusal, type RemoteCalls } from '../contract.ts'
import { createPortraitTasks, type PortraitCalls } from './portrait.ts'

/**
 * With 200 keys held, a new key is refused even for a call that would not be recorded, as the
 * check comes before `start`.
 */
const MOST_KEYS = 200

type Call = { operation: unknown; args: PlainRecord; key: string }
type Recorded = { signature: string; answer: Promise<unknown>; taskId: string }

function readCall(body: Uint8Array): Call {
  let call: unknown
  try {
    call = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(body))
  } catch {
    // Refused below like any other body that is no call.
  }
  if (!hasExactly(call, ['operation', 'args', 'key']) || !isKey(call.key) || !isRecord(call.args))
    throw new Refusal(422, '电脑操作参数无效')
  return call as Call
}

/**
 * What the phone calls on this computer. Calls that make or change a portrait task are remembered by their key, so that
 * a repeat joins them; what the helper was given is remembered by its launcher.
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
    if (ofHelper) return ofHelper(args, key)

    // Compared as text, so `{a, b}` and `{b, a}` count as different arguments.
    const signature = JSON.stringify({ operation, args })
    const earlier = recorded.get(key)
    if (earlier) {
      if (earlier.signature !== signature) throw new Refusal(422, '原请求参数已变化')
      // The promise stays in the record once settled, so a first call that failed makes its
      // repeats fail alike.
      await earlier.answer
      const task = tasks.read(earlier.taskId)
      if (!task) throw new Refusal(404, '原任务不存在')
      return task
    }
    if (recorded.size >= MOST_KEYS) throw new Refusal(422, '请重新登录后继续使用电脑能力')
    const { answer, taskId } = tasks.start(operation, args, caller)
    // Recorded before the answer settles and with no await since the lookup, so a repeat that
    // comes meanwhile finds this call.
    if (taskId !== undefined) recorded.set(key, { signature, answer, taskId })
    return answer
  }

  return {
    rpc,
    async byKey(key) {
      const call = recorded.get(key)
      await call?.answer
      // An unknown key and a task that is gone both give the 404 below.
      const task = call && tasks.read(call.taskId)
      if (!task) throw new Refusal(404, '原请求不存在')
      return task
    },
    forget() {
      recorded.clear()
      tasks.forget()
    },
  }
}
