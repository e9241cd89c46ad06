import { type RefObject, useEffect, useState } from 'react'
import { type Box, holeOf } from '#ui/kit/parts/over/shade.ts'
import { scrollerOf } from '#ui/kit/parts/scroll-tabs.tsx'

const MARGIN = 8
/** A section draws itself within a few frames; one that never does has no such place. */
const MOST_LOOKS = 30

export type Highlight = { hole: Box; area: { width: number; height: number } }

/** A long text goes on below the edge of what scrolls it. */
const inBoth = (one: Box, other: Box): Box => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
})

/** Where the element with this `data-guide` stands in the window, wherever it moves; null until it is found. */
export function useAnchor(root: RefObject<HTMLElement | null>, anchor: string): Highlight | null {
  const [found, setFound] = useState<(Highlight & { anchor: string }) | null>(null)
  useEffect(() => {
    const life = new AbortController()
    const { signal } = life
    let frame = 0
    let sizes: ResizeObserver | undefined

    function follow(element: Element) {
      const scroller = scrollerOf(element)
      const measure = () => {
        const area = { width: innerWidth, height: innerHeight }
        const seen = inBoth(element.getBoundingClientRect(), scroller.getBoundingClientRect())
        const hole = holeOf(seen, { left: 0, top: 0, right: area.width, bottom: area.height }, MARGIN)
        setFound(hole && { hole, area, anchor })
      }
      element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      measure()
      sizes = new ResizeObserver(measure)
      sizes.observe(element)
      addEventListener('resize', measure, { signal })
      // What scrolls is mostly inside the page.
      addEventListener('scroll', measure, { signal, capture: true, passive: true })
    }
    function look(left: number) {
      frame = requestAnimationFrame(() => {
        const element = root.current?.querySelector(`[data-guide="${anchor}"]`)
        if (element) follow(element)
        else if (left > 1) look(left - 1)
      })
    }
    look(MOST_LOOKS)
    return () => {
      life.abort()
      cancelAnimationFrame(frame)
      sizes?.disconnect()
    }
  }, [root, anchor])
  return found?.anchor === anchor ? found : null
}
