const reported = new WeakSet<object>()

/** Notes once, with the place that caught it, an error that took a whole screen away. */
export function reportError(error: unknown, caughtBy: string): void {
  if (typeof error === 'object' && error !== null) {
    if (reported.has(error)) return
    reported.add(error)
  }
  console.error(`[${caughtBy}]`, error)
}
