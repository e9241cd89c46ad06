/**
 * Whenever the browser moves text from one block into another, it writes the look of the old block into it, and that
 * would survive a change of theme. Without the theme's style sheet there is no look to keep. Nothing is painted between
 * `hideTheme` and `showTheme`, so nobody sees it go.
 */
const hidden = new WeakMap<Document, { scrolled: number; frame: number }>()

const themeOf = (page: Document) => page.querySelector<HTMLStyleElement>('#wg-theme')
const scrollerOf = (page: Document) => page.scrollingElement ?? page.documentElement

export function hideTheme(page: Document): void {
  const theme = themeOf(page)
  if (!theme || hidden.has(page)) return
  const scrolled = scrollerOf(page).scrollTop
  theme.disabled = true
  // Some keys change nothing, and then nothing says that they have ended.
  hidden.set(page, { scrolled, frame: requestAnimationFrame(() => showTheme(page)) })
}

/** The text is back where the user saw it, and the caret in sight. */
export function showTheme(page: Document): void {
  const before = hidden.get(page)
  const theme = themeOf(page)
  if (!before || !theme) return
  hidden.delete(page)
  cancelAnimationFrame(before.frame)
  theme.disabled = false
  const scroller = scrollerOf(page)
  scroller.scrollTop = before.scrolled
  const selection = page.getSelection()
  if (!selection?.rangeCount) return
  const range = selection.getRangeAt(0)
  const place = range.getClientRects()[0] ?? range.startContainer.parentElement?.getBoundingClientRect()
  if (!place) return
  if (place.bottom > scroller.clientHeight) scroller.scrollTop += place.bottom - scroller.clientHeight + 16
  else if (place.top < 0) scroller.scrollTop += place.top - 16
}

export function withoutTheme(page: Document, work: () => void): void {
  hideTheme(page)
  try {
    work()
  } finally {
    showTheme(page)
  }
}
