/**
 * The wheel over a focused number field would change its number instead of scrolling the page. Browsers leave read-only
 * fields alone, so the field is one for as long as the browser handles the event: its caret and text stay as they are.
 * Returns a function that stops it.
 */
export function keepNumbersFromWheel(): () => void {
  const life = new AbortController()
  let held: HTMLInputElement | null = null
  function release() {
    if (held) held.readOnly = false
    held = null
  }
  function hold({ target }: Event) {
    release()
    if (!(target instanceof HTMLInputElement) || target.type !== 'number') return
    if (target.readOnly || target !== document.activeElement) return
    held = target
    held.readOnly = true
    setTimeout(release)
  }
  window.addEventListener('wheel', hold, { capture: true, passive: true, signal: life.signal })
  // A key that was pressed meanwhile may arrive before the timer.
  window.addEventListener('keydown', release, { capture: true, signal: life.signal })
  return () => life.abort()
}
