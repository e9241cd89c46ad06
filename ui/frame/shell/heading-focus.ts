import { useRouterState } from '@tanstack/react-router'
import { type RefObject, useEffect, useRef } from 'react'

/**
 * On a new screen the keyboard goes on from its heading. That may come later than the screen, and can't take the focus
 * while the work area is `held`. Where the screen, a dialog or the user has put the focus meanwhile, it stays.
 */
export function useHeadingFocus(work: RefObject<HTMLElement | null>, held: boolean): void {
  const path = useRouterState({ select: ({ resolvedLocation }) => resolvedLocation?.pathname })
  const servedPath = useRef<string>(undefined)
  useEffect(() => {
    const area = work.current
    if (!area || held || servedPath.current === path) return
    servedPath.current = path
    const before = document.activeElement
    if (area.contains(before) || before?.closest('[role$="dialog"]:not([data-state="closed"])')) return

    const offer = () => {
      const now = document.activeElement
      if (now !== before && now !== document.body) return changes.disconnect()
      // A screen in a frame has its heading in there.
      const heading = area.querySelector<HTMLElement>('h1, :scope > .face > h2, iframe')
      if (!heading) return
      changes.disconnect()
      if (heading.localName !== 'iframe') heading.tabIndex = -1
      heading.focus({ preventScroll: true })
    }
    const changes = new MutationObserver(offer)
    changes.observe(area, { subtree: true, childList: true })
    offer()
    return () => changes.disconnect()
  }, [work, path, held])
}
