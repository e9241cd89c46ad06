import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { WebSocket, WebSocketServer } from 'ws'

/** More than any file that a page hands over as bytes. */
export const MOST_MESSAGE_BYTES = 512 * 1024 * 1024

/** This process's end of a WebSocket: texts and bytes go out, bytes come in. */
export type Socket = {
  send(data: string | Uint8Array[]): void
  /** The next message, or null when the socket has closed before it came. */
  receive(): Promise<Buffer | null>
  isOpen(): boolean
  close(): void
}

let upgrades: Promise<WebSocketServer> | null = null

/** Loads the library at the first use: the browser's start must not wait for it. */
function loadUpgrades() {
  upgrades ??= import('ws').then(
    ({ WebSocketServer }) =>
      new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: MOST_MESSAGE_BYTES }),
  )
  return upgrades
}

/** Answers a page's wish for a WebSocket; a malformed one is refused. */
export async function acceptSocket(
  request: IncomingMessage,
  stream: Duplex,
  head: Buffer,
  onOpen: (socket: Socket) => void,
): Promise<void> {
  // A connection that breaks off before the library listens would end the process.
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
      // One message in several frames: joining its parts would copy them.
      for (const [index, part] of data.entries()) opened.send(part, { fin: index === data.length - 1 })
    },
    receive: async () => arrived.shift() ?? (closed ? null : new Promise(resolve => waiting.push(resolve))),
    isOpen: () => opened.readyState === opened.OPEN,
    close: () => opened.terminate(),
  }
}

/** A socket that no page's bridge has claimed by then was opened by something else. */
const CLAIM_MS = 10_000

/** Keeps new sockets until the page that opened each has proved itself. */
export function createSocketDesk() {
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
