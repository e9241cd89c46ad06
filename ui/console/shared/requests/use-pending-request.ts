import { useEffect, useState } from 'react'
import { codeOf, Failure } from '#common/failure.ts'
import { createSendOnce, type Found, memoryPendingStore, type SendOutcome } from '#common/send-once.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import {
  CustomerRequestError,
  isUnclear,
  newRequestKey,
  type OutcomeRule,
  settlesBy,
  workspaceScopeKey,
} from './request.ts'

/**
 * In-memory state that outlives its screens: one for each account and enterprise, as long as the program runs, and found
 * again at the account's next sign-in.
 */
export function accountMemory<Memory>(create: (scope: string) => Memory): () => Memory {
  const memories = new Map<string, Memory>()
  return () => {
    const scope = workspaceScopeKey()
    const memory = memories.get(scope) ?? create(scope)
    memories.set(scope, memory)
    return memory
  }
}

/** The account and enterprise whose console is on the screen. */
let present = ''
const owed = new Map<string, (() => void)[]>()

/**
 * Tells what became of a write whose account was signed out before the answer came: notices end with their account, so
 * this one waits until its console is opened again.
 */
export function tellWhenBack(scope: string, tell: () => void): void {
  if (scope === present) tell()
  else owed.set(scope, [...(owed.get(scope) ?? []), tell])
}

/** For the console itself, which is mounted anew for every account and enterprise. */
export function useOwedNotices(): void {
  useEffect(() => {
    present = workspaceScopeKey()
    const notices = owed.get(present) ?? []
    owed.delete(present)
    for (const tell of notices) tell()
    return () => {
      present = ''
    }
  }, [])
}

export type Settled<Answer> =
  | { state: 'done'; value: Answer }
  | { state: 'refused' | 'unclear'; message: string; status: number }
  /** The cloud has never stored the request: the user starts again. */
  | { state: 'missing' }
  /** Another enterprise or account: what came is of no use, and the request stays open for its own. */
  | { state: 'changed' }

type Standing = { phase: 'idle' | 'sending' | 'unclear'; body?: unknown }
const idle: Standing = { phase: 'idle' }

/** What was sent and has no known outcome yet. Whoever holds it outside a component finds it there again. */
export function createPendingMemory() {
  return { store: memoryPendingStore(), standing: createStore<Record<string, Standing>>({}), running: false }
}

export type PendingRequestOptions<Body, Answer> = {
  rule: OutcomeRule
  /** Sends exactly this body; the key stays the same until the outcome is known. */
  send(body: Body, key: string): Promise<Answer>
  /** Reads what became of a key; null when the cloud doesn't know it. Without it the same request is sent again. */
  find?(key: string): Promise<Answer | null>
  /** For several things that each have an open request of their own, such as conversations: the one that is shown. */
  slot?: string
  /** By default everything ends with its screen. */
  memory?: ReturnType<typeof createPendingMemory>
}

/**
 * One write at a time. While its outcome is unknown, nothing else is sent in its place and only the user's press asks
 * for it. Nothing is stored on the disk.
 */
export function usePendingRequest<Body, Answer>(options: PendingRequestOptions<Body, Answer>) {
  const latest = useLatest(options)
  const [memory] = useState(() => options.memory ?? createPendingMemory())
  const { slot = 'write' } = options
  const state = useStore(memory.standing)[slot] ?? idle

  const [sender] = useState(() => {
    const { rule, find } = options
    return createSendOnce<{ answer: Answer }>({
      store: memory.store,
      // The enterprise is part of whom the work belongs to.
      snapshot: () => ({ generation: 0, user: { id: workspaceScopeKey() } }),
      send: async (body, key) => ({ answer: await latest.current.send(body as Body, key).catch(throwLeaving) }),
      ...(find && { find: (key: string) => found(latest.current.find, key) }),
      settles: settlesBy(rule),
      asks: 'when resumed',
      newKey: newRequestKey,
    })
  })

  async function run(
    body: Body | undefined,
    work: () => Promise<SendOutcome<{ answer: Answer }> | null>,
  ): Promise<Settled<Answer>> {
    if (memory.running) return { state: 'changed' }
    memory.running = true
    memory.standing.set({ [slot]: { phase: 'sending', body } })
    const outcome = read(await work())
    memory.running = false
    const isOpen = outcome.state === 'unclear' || outcome.state === 'changed'
    memory.standing.set({ [slot]: isOpen ? { phase: 'unclear', body } : idle })
    return outcome
  }
  const current = () => memory.standing.read()[slot] ?? idle

  return {
    busy: state.phase === 'sending',
    unclear: state.phase === 'unclear',
    /** What was sent and has no known outcome yet. */
    get body() {
      return (current().body as Body | undefined) ?? null
    },
    /** The request without a known outcome, as it is at the moment of the call. */
    open: () => (current().phase === 'unclear' ? (current().body as Body) : null),
    send: (body: Body) => run(body, () => sender.send(slot, body)),
    /** The press on "查询原…". */
    query: () => run(current().body as Body | undefined, () => sender.resume(slot)),
    /** Gives up what has no known outcome: the next request is a new one. */
    forget() {
      memory.standing.set({ [slot]: idle })
      void sender.forget(slot)
    },
  }
}

/** A sign-out while the answer was on its way says nothing about the request. */
function throwLeaving(error: unknown): never {
  const code = codeOf(error)
  if (code !== 'AUTH_SESSION_CHANGED' && code !== 'AUTH_SESSION_EXPIRED') throw error
  throw new Failure('登录账号已变化', { code: 'AUTH_SESSION_CHANGED', status: 401, cause: error })
}

/** For `find`: a definite refusal is told and ends the request, as if nothing had been stored. */
export const orNothing = <Answer>(rule: OutcomeRule, answer: Promise<Answer>): Promise<Answer | null> =>
  answer.catch(error => {
    if (isUnclear(rule, error)) throw error
    toastFailure(error)
    return null
  })

async function found<Answer>(
  find: ((key: string) => Promise<Answer | null>) | undefined,
  key: string,
): Promise<Found<{ answer: Answer }>> {
  try {
    const answer = (await find?.(key)) ?? null
    return answer === null ? { state: 'none' } : { state: 'found', value: { answer } }
  } catch (error) {
    if (error instanceof CustomerRequestError && error.status === 404) return { state: 'none' }
    const status = error instanceof CustomerRequestError ? error.status : 0
    return { state: 'unclear', error: { status, message: error instanceof Error ? error.message : String(error) } }
  }
}

function read<Answer>(outcome: SendOutcome<{ answer: Answer }> | null): Settled<Answer> {
  if (!outcome) return { state: 'missing' }
  if (outcome.state === 'done') return { state: 'done', value: outcome.value.answer }
  if (outcome.state === 'changed') return { state: 'changed' }
  return { state: outcome.state, message: outcome.error.message, status: outcome.error.status }
}
