import { WebSocket } from 'ws'
import { Failure } from '#common/failure.ts'
import {
  type DesktopFrame,
  LONGEST_MESSAGE,
  MAX_UNDER_WAY,
  MAX_UNSENT,
  readFrame,
  waitForBuffer,
} from '#common/phone/frames.ts'
import { serialQueue } from '#common/queues.ts'
import { createChannels } from './channels.ts'
import type { Caller, HostAccess, RemoteCalls } from './contract.ts'
import { createRequests } from './requests.ts'

const READY_MS = 15_000
const PING_MS = 20_000
const SILENCE_MS = 65_000

/** The connection, as requests and channels use it. */
export type Line = Caller & {
  /** Sends with back-pressure; fails when the connection has ended. */
  send(frame: DesktopFrame): Promise<void>
  /** Closes the connection after a protocol violation or a failed send. */
  close(): void
  /** Whether a new request or channel may have this id. */
  isFree(id: string): boolean
}

export type RelayPeer = {
  /** Aborts all requests and channels of this connection and closes it. */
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
  /** False once another connection is in use or the account has changed. */
  current(): boolean
  harness: Pick<HostAccess, 'remoteRequest' | 'openRemoteSocket'>
  calls: RemoteCalls
  onReady(): void
  /** May be called twice: a dead connection is given up long before its socket reports the close. */
  onClosed(code: number): void
}): RelayPeer {
  const socket = new WebSocket(address, {
    followRedirects: false,
    maxPayload: 3 * LONGEST_MESSAGE,
    perMessageDeflate: false,
    // Otherwise all frames of one read are emitted at once, faster than a channel can forward them.
    allowSynchronousEvents: false,
  })
  // Two queues, so that large answers can't starve the others. Files leave part of the buffer to replies and pings,
  // which are urgent.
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
        await waitForBuffer(socket, { most, wanted: current, late: () => new Failure('连接中断') })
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
    // On a dead connection the socket reports its close only after minutes.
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
    // Frames behind a protocol violation are ignored: they could not be answered any more.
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
