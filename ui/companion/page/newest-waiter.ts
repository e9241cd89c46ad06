import { singleFlight } from '#common/queues.ts'

/**
 * Shares pending answers between mounts of a page. Only the newest waiter for an answer gets it; earlier ones, whose
 * page was left and opened again, get null, so that nothing is stored or reported twice.
 */
export function createNewestWaiter<Answer extends object>() {
  const once = singleFlight()
  /** The newest waiter for each answer. */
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
