export const isPageVisible = () => !document.hidden

/** Calls whenever the user comes back to the page, until the answered function is called. */
export function onPageReturn(listener: () => void): () => void {
  window.addEventListener('focus', listener)
  document.addEventListener('visibilitychange', listener)
  return () => {
    window.removeEventListener('focus', listener)
    document.removeEventListener('visibilitychange', listener)
  }
}
