import { codeOf } from '#common/failure.ts'

const CALL_MS = 40_000

/** Bounds a call of the runtime. What comes too late finds its signal aborted and must not begin any more. */
export async function limited<T>(call: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const signal = AbortSignal.timeout(CALL_MS)
  const late = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
  return Promise.race([call(signal), late])
}

/** Whether a read failed because the conversation's log is damaged or missing, which no retry can mend. */
export const isLogLost = (error: unknown): boolean =>
  ['session/damaged', 'session/not-found'].includes(codeOf(error) ?? '')
