import type { ReactNode } from 'react'
import { useThreadPlace } from './use-thread-place.ts'
import './thread.css'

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
