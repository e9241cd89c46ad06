import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { Item } from '../talk/item.ts'

/** Loads older turns before the reader comes to them, and keeps what is read where it stands. */
export function useOlder(
  { items, hasOlder }: { items: readonly Item[]; hasOlder: boolean },
  scroller: RefObject<HTMLElement | null>,
  load: () => void,
) {
  const top = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const first = useRef<{ key: string; element: HTMLElement; at: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: looked at again after each load, since the place may still be in sight
  useEffect(() => {
    if (!top.current || !hasOlder) return
    const watcher = new IntersectionObserver(([entry]) => entry?.isIntersecting && load(), {
      root: scroller.current,
      rootMargin: '800px 0px 0px',
    })
    watcher.observe(top.current)
    return () => watcher.disconnect()
  }, [hasOlder, load, scroller, items[0]?.key])

  useLayoutEffect(() => {
    const known = first.current
    const view = scroller.current
    if (known && view && known.key !== items[0]?.key && known.element.isConnected)
      view.scrollTop += known.element.offsetTop - known.at
    const element = list.current?.firstElementChild
    first.current =
      element instanceof HTMLElement && items[0] ? { key: items[0].key, element, at: element.offsetTop } : null
  }, [items, scroller])

  return { top, list }
}
