import { type RefObject, useEffect, useRef } from 'react'

/** True until the component is unmounted: for results that arrive after a wait. */
export function useShown(): Readonly<RefObject<boolean>> {
  const shown = useRef(true)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  return shown
}
