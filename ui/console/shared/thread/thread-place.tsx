import './thread.css'
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'

/** Pixels from the end within which a user counts as being at the end. */
const NEAR = 48

const toEnd = (view: HTMLElement | null) => {
  if (view) view.scrollTop = view.scrollHeight
}

/**
 * Keeps the scroll position: at the end if the user is there, and otherwise in place when older messages are added
 * above.
 */
function useThreadPlace(messages: readonly { id: string }[], follows: boolean) {
  const view = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLOListElement>(null)
  const atEnd = useRef(true)
  const before = useRef(0)
  const first = useRef<{ id: string; element: HTMLElement; at: number } | null>(null)

  const count = messages.length
  const top = messages[0]?.id ?? ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when messages were added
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
    // Pictures grow when they are loaded, and the composer below changes its height.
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
      // Only scrolling up leaves the end: the distance also grows when a picture has been loaded since the last scroll
      // event.
      const isUp = scrollTop < before.current
      before.current = scrollTop
      atEnd.current = scrollHeight - clientHeight - scrollTop < NEAR || (atEnd.current && !isUp)
    },
  }
}

type ThreadPlaceProps = {
  label: string
  /** From the oldest to the newest. */
  messages: readonly { id: string }[]
  /** Scrolls to every new message; otherwise only if the user is at the end. */
  follows: boolean
  /** Screen readers announce new messages. */
  live?: boolean
  /** Shown above the oldest message. */
  before?: ReactNode
  /** One `li` for each message. */
  children: ReactNode
}

/** The scrolling area of a conversation, with the newest message at the bottom. */
export function ThreadPlace({ label, messages, follows, live = false, before, children }: ThreadPlaceProps) {
  const place = useThreadPlace(messages, follows)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by the keyboard
    <section ref={place.view} className="thread scrolls" aria-label={label} tabIndex={0} onScroll={place.look}>
      {before}
      <ol ref={place.list} aria-label={label} aria-live={live ? 'polite' : undefined}>
        {children}
      </ol>
    </section>
  )
}
