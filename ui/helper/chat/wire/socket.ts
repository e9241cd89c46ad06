import type { SocketDown, SocketItem, SocketUp } from '#common/agent/wire.ts'
import { backOff } from '#common/waiting.ts'

const socketAddress = () => {
  const address = new URL('api/remote.mux', location.href)
  address.protocol = address.protocol.replace('http', 'ws')
  return address.href
}

/** After a longer time in the background, a phone's connection may be dead without a `close` event. */
const LONG_SLEEP_MS = 30_000

/**
 * The WebSocket for the host's events, in order. Reconnects automatically with back-off; `onOpen` is called each time,
 * so that the page can request missed events.
 */
export function createSocket({
  onOpen,
  onLost,
  onItems,
}: {
  onOpen(): void
  onLost(): void
  onItems(items: readonly SocketItem[]): void
}) {
  let socket: WebSocket | null = null
  let attempts = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const send = (message: SocketUp) => {
    if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message))
  }

  function open() {
    clearTimeout(timer)
    const own = new WebSocket(socketAddress())
    socket = own
    own.onopen = () => {
      attempts = 0
      onOpen()
    }
    own.onmessage = ({ data }) => {
      if (socket !== own) return
      const { id, items } = JSON.parse(String(data)) as SocketDown
      try {
        onItems(items)
      } finally {
        // The host sends the next batch only after this acknowledgement (backpressure).
        send({ ack: id })
      }
    }
    own.onclose = () => {
      if (socket !== own) return
      socket = null
      onLost()
      timer = setTimeout(open, backOff(++attempts))
    }
  }

  /** Reconnects, even if the old connection seems to be open. */
  function renew() {
    const old = socket
    socket = null
    old?.close()
    onLost()
    open()
  }
  // The old connection belongs to the former network, and doesn't close by itself.
  addEventListener('offline', renew)
  addEventListener('online', renew)
  let leftAt = 0
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') leftAt = Date.now()
    // The page is visible again: reconnects without waiting for the back-off.
    else if (!socket || Date.now() - leftAt > LONG_SLEEP_MS) renew()
  })
  open()

  return {
    watch: (sessionId: string, afterSeq: number) => send({ watch: sessionId, afterSeq }),
    unwatch: (sessionId: string) => send({ unwatch: sessionId }),
  }
}
