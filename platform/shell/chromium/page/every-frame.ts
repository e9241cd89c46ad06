/** Runs in every frame of a page. Blocks clicks and keys that would open the browser's own tabs, pages or tools. */
export default function everyFrame() {
  // Turns clicks that open a tab into requests for a new window, which the program handles.
  const onClick = (event: MouseEvent) => {
    const apart = event.button === 1 || (event.button === 0 && (event.ctrlKey || event.metaKey || event.shiftKey))
    const link = event.composedPath().find(target => target instanceof HTMLAnchorElement && target.href)
    if (!apart || !link) return
    event.preventDefault()
    window.open((link as HTMLAnchorElement).href, '_blank', 'noopener')
  }
  addEventListener('click', onClick)
  addEventListener('auxclick', onClick)
  /** Shortcuts of the browser's own pages, tabs, dialogs and tools. */
  const browserKeys = /^(ctrl\+[dfghjnopstu]|ctrl\+shift\+([abcdgijmnopt]|delete)|shift\+escape|alt\+home|f(1|3|7|12))$/
  const onKeyDown = (event: KeyboardEvent) => {
    const parts = [(event.ctrlKey || event.metaKey) && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift']
    if (browserKeys.test([...parts, event.key].filter(Boolean).join('+').toLowerCase())) event.preventDefault()
  }
  addEventListener('keydown', onKeyDown, true)
  // The browser's context menu is allowed in text fields only, for windows without a menu of their own.
  addEventListener('contextmenu', event => {
    const [target] = event.composedPath()
    const isField = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
    if (!isField) event.preventDefault()
  })
}
