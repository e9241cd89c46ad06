import { type RefObject, useEffect } from 'react'
import type { Item } from '../talk/item.ts'

const mark = 'data-rests'

/**
 * Marks what has been drawn once, so that the browser leaves it out while it is out of sight: a long talk costs no more
 * than a short one. It keeps the height that it had, which another width changes.
 */
export function useResting(list: RefObject<HTMLElement | null>, items: readonly Item[]) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was added has to be marked, too
  useEffect(() => {
    const element = list.current
    if (!element) return
    let frame = 0
    // Heights are remembered at the end of a frame, so the next one may use them.
    const rest = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        frame = requestAnimationFrame(() => {
          for (const child of element.querySelectorAll(`:scope > :not([${mark}])`)) child.setAttribute(mark, '')
        })
      })
    }
    let width = element.clientWidth
    const watcher = new ResizeObserver(() => {
      if (element.clientWidth === width) return
      width = element.clientWidth
      for (const child of element.children) child.removeAttribute(mark)
      rest()
    })
    watcher.observe(element)
    rest()
    return () => {
      cancelAnimationFrame(frame)
      watcher.disconnect()
    }
  }, [list, items.length])
}
