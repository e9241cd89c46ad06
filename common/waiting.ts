/** A pause that ends early, with the signal's reason, when `signal` aborts. */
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

/** The wait before another attempt: 250, 500, 1000, then 2000 ms. `attempt` counts from 1. */
export const backOff = (attempt: number) => Math.min(2000, 250 * 2 ** (attempt - 1))

/** Settles like `work`, or fails with `late()` when that takes longer than `ms`. */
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
 * Reads something that moves on elsewhere until it has ended, and hands every state to `seen`.
 * A read that fails is tried again at the next turn; `patience` failures in a row end the following.
 */
export async function follow<State>(options: {
  read(): Promise<State>
  ended(state: State): boolean
  seen?(state: State): void
  everyMs: number
  patience?: number
  signal?: AbortSignal
}): Promise<State> {
  const { read, ended, seen, everyMs, patience = 1, signal } = options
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
    await pause(everyMs, signal)
  }
}
