/**
 * Answers that this window is waiting for. A page may be left and opened again meanwhile: the newest one takes over,
 * and whoever waited before is told null, so that nothing is stored or reported twice.
 */
export function createRelay<Answer extends object>() {
  const running = new Map<string, { answer: Promise<Answer>; last: symbol }>()
  return {
    isAwaited: (id: string): boolean => running.has(id),

    async wait(id: string, ask: () => Promise<Answer>): Promise<Answer | null> {
      const last = Symbol()
      const run = running.get(id) ?? { answer: ask().finally(() => running.delete(id)), last }
      run.last = last
      running.set(id, run)
      try {
        const answer = await run.answer
        return run.last === last ? answer : null
      } catch (error) {
        if (run.last === last) throw error
        return null
      }
    },
  }
}
