import { singleFlight } from '#common/queues.ts'

/**
 * Answers that this window is waiting for. A page may be left and opened again meanwhile: the newest one takes over,
 * and whoever waited before is told null, so that nothing is stored or reported twice.
 */
export function createNewestWaiter<Answer extends object>() {
  const once = singleFlight()
  /** Who has begun last to wait for each. */
  const newest = new Map<string, symbol>()
  return {
    isAwaited: once.has,

    async wait(id: string, ask: () => Promise<Answer>): Promise<Answer | null> {
      const mine = Symbol()
      newest.set(id, mine)
      try {
        const answer = await once(id, ask)
        return newest.get(id) === mine ? answer : null
      } catch (error) {
        if (newest.get(id) === mine) throw error
        return null
      }
    },
  }
}
