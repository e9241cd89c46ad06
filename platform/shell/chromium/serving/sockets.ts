import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { WebSocket, WebSocketServer } from 'ws'

/** The largest message, enough for any file that a page sends as bytes. */
export const MOST_MESSAGE_BYTES = 512 * 1024 * 1024

/** This process's side of a WebSocket: sends texts and bytes, receives bytes. */
export type Socket = {
  send(data: string | Uint8Array[]): void
  /** Resolves to the next message, or to null when the socket closes first. */
  receive(): Promise<Buffer | null>
  isOpen(): boolean
  close(): void
}

let upgrades: Promise<WebSocketServer> | null = null

/** Loads the library at its first use, so that the browser's start doesn't wait for it. */
function loadUpgrades() {
  upgrades ??= import('ws').then(
    ({ WebSocketServer }) =>
      new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: MOST_MESSAGE_BYTES }),
  )
  return upgrades
}

/** Upgrades a connection to a WebSocket; a malformed request is refused. */
export async function acceptSocket(
  request: IncomingMessage,
  stream: Duplex,
  head: Buffer,
  onOpen: (socket: Socket) => void,
): Promise<void> {
  // Without a listener an error before the upgrade would crash the process.
  stream.on('error', () => stream.destroy())
  const server = await loadUpgrades()
  server.handleUpgrade(request, stream, head, opened => onOpen(socketOf(opened)))
}

function socketOf(opened: WebSocket): Socket {
  const arrived: Buffer[] = []
  const waiting: ((message: Buffer | null) => void)[] = []
  let closed = false
  opened.on('error', () => opened.terminate())
  opened.on('message', (message: Buffer) => (waiting.length ? waiting.shift()?.(message) : arrived.push(message)))
  opened.once('close', () => {
    closed = true
    for (const resolve of waiting) resolve(null)
  })

  return {
    send(data) {
      if (typeof data === 'string') return opened.send(data)
      // Sends the parts as frames of one message, which saves concatenating them.
      for (const [index, part] of data.entries()) opened.send(part, { fin: index === data.length - 1 })
    },
    receive: async () => arrived.shift() ?? (closed ? null : new Promise(resolve => waiting.push(resolve))),
    isOpen: () => opened.readyState === opened.OPEN,
    close: () => opened.terminate(),
  }
}

/** A socket that no page's bridge has claimed by then is closed. */
const CLAIM_MS = 10_000

/** Holds new sockets until the page that opened each one claims it through its bridge. */
export function createSocketClaims() {
  const waiting = new Map<string, Socket>()
  const take = (key: string) => {
    const socket = waiting.get(key)
    waiting.delete(key)
    return socket ?? null
  }
  return {
    receive(key: string, socket: Socket) {
      waiting.set(key, socket)
      setTimeout(() => take(key)?.close(), CLAIM_MS).unref()
    },
    claim: take,
  }
}
