import './thread.css'
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'

/** How far from its end a thread still counts as read to the end. */
const NEAR = 48

const toEnd = (view: HTMLElement | null) => {
  if (view) view.scrollTop = view.scrollHeight
}

/** Keeps what is read where it stands: the end while the end is read, and any other place when older messages come. */
export function useThreadPlace(messages: readonly { id: string }[], follows: boolean) {
  const view = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLOListElement>(null)
  const atEnd = useRef(true)
  const before = useRef(0)
  const first = useRef<{ id: string; element: HTMLElement; at: number } | null>(null)

  const count = messages.length
  const top = messages[0]?.id ?? ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs whenever messages came, whatever they are
  useLayoutEffect(() => {
    const known = first.current
    if (follows || atEnd.current) toEnd(view.current)
    else if (known && known.id !== top && known.element.isConnected && view.current)
      view.current.scrollTop += known.element.offsetTop - known.at
    const element = list.current?.firstElementChild
    first.current = element instanceof HTMLElement ? { id: top, element, at: element.offsetTop } : null
  }, [count, top])

  useEffect(() => {
    if (!list.current || !view.current) return
    // Pictures grow when they arrive, and the composer below takes room.
    const watcher = new ResizeObserver(() => atEnd.current && toEnd(view.current))
    watcher.observe(list.current)
    watcher.observe(view.current)
    return () => watcher.disconnect()
  }, [])

  return {
    view,
    list,
    look() {
      const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = view.current ?? {}
      // Only who scrolls up leaves the end: it also moves away when a picture has grown since the last scrolling.
      const isUp = scrollTop < before.current
      before.current = scrollTop
      atEnd.current = scrollHeight - clientHeight - scrollTop < NEAR || (atEnd.current && !isUp)
    },
  }
}

type ThreadPlaceProps = {
  label: string
  /** What is shown, in the order in which it was said. */
  messages: readonly { id: string }[]
  /** Whether the newest message is always brought into sight; otherwise only for those who read the end. */
  follows: boolean
  /** Whether a screen reader tells what is new. */
  live?: boolean
  /** Stands above the oldest message. */
  before?: ReactNode
  /** One `li` a message. */
  children: ReactNode
}

/** Where a conversation is read, newest below. */
export function ThreadPlace({ label, messages, follows, live = false, before, children }: ThreadPlaceProps) {
  const place = useThreadPlace(messages, follows)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <section ref={place.view} className="thread scrolls" aria-label={label} tabIndex={0} onScroll={place.look}>
      {before}
      <ol ref={place.list} aria-label={label} aria-live={live ? 'polite' : undefined}>
        {children}
      </ol>
    </section>
  )
}
