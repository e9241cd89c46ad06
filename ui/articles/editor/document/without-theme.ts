import { isElement } from './nodes.ts'

/**
 * Whenever the browser moves text from one block into another, it writes the look of the old block into it, and that
 * would survive a change of theme. Without style sheets there is no look to keep. Nothing is painted between
 * `hideTheme` and `showTheme`, so nobody sees them go.
 */
const hidden = new WeakMap<Document, { scrolled: number; frame: number }>()

const scrollerOf = (page: Document) => page.scrollingElement ?? page.documentElement

function switchSheets(page: Document, on: boolean): void {
  for (const sheet of page.styleSheets) sheet.disabled = !on
}

export function hideTheme(page: Document): void {
  if (hidden.has(page)) return
  const scrolled = scrollerOf(page).scrollTop
  switchSheets(page, false)
  // Some keys change nothing, and then nothing says that they have ended.
  hidden.set(page, { scrolled, frame: requestAnimationFrame(() => showTheme(page)) })
}

/** Scrolls as little as it takes to see the caret. */
export function revealCaret(page: Document): void {
  const scroller = scrollerOf(page)
  const selection = page.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  const line = range?.startContainer
  const place = range?.getClientRects()[0] ?? (line !== page.body && isElement(line) && line.getBoundingClientRect())
  if (!place) return
  if (place.bottom > scroller.clientHeight) scroller.scrollTop += place.bottom - scroller.clientHeight + 16
  else if (place.top < 0) scroller.scrollTop += place.top - 16
}

/** The text is back where the user saw it, and the caret in sight. */
export function showTheme(page: Document): void {
  const before = hidden.get(page)
  if (!before) return
  hidden.delete(page)
  cancelAnimationFrame(before.frame)
  switchSheets(page, true)
  scrollerOf(page).scrollTop = before.scrolled
  revealCaret(page)
}

export function withoutTheme(page: Document, work: () => void): void {
  hideTheme(page)
  try {
    work()
  } finally {
    showTheme(page)
  }
}
