const TICK_MS = 5000
/** A busy page, or one that isn't shown, is late now and then. */
const SLEPT_MS = 30_000

/** Calls when the computer has slept or has its network back, until the answered function is called. */
export function onWake(listener: () => void): () => void {
  let last = Date.now()
  const timer = setInterval(() => {
    const passed = Date.now() - last
    last += passed
    if (passed > SLEPT_MS) listener()
  }, TICK_MS)
  window.addEventListener('online', listener)
  return () => {
    clearInterval(timer)
    window.removeEventListener('online', listener)
  }
}
