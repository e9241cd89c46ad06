/**
 * Node's fetch gives up after five minutes without a byte. Every request of the program has a limit of its own,
 * and an upload or a long video may well be silent for longer.
 */
export function liftFetchLimits(): void {
  // The HTTP client loads at its first use and leaves its settings under this name.
  new Response()
  const slot = Symbol.for('undici.globalDispatcher.1')
  const holder = globalThis as { [slot]?: { constructor: new (options: object) => object } }
  const current = holder[slot]
  if (current) Object.assign(holder, { [slot]: new current.constructor({ headersTimeout: 0, bodyTimeout: 0 }) })
}
