/** Small orderings of asynchronous work. None of them knows what the work is. */

export type SerialQueue = {
  /** Runs `work` when everything queued before it has settled, whatever the outcome. */
  <T>(work: () => Promise<T> | T): Promise<T>
  /** Settles when all work queued until now has settled. */
  idle(): Promise<void>
}

export function serialQueue(): SerialQueue {
  let tail: Promise<unknown> = Promise.resolve()
  const queue = <T>(work: () => Promise<T> | T): Promise<T> => {
    const run = tail.then(work)
    tail = run.catch(() => {})
    return run
  }
  return Object.assign(queue, { idle: async () => void (await tail) })
}

type SingleFlight = {
  /** Joins the running work under this key, or starts it. */
  <T>(key: string, work: () => Promise<T>): Promise<T>
  has(key: string): boolean
}

export function singleFlight(): SingleFlight {
  const running = new Map<string, Promise<unknown>>()
  const flight = <T>(key: string, work: () => Promise<T>): Promise<T> => {
    const joined = running.get(key)
    if (joined) return joined as Promise<T>
    const started = work().finally(() => running.delete(key))
    running.set(key, started)
    return started
  }
  return Object.assign(flight, { has: (key: string) => running.has(key) })
}

/** At most `slots` pieces of work at once; the rest wait in arrival order. */
export function limiter(slots: number) {
  let free = slots
  const waiting: (() => void)[] = []
  return async <T>(work: () => Promise<T>): Promise<T> => {
    if (free > 0) free--
    else await new Promise<void>(resolve => waiting.push(resolve))
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free++
    }
  }
}

export type PendingTable<Answer, Id = number> = {
  /** Opens a request; `id` goes out with the message, `answer` settles when the other side has spoken. */
  open(options?: { signal?: AbortSignal; timeoutMs?: number; onTimeout?: () => Error }): {
    id: Id
    answer: Promise<Answer>
  }
  /** False when nobody waits for this id (any more). */
  settle(id: Id, answer: Answer): boolean
  fail(id: Id, error: Error): boolean
  /** The channel is lost: everybody who waits hears why. */
  failAll(error: Error): void
  readonly size: number
}

/** The requests that wait for their answers over one message channel, numbered from 1 unless `nextId` names them. */
export function pendingTable<Answer>(): PendingTable<Answer>
export function pendingTable<Answer, Id>(nextId: () => Id): PendingTable<Answer, Id>
export function pendingTable<Answer>(nextId?: () => unknown): PendingTable<Answer, unknown> {
  type Entry = { resolve(answer: Answer): void; reject(error: Error): void; close(): void }
  const entries = new Map<unknown, Entry>()
  let last = 0
  const take = (id: unknown) => {
    const entry = entries.get(id)
    entries.delete(id)
    entry?.close()
    return entry
  }
  const fail = (id: unknown, error: Error) => {
    const entry = take(id)
    entry?.reject(error)
    return entry !== undefined
  }
  return {
    open({ signal, timeoutMs, onTimeout } = {}) {
      const id = nextId ? nextId() : ++last
      const answer = new Promise<Answer>((resolve, reject) => {
        const aborted = () =>
          fail(id, signal?.reason instanceof Error ? signal.reason : new Error('The request was aborted'))
        const timer =
          timeoutMs === undefined
            ? undefined
            : setTimeout(() => fail(id, onTimeout?.() ?? new Error('No answer in time')), timeoutMs)
        entries.set(id, {
          resolve,
          reject,
          close() {
            clearTimeout(timer)
            signal?.removeEventListener('abort', aborted)
          },
        })
        if (signal?.aborted) aborted()
        else signal?.addEventListener('abort', aborted, { once: true })
      })
      return { id, answer }
    },
    settle(id, answer) {
      const entry = take(id)
      entry?.resolve(answer)
      return entry !== undefined
    },
    fail,
    failAll(error) {
      for (const id of [...entries.keys()]) fail(id, error)
    },
    get size() {
      return entries.size
    },
  }
}
