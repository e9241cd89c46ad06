import type { MediaOperation } from '#common/agent/media.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import type { Execution, Session } from '#platform/agent/contract.ts'
import { cancelled } from './bridge.ts'

/** States that don't change by themselves, so that polling needs no delay. */
const settledStates: readonly unknown[] = ['ready', 'succeeded', 'failed', 'cancelled', 'rejected']

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** The state of each part of a plan, a flow or a poster; the error code of a refused poll. */
function statesOf(answer: unknown): unknown[] {
  const { error, tasks, steps, status } = isRecord(answer) ? answer : {}
  if (isRecord(error)) return [error.code]
  if (steps) return recordsIn(steps).map(({ state }) => state)
  return tasks ? recordsIn(tasks).map(({ job }) => (isRecord(job) ? job.status : null)) : [status]
}

/** What a call polls; null for a call that does more than polling. */
function subjectOf(operation: MediaOperation, args: PlainRecord): string | null {
  const { action, plan_id, job_id, flow_id, key } = args
  const onlyPolls = operation === 'status' || action === 'status' || action === 'plan_status'
  return onlyPolls ? JSON.stringify([action, plan_id, job_id, flow_id, key]) : null
}

/** The model gets no new messages during its turn, so the user would have to wait as long as a video takes. */
const USER_IS_WAITING =
  '用户又发来了消息，正在等你回答。任务照常进行，不用等它：先用一句话说明进度，结束这次回答；回答完新消息，再接着查。'

type Caller = Pick<Execution, 'signal' | 'turn'> & { agent: { session: Pick<Session, 'snapshotEvents'> } }
type TurnPolls = { turn: number; states: Map<string, string>; wasInterrupted: boolean }

/** Whether the user has sent something since the turn began. */
const hasNewMessage = ({ agent }: Caller) =>
  agent.session.snapshotEvents().findLast(({ type }) => type === 'turn/start' || type === 'agent/inbox/spliced')
    ?.type === 'agent/inbox/spliced'

/**
 * Throttles status polls by delaying their answers: a model can't wait by itself, and each of its calls sends the whole
 * conversation. The first poll of a turn is answered at once, later ones when something has changed. No request stays
 * open during the delay, so other conversations continue. A new message from the user ends the wait, once per turn.
 */
export function createPollThrottle({ everyMs = 2000, longestMs = 20_000 } = {}) {
  const polls = new WeakMap<object, TurnPolls>()

  function pollsOf({ agent, turn }: Caller): TurnPolls {
    const known = polls.get(agent)
    if (known && known.turn === turn) return known
    const fresh = { turn, states: new Map<string, string>(), wasInterrupted: false }
    polls.set(agent, fresh)
    return fresh
  }

  return async function throttledPoll(
    { operation, args: given, exec }: { operation: MediaOperation; args: PlainRecord; exec: Caller },
    ask: (args: PlainRecord) => Promise<unknown>,
  ): Promise<unknown> {
    // The main process has one queue for the media of all conversations: whoever waited there would hold up the others.
    const { wait_seconds, ...args } = given
    const subject = subjectOf(operation, args)
    if (!subject) {
      const poll = { operation, args: { action: 'status', flow_id: args.flow_id }, exec }
      if (wait_seconds && args.action === 'result') await throttledPoll(poll, ask)
      return ask(args)
    }
    const known = pollsOf(exec)
    const before = known.states.get(subject)
    const end = Date.now() + longestMs
    for (;;) {
      const answer = await ask(args)
      const states = statesOf(answer)
      const now = JSON.stringify(states)
      known.states.set(subject, now)
      if (now !== before || states.every(state => settledStates.includes(state))) return answer
      if (!known.wasInterrupted && hasNewMessage(exec)) {
        known.wasInterrupted = true
        throw new Failure(USER_IS_WAITING)
      }
      if (Date.now() + everyMs > end) return answer
      await pause(everyMs, exec.signal).catch(() => {
        throw cancelled()
      })
    }
  }
}
