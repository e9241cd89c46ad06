import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStickToBottom } from 'use-stick-to-bottom'
import type { Item } from '../talk/item.ts'

const openingMs = 600
/** The time until the scroll events caused by a resize have been dispatched. */
const settleMs = 50

const motion = () =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : { damping: 0.7, stiffness: 0.08, mass: 1 }

/**
 * Auto-scroll: keeps the end of the conversation in view until the reader scrolls up. An empty one stays at its top.
 * The `isEmpty` of the first render is called at each change, so it must not depend on later props (stale closure).
 */
export function useAutoScroll(isEmpty: () => boolean) {
  // No smooth scrolling for content that arrives right after opening.
  const [opening, setOpening] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setOpening(false), openingMs)
    return () => clearTimeout(timer)
  }, [])
  const following = useStickToBottom({
    initial: 'instant',
    resize: opening ? 'instant' : motion(),
    targetScrollTop: end => (isEmpty() ? 0 : end),
  })
  const { scrollRef, scrollToBottom, state } = following

  // Keeps the end in view when a growing composer or a phone's keyboard shrinks the scroll area.
  useEffect(() => {
    const view = scrollRef.current
    if (!view) return
    let again: ReturnType<typeof setTimeout> | undefined
    const watcher = new ResizeObserver(() => {
      if (!state.isAtBottom) return
      void scrollToBottom('instant')
      // When the area grows, the library mistakes the resulting scroll event for a reader who scrolls up.
      clearTimeout(again)
      again = setTimeout(() => void scrollToBottom('instant'), settleMs)
    })
    watcher.observe(view)
    return () => {
      watcher.disconnect()
      clearTimeout(again)
    }
  }, [scrollRef, scrollToBottom, state])

  return following
}

/** Infinite scroll upwards: loads older turns in advance and keeps the reading position. */
export function useOlderTurns(
  { items, hasOlder }: { items: readonly Item[]; hasOlder: boolean },
  scroller: RefObject<HTMLElement | null>,
  load: () => void,
) {
  const top = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const first = useRef<{ key: string; element: HTMLElement; at: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: observes again after each load, as the top may still be in view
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

const mark = 'data-rests'

/**
 * Marks rendered items for `content-visibility: auto`, so that the browser skips those outside the viewport. Their
 * remembered heights become invalid when the width changes, so the marks are removed and set again.
 */
export function useSkippedRendering(list: RefObject<HTMLElement | null>, items: readonly Item[]) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: marks new items, too
  useEffect(() => {
    const element = list.current
    if (!element) return
    let frame = 0
    // Waits two frames: the browser remembers an item's height at the end of the frame in which it was rendered.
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
