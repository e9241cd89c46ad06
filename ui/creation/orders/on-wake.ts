const TICK_MS = 5000
/** Longer than timers are delayed on a busy or hidden page. */
const SLEPT_MS = 30_000

/** Calls `listener` after the computer has slept or is online again. Returns a function that unsubscribes. */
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
