/** Waits. Rejects with the signal's reason as soon as `signal` aborts. */
export function pause(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const stop = () => {
      clearTimeout(timer)
      reject(signal?.reason)
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop)
      resolve()
    }, ms)
    signal?.addEventListener('abort', stop, { once: true })
  })
}

/** Exponential back-off: 250, 500, 1000, then 2000 ms. `attempt` counts from 1. */
export const backOff = (attempt: number) => Math.min(2000, 250 * 2 ** (attempt - 1))

/** Adds a timeout: rejects with `late()` if `work` takes longer than `ms`. */
export async function within<T>(ms: number, work: Promise<T>, late: () => Error): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(late()), ms)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Waits for work that can't be stopped, such as an open dialog. Null as soon as `signal` aborts; what the work still
 * brings is dropped.
 */
export async function unlessAborted<T>(work: Promise<T>, signal?: AbortSignal): Promise<T | null> {
  if (!signal) return work
  let stop = () => {}
  const aborted = new Promise<null>(resolve => {
    stop = () => resolve(null)
    if (signal.aborted) stop()
    else signal.addEventListener('abort', stop, { once: true })
  })
  try {
    return await Promise.race([work, aborted])
  } finally {
    signal.removeEventListener('abort', stop)
  }
}

/**
 * Polls until `ended` accepts a state, and passes every state to `seen`. Failed reads are retried; `patience` failures
 * in a row reject. After `limit` it rejects with `late()`, unless the state has ended by then.
 */
export async function follow<State>(options: {
  read(): Promise<State>
  ended(state: State): boolean
  seen?(state: State): void
  everyMs: number
  patience?: number
  limit?: { ms: number; late(): Error }
  signal?: AbortSignal
}): Promise<State> {
  const { read, ended, seen, everyMs, patience = 1, limit, signal } = options
  const began = Date.now()
  let failures = 0
  for (;;) {
    signal?.throwIfAborted()
    const [outcome] = await Promise.allSettled([read()])
    signal?.throwIfAborted()
    if (outcome.status === 'fulfilled') {
      failures = 0
      seen?.(outcome.value)
      if (ended(outcome.value)) return outcome.value
    } else if (++failures >= patience) throw outcome.reason
    if (limit && Date.now() - began >= limit.ms) throw limit.late()
    await pause(everyMs, signal)
  }
}
