import { WebSocket } from 'ws'
import { Failure } from '#common/failure.ts'
import {
  type DesktopFrame,
  LONGEST_MESSAGE,
  MAX_UNDER_WAY,
  MAX_UNSENT,
  readFrame,
  roomToSend,
} from '#common/phone/frames.ts'
import { serialQueue } from '#common/queues.ts'
import { createChannels } from './channels.ts'
import type { Caller, HostAccess, RemoteCalls } from './contract.ts'
import { createRequests } from './requests.ts'

const READY_MS = 15_000
const PING_MS = 20_000
const SILENCE_MS = 65_000

/** What requests and channels know of the connection that they came over. */
export type Line = Caller & {
  /** Waits for room, then sends; fails when the connection has gone. */
  send(frame: DesktopFrame): Promise<void>
  /** Ends the connection: the cloud broke a rule, or can't be reached. */
  close(): void
  /** Whether a new request or channel may have this id. */
  isFree(id: string): boolean
}

export type RelayPeer = {
  /** Drops everything that came over this connection and closes it. */
  stop(): void
}

/** One connection to the cloud's relay, from its opening until it is closed. */
export function createPeer({
  address,
  ticket,
  name,
  generation,
  current,
  harness,
  calls,
  onReady,
  onClosed,
}: {
  address: URL
  ticket: string
  name: string
  generation: number
  /** False once another connection is in use or somebody else is signed in. */
  current(): boolean
  harness: Pick<HostAccess, 'remoteRequest' | 'openRemoteSocket'>
  calls: RemoteCalls
  onReady(): void
  /** May come twice: a dead connection is given up long before its socket notices. */
  onClosed(code: number): void
}): RelayPeer {
  const socket = new WebSocket(address, {
    followRedirects: false,
    maxPayload: 3 * LONGEST_MESSAGE,
    perMessageDeflate: false,
    // Else all frames of one read arrive in one go, faster than a channel can pass them on.
    allowSynchronousEvents: false,
  })
  // In turn, or whoever sends most would take all the room. Files leave some to replies and pings, which can't wait long.
  const files = { inTurn: serialQueue(), most: MAX_UNSENT - 2 * LONGEST_MESSAGE }
  const others = { inTurn: serialQueue(), most: MAX_UNSENT }
  let lastPong = Date.now()
  let heartbeat: ReturnType<typeof setInterval> | undefined

  const close = () => socket.close()
  const line: Line = {
    generation,
    current,
    close,
    send(frame) {
      const { inTurn, most } = frame.type === 'chunk' ? files : others
      return inTurn(async () => {
        await roomToSend(socket, { most, wanted: current, late: () => new Failure('连接中断') })
        if (!current() || socket.readyState !== WebSocket.OPEN) throw new Failure('登录或连接已变化')
        socket.send(JSON.stringify(frame))
      })
    },
    isFree: id => !requests.has(id) && !channels.has(id) && requests.count() + channels.count() < MAX_UNDER_WAY,
  }
  const requests = createRequests({ line, harness, calls })
  const channels = createChannels({ line, harness })

  const handshake = setTimeout(() => {
    if (current()) close()
  }, READY_MS)
  function quiet() {
    clearTimeout(handshake)
    clearInterval(heartbeat)
  }

  function beat() {
    if (!current()) return close()
    if (Date.now() - lastPong <= SILENCE_MS) return void line.send({ type: 'ping' }).catch(close)
    // On a dead line the socket would take minutes to say that it has closed.
    close()
    quiet()
    onClosed(1006)
  }

  function receive(message: unknown) {
    const frame = readFrame(message, ['ready', 'pong'])
    switch (frame.type) {
      case 'ready':
        clearTimeout(handshake)
        return onReady()
      case 'pong':
        lastPong = Date.now()
        return
      case 'request':
        return requests.accept(frame)
      case 'ws-open':
        return channels.open(frame)
      case 'ws-frame':
      case 'ws-close':
        return channels.receive(frame)
      default:
        return requests.receive(frame)
    }
  }

  socket.on('open', () => {
    if (!current()) return close()
    socket.send(JSON.stringify({ type: 'authenticate', ticket, name } satisfies DesktopFrame))
    heartbeat = setInterval(beat, PING_MS)
  })
  socket.on('message', (data, isBinary) => {
    // What follows a broken rule must not set anything going: its answer could not be given.
    if (!current() || socket.readyState !== WebSocket.OPEN) return
    try {
      receive(isBinary ? null : String(data))
    } catch {
      close()
    }
  })
  socket.on('error', close)
  socket.on('close', code => {
    quiet()
    onClosed(code)
  })

  return {
    stop() {
      quiet()
      requests.stop()
      channels.stop()
      close()
    },
  }
}
