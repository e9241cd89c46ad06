/** Helpers that order, join and limit asynchronous work. */

export type SerialQueue = {
  /** Runs `work` after everything that was queued before it, whether that succeeded or failed. */
  <T>(work: () => Promise<T> | T): Promise<T>
  /** Resolves when all work queued so far has settled. */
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
  /** Joins the call that is already running under this key, or starts `work`. */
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

/** Runs at most `slots` tasks at once; the others wait in order of arrival. */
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
  /** Registers a request. Send `id` with the message; `answer` settles with the other side's reply. */
  open(options?: { signal?: AbortSignal; timeoutMs?: number; onTimeout?: () => Error }): {
    id: Id
    answer: Promise<Answer>
  }
  /** Resolves the request. False if no request waits under this id (any more). */
  settle(id: Id, answer: Answer): boolean
  fail(id: Id, error: Error): boolean
  /** Rejects every waiting request, as when the channel is lost. */
  failAll(error: Error): void
  readonly size: number
}

/** Matches requests and answers on a message channel by id: 1, 2, 3 … unless `nextId` makes the ids. */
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
