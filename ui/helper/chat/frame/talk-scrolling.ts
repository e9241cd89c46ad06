import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStickToBottom } from 'use-stick-to-bottom'
import type { Item } from '../talk/item.ts'

const openingMs = 600
/** Until the browser has told of the scrolling that came with a new size. */
const settleMs = 50

const motion = () =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : { damping: 0.7, stiffness: 0.08, mass: 1 }

/**
 * Keeps the end of the talk in sight while it grows, until the reader scrolls up. A blank one is read from its top:
 * the first `isBlank` is asked whenever something moves.
 */
export function useFollowing(isBlank: () => boolean) {
  // What comes right after the opening belongs to it: nobody wants to watch it pass by.
  const [opening, setOpening] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setOpening(false), openingMs)
    return () => clearTimeout(timer)
  }, [])
  const following = useStickToBottom({
    initial: 'instant',
    resize: opening ? 'instant' : motion(),
    targetScrollTop: end => (isBlank() ? 0 : end),
  })
  const { scrollRef, scrollToBottom, state } = following

  // The composer grows with what is typed, and a phone's keyboard comes up: the end stays above them.
  useEffect(() => {
    const view = scrollRef.current
    if (!view) return
    let again: ReturnType<typeof setTimeout> | undefined
    const watcher = new ResizeObserver(() => {
      if (!state.isAtBottom) return
      void scrollToBottom('instant')
      // In a view that grows the end moves down by itself, which is then taken for a reader who scrolls up.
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
