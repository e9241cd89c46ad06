/** Runs beside the page in each of its frames: keeps the browser's own gestures from leading out of the program. */
export default function everyFrame() {
  // A click that would open a tab asks for a new window instead, which the program decides about.
  const onClick = (event: MouseEvent) => {
    const apart = event.button === 1 || (event.button === 0 && (event.ctrlKey || event.metaKey || event.shiftKey))
    const link = event.composedPath().find(target => target instanceof HTMLAnchorElement && target.href)
    if (!apart || !link) return
    event.preventDefault()
    window.open((link as HTMLAnchorElement).href, '_blank', 'noopener')
  }
  addEventListener('click', onClick)
  addEventListener('auxclick', onClick)
  /** They'd lead into the browser's own pages, tabs, questions and tools. */
  const browserKeys = /^(ctrl\+[dfghjnopstu]|ctrl\+shift\+([abcdgijmnopt]|delete)|shift\+escape|alt\+home|f(1|3|7|12))$/
  const onKeyDown = (event: KeyboardEvent) => {
    const parts = [(event.ctrlKey || event.metaKey) && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift']
    if (browserKeys.test([...parts, event.key].filter(Boolean).join('+').toLowerCase())) event.preventDefault()
  }
  addEventListener('keydown', onKeyDown, true)
  // The browser's menu offers tabs, searches and its own tools; text fields keep it where the window has none for them.
  addEventListener('contextmenu', event => {
    const [target] = event.composedPath()
    const isField = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
    if (!isField) event.preventDefault()
  })
}
