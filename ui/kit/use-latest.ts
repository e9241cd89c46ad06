import { type RefObject, useInsertionEffect, useRef } from 'react'

/**
 * The newest value in a ref, for callbacks and async work that would otherwise keep a stale closure. It is updated
 * before any effect of the same render runs.
 */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value)
  useInsertionEffect(() => {
    latest.current = value
  })
  return latest
}
