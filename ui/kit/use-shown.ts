import { type RefObject, useEffect, useRef } from 'react'

/** Whether the component still stands on the screen: for what comes back after a wait. */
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
