import { type RefObject, useEffect, useState } from 'react'
import { type Box, holeOf } from '#ui/kit/parts/over/shade.ts'

const MARGIN = 8
/** A section draws itself within a few frames; one that never does has no such place. */
const MOST_LOOKS = 30

export type Highlight = { hole: Box; area: { width: number; height: number } }

/** Where the element with this `data-guide` stands in the window, wherever it moves; null until it is found. */
export function useAnchor(root: RefObject<HTMLElement | null>, anchor: string): Highlight | null {
  const [found, setFound] = useState<(Highlight & { anchor: string }) | null>(null)
  useEffect(() => {
    const life = new AbortController()
    const { signal } = life
    let frame = 0
    let sizes: ResizeObserver | undefined

    function follow(element: Element) {
      const measure = () => {
        const area = { width: innerWidth, height: innerHeight }
        const hole = holeOf(
          element.getBoundingClientRect(),
          { left: 0, top: 0, right: area.width, bottom: area.height },
          MARGIN,
        )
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
