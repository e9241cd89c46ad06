import { isElement } from './nodes.ts'

/**
 * When the browser moves text between blocks, it writes the computed style of the old block into inline styles, which
 * would survive a change of theme. So the style sheets are disabled meanwhile. Nothing is painted between `hideTheme`
 * and `showTheme`, so this isn't visible.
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
  // A key that changes nothing fires no `input` event, so the next frame restores the theme.
  hidden.set(page, { scrolled, frame: requestAnimationFrame(() => showTheme(page)) })
}

/** Scrolls the caret into view, by the smallest distance. */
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

/** Enables the style sheets again and restores the scroll position. */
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
