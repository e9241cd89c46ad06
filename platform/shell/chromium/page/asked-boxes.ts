import type { BridgeHost } from '../../index.ts'

/** Replaces `alert` and `confirm` with the program's dialogs: the browser's own ones show the page's URL. */
export default function askedBoxes(host: BridgeHost) {
  host.expose('alert', (message?: unknown) => void host.ask(`~alert ${message ?? ''}`))
  host.expose('confirm', (message?: unknown) => host.ask(`~confirm ${message ?? ''}`) === true)
}
