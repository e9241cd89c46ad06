import type { MediaOperation } from '#common/agent/media.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { pause } from '#common/waiting.ts'
import { cancelled } from './bridge.ts'

/** Where nothing moves on by itself: a second look needs no wait. */
const atRest: readonly unknown[] = ['ready', 'succeeded', 'failed', 'cancelled', 'rejected']

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** How each part of a plan, a flow or a poster stands; of a refused look its code. */
function statesOf(answer: unknown): unknown[] {
  const { error, tasks, steps, status } = isRecord(answer) ? answer : {}
  if (isRecord(error)) return [error.code]
  if (steps) return recordsIn(steps).map(({ state }) => state)
  return tasks ? recordsIn(tasks).map(({ job }) => (isRecord(job) ? job.status : null)) : [status]
}

/** What a call asks after; nothing where it does more than that. */
function subjectOf(operation: MediaOperation, args: PlainRecord): string | null {
  const { action, plan_id, job_id, flow_id, key } = args
  const onlyLooks = operation === 'status' || action === 'status' || action === 'plan_status'
  return onlyLooks ? JSON.stringify([action, plan_id, job_id, flow_id, key]) : null
}

type Asker = { agent: object; turn: number; signal: AbortSignal }
type Seen = { turn: number; states: Map<string, string> }

/**
 * Has a model wait that asks after the same thing again and again: it can't wait by itself, and every one of its calls
 * sends the whole conversation. The first look of a turn is answered at once, a further one when something has changed.
 * No request is open meanwhile, so other conversations go on.
 */
export function createLooks({ everyMs = 2000, longestMs = 20_000 } = {}) {
  const seen = new WeakMap<object, Seen>()

  function statesIn({ agent, turn }: Asker) {
    const known = seen.get(agent)
    if (known && known.turn === turn) return known.states
    const states = new Map<string, string>()
    seen.set(agent, { turn, states })
    return states
  }

  return async function look(
    { operation, args, exec }: { operation: MediaOperation; args: PlainRecord; exec: Asker },
    ask: () => Promise<unknown>,
  ): Promise<unknown> {
    const subject = subjectOf(operation, args)
    if (!subject) return ask()
    const known = statesIn(exec)
    const before = known.get(subject)
    const end = Date.now() + longestMs
    for (;;) {
      const answer = await ask()
      const states = statesOf(answer)
      const now = JSON.stringify(states)
      known.set(subject, now)
      if (now !== before || states.every(state => atRest.includes(state)) || Date.now() + everyMs > end) return answer
      await pause(everyMs, exec.signal).catch(() => {
        throw cancelled()
      })
    }
  }
}
