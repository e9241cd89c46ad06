import { type RefObject, useInsertionEffect, useRef } from 'react'

/**
 * A value as it was drawn last, for callbacks and work that outlive the drawing that they were made in. Every effect
 * finds the new value there already.
 */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value)
  useInsertionEffect(() => {
    latest.current = value
  })
  return latest
}
