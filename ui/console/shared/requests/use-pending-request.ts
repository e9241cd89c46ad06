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
 * Creates in-memory state for each account and enterprise. It outlives the screens and sign-outs, until the program
 * ends.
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

/** The account and enterprise whose console is shown now. */
let present = ''
const waiting = new Map<string, (() => void)[]>()

/**
 * Shows a toast about a write of an account that has been signed out. Toasts end with their account, so this one waits
 * until that account's console is opened again.
 */
export function tellWhenBack(scope: string, tell: () => void): void {
  // The console may still be mounted for a moment after its session has ended.
  if (scope === present && scope === workspaceScopeKey()) tell()
  else waiting.set(scope, [...(waiting.get(scope) ?? []), tell])
}

/** Shows the waiting toasts. Used by the console, which is remounted for every account and enterprise. */
export function useWaitingNotices(): void {
  useEffect(() => {
    present = workspaceScopeKey()
    const notices = waiting.get(present) ?? []
    waiting.delete(present)
    for (const tell of notices) tell()
    return () => {
      present = ''
    }
  }, [])
}

export type Settled<Answer> =
  | { state: 'done'; value: Answer }
  | { state: 'refused' | 'unclear'; message: string; status: number }
  /** The cloud has no record of the request: the user starts again. */
  | { state: 'missing' }
  /** Account or enterprise have changed: the answer is dropped, and the request stays pending for its own account. */
  | { state: 'changed' }

type RequestState = { phase: 'idle' | 'sending' | 'unclear'; body?: unknown }
const idle: RequestState = { phase: 'idle' }

/** Pending requests. Keep this outside the component if they must outlive it. */
export function createPendingMemory() {
  return { store: memoryPendingStore(), states: createStore<Record<string, RequestState>>({}), running: false }
}

type PendingRequestOptions<Body, Answer> = {
  rule: OutcomeRule
  /** Sends the body. The idempotency key stays the same until the outcome is known. */
  send(body: Body, key: string): Promise<Answer>
  /**
   * Looks up the outcome by the idempotency key; null if the cloud doesn't know it. Without it the request is sent
   * again.
   */
  find?(key: string): Promise<Answer | null>
  /** Names the request, if several things can each have a pending one, such as conversations. */
  slot?: string
  /** By default pending requests are forgotten when the component is unmounted. */
  memory?: ReturnType<typeof createPendingMemory>
}

/**
 * Sends one write at a time, idempotently. While its outcome is unclear, no other write is sent, and only the user's
 * click queries the outcome. Nothing is stored on disk.
 */
export function usePendingRequest<Body, Answer>(options: PendingRequestOptions<Body, Answer>) {
  const latest = useLatest(options)
  const [memory] = useState(() => options.memory ?? createPendingMemory())
  const { slot = 'write' } = options
  const state = useStore(memory.states)[slot] ?? idle

  const [sender] = useState(() => {
    const { rule, find } = options
    return createSendOnce<{ answer: Answer }>({
      store: memory.store,
      // Pending work belongs to an account and an enterprise.
      snapshot: () => ({ generation: 0, user: { id: workspaceScopeKey() } }),
      send: async (body, key) => ({ answer: await latest.current.send(body as Body, key).catch(throwSessionChanged) }),
      ...(find && { find: (key: string) => findOutcome(latest.current.find, key) }),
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
    memory.states.set({ [slot]: { phase: 'sending', body } })
    const outcome = settledOf(await work())
    memory.running = false
    const isOpen = outcome.state === 'unclear' || outcome.state === 'changed'
    memory.states.set({ [slot]: isOpen ? { phase: 'unclear', body } : idle })
    return outcome
  }
  const current = () => memory.states.read()[slot] ?? idle

  return {
    busy: state.phase === 'sending',
    unclear: state.phase === 'unclear',
    /** The body of the pending request. */
    get body() {
      return (current().body as Body | undefined) ?? null
    },
    /** The body of the request with an unclear outcome, at the time of the call. */
    open: () => (current().phase === 'unclear' ? (current().body as Body) : null),
    send: (body: Body) => run(body, () => sender.send(slot, body)),
    /** Queries the outcome, or sends the same request again; for the button "查询原…". */
    query: () => run(current().body as Body | undefined, () => sender.resume(slot)),
    /** Forgets the pending request, so that the next one gets a new key. */
    forget() {
      memory.states.set({ [slot]: idle })
      void sender.forget(slot)
    },
  }
}

/** Signing out during a request leaves its outcome unclear. */
function throwSessionChanged(error: unknown): never {
  const code = codeOf(error)
  if (code !== 'AUTH_SESSION_CHANGED' && code !== 'AUTH_SESSION_EXPIRED') throw error
  throw new Failure('登录账号已变化', { code: 'AUTH_SESSION_CHANGED', status: 401, cause: error })
}

/** For `find`: a definite refusal is shown and counts as "not stored". */
export const orNothing = <Answer>(rule: OutcomeRule, answer: Promise<Answer>): Promise<Answer | null> =>
  answer.catch(error => {
    if (isUnclear(rule, error)) throw error
    toastFailure(error)
    return null
  })

async function findOutcome<Answer>(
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

function settledOf<Answer>(outcome: SendOutcome<{ answer: Answer }> | null): Settled<Answer> {
  if (!outcome) return { state: 'missing' }
  if (outcome.state === 'done') return { state: 'done', value: outcome.value.answer }
  if (outcome.state === 'changed') return { state: 'changed' }
  return { state: outcome.state, message: outcome.error.message, status: outcome.error.status }
}
