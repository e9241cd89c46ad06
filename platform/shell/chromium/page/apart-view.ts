import type { BridgeHost } from '../../index.ts'

/** For a view in a window of its own, which the user may close: the browser asks first, and the program puts it away. */
export default function apartView(host: BridgeHost) {
  addEventListener('beforeunload', event => event.preventDefault())
  // What it asks for next belongs above this window.
  const tell = () => void host.invoke('~front')
  addEventListener('focus', tell)
  addEventListener('pointerdown', tell, true)
}
