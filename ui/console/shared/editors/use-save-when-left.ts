import { useEffect, useState } from 'react'

/**
 * For settings that save each field when it is left. The fields stay editable while a save runs: one that is left
 * meanwhile waits until the next save is `possible`.
 */
export function useSaveWhenLeft<Field extends string>(possible: boolean, save: (field: Field) => void) {
  const [waiting, setWaiting] = useState<readonly Field[]>([])
  useEffect(() => {
    const [next, ...rest] = waiting
    if (next === undefined || !possible) return
    setWaiting(rest)
    save(next)
  })
  return {
    leave(field: Field) {
      // At once if possible: the window may be closing.
      if (possible) save(field)
      else setWaiting(all => [...new Set([...all, field])])
    },
    /** Nothing is saved until a field is left again. */
    drop: () => setWaiting([]),
  }
}
