/** Up to this difference the computer's clock counts as right: an answer takes a while, and may have whole seconds. */
const TOLERANCE_MS = 60_000

let told: { time: number; at: number } | undefined
const listeners = new Set<() => void>()

/** Notes the time in an answer that has just come from the cloud, in Unix seconds. */
export function noteCloudTime(seconds: number): void {
  const time = seconds * 1000
  told = Math.abs(time - Date.now()) <= TOLERANCE_MS ? undefined : { time, at: performance.now() }
  for (const listener of listeners) listener()
}

/** Whether the computer's clock is known to be wrong. What was judged by it is judged anew when this changes. */
export const isClockWrong = () => told !== undefined

/** Calls `listener` after every `noteCloudTime`. Returns a function that unsubscribes. */
export function onCloudTime(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Trusts the computer's clock again, as before the first answer. */
export const forgetCloudTime = () => {
  told = undefined
}

/**
 * The present time in milliseconds, by the cloud's clock: what the cloud says to expire is compared with it. It is the
 * computer's time unless an answer has shown that clock to be wrong. From then on it follows the monotonic clock, because
 * the system may correct the other one at any moment.
 */
export const cloudNow = (): number => (told ? told.time + performance.now() - told.at : Date.now())
