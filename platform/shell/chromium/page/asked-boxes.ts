import type { BridgeHost } from '../../index.ts'

/** Has the program show the page's `alert` and `confirm`: the browser's own boxes name the page's address. */
export default function askedBoxes(host: BridgeHost) {
  host.expose('alert', (message?: unknown) => void host.ask(`~alert ${message ?? ''}`))
  host.expose('confirm', (message?: unknown) => host.ask(`~confirm ${message ?? ''}`) === true)
}
