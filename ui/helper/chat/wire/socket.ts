import type { SocketDown, SocketItem, SocketUp } from '#common/agent/wire.ts'
import { backOff } from '#common/waiting.ts'

const socketAddress = () => {
  const address = new URL('api/remote.mux', location.href)
  address.protocol = address.protocol.replace('http', 'ws')
  return address.href
}

/** A phone that has slept this long may have lost its connection without hearing of it. */
const LONG_SLEEP_MS = 30_000

/**
 * The host's news, in order. After a loss it connects again by itself and calls `onOpen`, where the page asks for what
 * it missed.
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
        // The host holds the next list back until then.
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

  /** Takes a new connection, whatever the old one seems to be. */
  function renew() {
    const old = socket
    socket = null
    old?.close()
    onLost()
    open()
  }
  // The old connection belonged to the network before this one.
  addEventListener('online', renew)
  let leftAt = 0
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') leftAt = Date.now()
    // Somebody looks at the page again: no reason to wait any longer.
    else if (!socket || Date.now() - leftAt > LONG_SLEEP_MS) renew()
  })
  open()

  return {
    watch: (sessionId: string, afterSeq: number) => send({ watch: sessionId, afterSeq }),
    unwatch: (sessionId: string) => send({ unwatch: sessionId }),
  }
}
