import { useCallback, useEffect, useState } from 'react'

/** What the button of the next step says meanwhile. */
export const READING = '正在读取素材…'

/** Reports that a medium is being read, and returns the function that reports its end. */
export type BeginReading = () => () => void

/**
 * Whether any part of a screen is still reading a medium that the user has chosen: what the screen sends on meanwhile
 * would lack it, or have the one before.
 */
export function useReading(): { reading: boolean; beginReading: BeginReading } {
  const [count, setCount] = useState(0)
  const beginReading = useCallback(() => {
    setCount(before => before + 1)
    return () => setCount(before => before - 1)
  }, [])
  return { reading: count > 0, beginReading }
}

/** Reports to the screen for as long as one of its parts is `busy` reading. */
export function useReportReading(busy: boolean, beginReading: BeginReading): void {
  useEffect(() => (busy ? beginReading() : undefined), [busy, beginReading])
}
