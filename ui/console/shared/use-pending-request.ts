import { useEffect, useRef, useState } from 'react'
import { createSendOnce, type Found, memoryPendingStore, type SendOutcome } from '#common/send-once.ts'
import { type OutcomeRule, settlesBy } from './outcome-rules.ts'
import { CustomerRequestError, newRequestKey, workspaceScopeKey } from './request.ts'

export type Settled<Answer> =
  | { state: 'done'; value: Answer }
  | { state: 'refused' | 'unclear'; message: string; status: number }
  /** The cloud has never stored the request: the user starts again. */
  | { state: 'missing' }
  /** Another enterprise or account: what came is of no use. */
  | { state: 'changed' }

export type PendingRequestOptions<Body, Answer> = {
  rule: OutcomeRule
  /** Sends exactly this body; the key stays the same until the outcome is known. */
  send(body: Body, key: string): Promise<Answer>
  /** Reads what became of a key; null when the cloud doesn't know it. Without it the same request is sent again. */
  find?(key: string): Promise<Answer | null>
}

/**
 * One write at a time. While its outcome is unknown, nothing else is sent in its place and only the user's press asks
 * for it. Nothing is stored: it ends with its screen.
 */
export function usePendingRequest<Body, Answer>(options: PendingRequestOptions<Body, Answer>) {
  const latest = useRef(options)
  latest.current = options
  const mounted = useRef(true)
  useEffect(() => {
    mounted.current = true
    return () => {
      mounted.current = false
    }
  }, [])
  const [state, setState] = useState<{ phase: 'idle' | 'sending' | 'unclear'; message: string }>({
    phase: 'idle',
    message: '',
  })
  const running = useRef(false)
  const pending = useRef<Body | null>(null)

  const [sender] = useState(() => {
    const { rule, find } = options
    return createSendOnce<{ answer: Answer }>({
      store: memoryPendingStore(),
      // The enterprise is part of whom the work belongs to.
      snapshot: () => ({ generation: 0, user: { id: workspaceScopeKey() } }),
      send: async (body, key) => ({ answer: await latest.current.send(body as Body, key) }),
      ...(find && { find: (key: string) => found(latest.current.find, key) }),
      settles: settlesBy(rule),
      asks: 'when resumed',
      newKey: newRequestKey,
    })
  })

  async function run(work: () => Promise<SendOutcome<{ answer: Answer }> | null>): Promise<Settled<Answer>> {
    if (running.current) return { state: 'changed' }
    running.current = true
    setState({ phase: 'sending', message: '' })
    const outcome = read(await work())
    running.current = false
    if (outcome.state !== 'unclear') pending.current = null
    if (mounted.current) {
      const message = 'message' in outcome ? outcome.message : ''
      setState({ phase: outcome.state === 'unclear' ? 'unclear' : 'idle', message })
    }
    return outcome
  }

  return {
    ...state,
    busy: state.phase === 'sending',
    unclear: state.phase === 'unclear',
    /** What was sent and has no known outcome yet. */
    get body() {
      return pending.current
    },
    send(body: Body) {
      return run(() => {
        pending.current = body
        return sender.send('write', body)
      })
    },
    /** The press on "查询原…". */
    query: () => run(() => sender.resume('write')),
    clearMessage: () => setState(({ phase }) => ({ phase, message: '' })),
  }
}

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
