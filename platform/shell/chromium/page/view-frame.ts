import type { BridgeHost } from '../../index.ts'

/** For a view within a window: focuses it when it's pressed, and blocks the browser's shortcuts. */
export default function viewFrame(host: BridgeHost) {
  addEventListener('pointerdown', () => void host.invoke('~press'), true)
  /** With each press the window manager takes the focus for a moment. The page would close the menu that is being used. */
  const PRESS_MS = 300
  addEventListener(
    'blur',
    event => {
      if (event.target !== window || !event.isTrusted) return
      event.stopImmediatePropagation()
      setTimeout(() => document.hasFocus() || dispatchEvent(new FocusEvent('blur')), PRESS_MS)
    },
    true,
  )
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
