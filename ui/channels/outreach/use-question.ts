import { useEffect, useState } from 'react'

/** Asks for confirmation in the middle of saving. Resolves to false if the component unmounts or asks again. */
export function useQuestion() {
  const [{ count, resolve }, set] = useState<{ count: number; resolve: ((agrees: boolean) => void) | null }>({
    count: 0,
    resolve: null,
  })
  useEffect(() => () => resolve?.(false), [resolve])
  return {
    /** The dialog's key: a question that is asked again from a newer dialog has to lie above that one. */
    count,
    isOpen: resolve !== null,
    ask: () => new Promise<boolean>(settle => set(last => ({ count: last.count + 1, resolve: settle }))),
    answer(agrees: boolean) {
      resolve?.(agrees)
      set({ count, resolve: null })
    },
  }
}
