/**
 * A blur handler for a field whose text is taken over when it is left. What is taken over may move the page: a press on
 * something below ends first, or it would miss what it was meant for.
 */
export const onLeave = (act: () => void) => () => {
  if (!document.querySelector(':active')) return act()
  const press = new AbortController()
  function end() {
    press.abort()
    act()
  }
  // A press that becomes a drag is cancelled.
  for (const type of ['pointerup', 'pointercancel'])
    window.addEventListener(type, end, { capture: true, signal: press.signal })
}
