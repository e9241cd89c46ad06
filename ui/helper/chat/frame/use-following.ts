import { useEffect, useState } from 'react'
import { useStickToBottom } from 'use-stick-to-bottom'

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
