import type { BridgeHost } from '../../index.ts'

/** For a view, which is a frame in the window's page: keeps its focused field, and blocks the browser's shortcuts. */
export default function viewFrame(host: BridgeHost) {
  addEventListener('pointerdown', () => void host.invoke('~press'), true)
  // The question before leaving would be taken for the window's, and close that.
  addEventListener('beforeunload', event => event.stopImmediatePropagation(), true)

  // The browser forgets a frame's focused field when the page around it gets the keyboard. The last one that is still
  // there gets it back, unless the page has meanwhile tried to focus another element (see page-world.ts).
  let fields: HTMLElement[] = []
  let wanted: HTMLElement | null = null
  addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLElement) || !target.matches(':read-write')) return
    fields = [...fields.filter(field => field !== target && field.isConnected), target]
  })
  addEventListener('~wants-focus', ({ target }) => {
    // A menu that closes because the user has left asks for its button, but he comes back to type.
    if (!(target as HTMLElement).ariaHasPopup) wanted = target as HTMLElement
  })
  addEventListener('focus', () => {
    // A press chooses by itself what gets the focus.
    if (document.querySelector(':active')) {
      wanted = null
      return
    }
    // After this event, as input methods (IME) would stay off in the field.
    setTimeout(() => {
      // If the page was busy, the user may have gone elsewhere by now.
      if (!document.hasFocus()) return
      wanted?.focus({ preventScroll: true })
      wanted = null
      if (document.activeElement !== document.body) return
      fields.findLast(field => field.isConnected)?.focus({ preventScroll: true })
    })
  })

  /** The Ctrl shortcuts that text fields need, and those that zoom; all others are blocked. */
  const editing = ['a', 'c', 'v', 'x', 'y', 'z', 'arrowleft', 'arrowright', 'arrowup', 'arrowdown']
  const zoom = ['+', '-', '=', '0']
  const others = ['backspace', 'delete', 'home', 'end', 'enter', 'control', 'meta', 'shift', 'alt']
  addEventListener(
    'keydown',
    event => {
      const isOwn =
        (event.ctrlKey || event.metaKey) && ![...editing, ...zoom, ...others].includes(event.key.toLowerCase())
      if (isOwn || /^F\d+$/.test(event.key)) event.preventDefault()
    },
    true,
  )
}
