import type { BridgeHost } from '../../index.ts'

/** Gives a page that lies over a window the keyboard when it's pressed, and keeps the browser's own keys from it. */
export default function viewFrame(host: BridgeHost) {
  addEventListener('pointerdown', () => void host.invoke('~press'), true)
  /** What a text field needs; any other key with Ctrl would open or close something of the browser's. */
  const editing = ['a', 'c', 'v', 'x', 'y', 'z', 'arrowleft', 'arrowright', 'arrowup', 'arrowdown']
  const others = ['backspace', 'delete', 'home', 'end', 'enter', 'control', 'meta', 'shift', 'alt']
  addEventListener(
    'keydown',
    event => {
      const isOwn = (event.ctrlKey || event.metaKey) && ![...editing, ...others].includes(event.key.toLowerCase())
      if (isOwn || /^F\d+$/.test(event.key)) event.preventDefault()
    },
    true,
  )
}
