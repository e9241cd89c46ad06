import { codeOf } from '#common/failure.ts'

const CALL_MS = 40_000

/** Adds a timeout to a call of the runtime. The signal is aborted then, and work that starts late must not run. */
export async function limited<T>(call: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const signal = AbortSignal.timeout(CALL_MS)
  const late = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
  return Promise.race([call(signal), late])
}

/** Whether a read failed permanently, because the conversation's log is damaged or missing. */
export const isLogLost = (error: unknown): boolean =>
  ['session/damaged', 'session/not-found'].includes(codeOf(error) ?? '')
