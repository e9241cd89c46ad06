import { Readable } from 'node:stream'
import { WebSocket, WebSocketServer } from 'ws'
import { isWhole } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import {
  CHANNEL_PATH,
  type CloudFrame,
  closeCode,
  frameBytes,
  LONGEST_MESSAGE,
  MAX_CHANNELS,
  MAX_FRAME,
  MAX_REQUESTS,
  piecesOf,
  REPLACED,
  type ReceivedFrame,
  readFrame,
} from '#common/phone/frames.ts'
import { limiter, serialQueue } from '#common/queues.ts'
import type { Core } from '../core/core.ts'
import { refusal, type Upgrade } from '../core/route.ts'
import { newId, newToken } from '../core/secrets.ts'
import { offlineSentence } from './client.ts'

const offline = () => refusal(503, offlineSentence)
/** The answer broke off, so the part that has arrived must not be taken for the whole. */
export class BrokenOff extends Failure {}

type PhoneRequest = {
  method: string
  path: string
  size: number
  contentType: string
  /** Exactly `size` bytes. */
  body: AsyncIterable<Uint8Array>
  /** Aborted when the phone disconnects. */
  signal: AbortSignal
}
export type Answer = { status: number; contentType: string; contentLength?: number; body: Readable }

type Exchange = { receive(frame: ReceivedFrame): void; breakOff(): void }

/** HTTP requests to one desktop. It takes eight at once; further ones are queued here. */
function createRequests(say: (frame: CloudFrame) => Promise<void>, isOpen: () => boolean) {
  const turns = limiter(MAX_REQUESTS)
  const exchanges = new Map<string, Exchange>()

  async function upload(id: string, { body, signal: _, ...announced }: PhoneRequest) {
    await say({ type: 'request', id, ...announced })
    for await (const bytes of body) {
      for (const piece of piecesOf(bytes)) {
        // The exchange may have ended meanwhile.
        if (!exchanges.has(id)) return
        await say({ type: 'body', id, data: Buffer.from(piece).toString('base64') })
      }
    }
    if (exchanges.has(id)) await say({ type: 'body-end', id })
  }

  /** Runs one request; calls `done` once the desktop has finished with it. */
  function exchange(sent: PhoneRequest, done: () => void): Promise<Answer> {
    const id = newId()
    const { signal } = sent
    return new Promise((resolve, reject) => {
      // Buffers the answer, so that a slow phone doesn't block the others on this connection.
      const body = new Readable({ read() {} })
      // Prevents an uncaught error if the answer breaks off before it has a reader.
      body.on('error', () => {})
      let begun = false
      let declared: number | undefined
      let received = 0

      const finish = () => {
        exchanges.delete(id)
        signal.removeEventListener('abort', hangUp)
        done()
      }
      function breakOff() {
        finish()
        const broken = new BrokenOff('电脑的回答中断了')
        reject(broken)
        body.destroy(broken)
      }
      function hangUp() {
        breakOff()
        say({ type: 'cancel', id }).catch(() => {})
      }
      function receive(frame: ReceivedFrame) {
        if (frame.type === 'head') {
          const { status, contentType, contentLength } = frame
          if (!isWhole(status, 200, 599) || typeof contentType !== 'string') return breakOff()
          begun = true
          if (isWhole(contentLength)) declared = contentLength
          resolve({ status, contentType, contentLength: declared, body })
        } else if (!begun) {
          breakOff()
        } else if (frame.type === 'chunk') {
          const bytes = frameBytes(frame.data)
          received += bytes.length
          body.push(bytes)
        } else if (frame.type === 'end' && received === (declared ?? received)) {
          finish()
          body.push(null)
        } else breakOff()
      }

      exchanges.set(id, { receive, breakOff })
      signal.addEventListener('abort', hangUp, { once: true })
      upload(id, sent).catch(() => exchanges.has(id) && hangUp())
    })
  }

  return {
    /** Settles with the head of the answer; the body is streamed. */
    send: (sent: PhoneRequest): Promise<Answer> =>
      new Promise((resolve, reject) => {
        void turns(
          () =>
            new Promise<void>(done => {
              if (isOpen() && !sent.signal.aborted) return exchange(sent, done).then(resolve, reject)
              // The request never left the queue.
              reject(offline())
              done()
            }),
        )
      }),
    /** False when the frame belongs to no request. */
    receive(frame: ReceivedFrame): boolean {
      const known = exchanges.get(frame.id)
      known?.receive(frame)
      return known !== undefined
    },
    close() {
      for (const { breakOff } of [...exchanges.values()]) breakOff()
    },
  }
}

/** The phone's end of a channel. */
type ChannelEnds = { message(bytes: Uint8Array, text: boolean): void; close(code: number): void }
type Channel = { send(bytes: Uint8Array, text: boolean): Promise<void>; close(code: number): void }

type OpenChannel = { receive(frame: ReceivedFrame): void; end(code: number): void }

/** WebSocket channels from phones to the helper of one desktop. */
function createChannels(say: (frame: CloudFrame) => Promise<void>) {
  const channels = new Map<string, OpenChannel>()

  return {
    /** Settles when the helper's end is open. Nothing may be sent before. */
    open(ends: ChannelEnds): Promise<Channel> {
      if (channels.size >= MAX_CHANNELS) throw refusal(503, '手机上打开的生意帮手太多，请先关闭几个')
      const id = newId()
      const inOrder = serialQueue()
      return new Promise((resolve, reject) => {
        let parts: Uint8Array[] = []
        let size = 0
        const end = (code: number) => {
          channels.delete(id)
          reject(offline())
          ends.close(closeCode(code))
        }
        const close = (code: number) => {
          if (!channels.delete(id)) return
          say({ type: 'ws-close', id, code: closeCode(code) }).catch(() => {})
        }

        async function send(bytes: Uint8Array, text: boolean) {
          const pieces = bytes.length ? [...piecesOf(bytes)] : [bytes]
          for (const [place, piece] of pieces.entries()) {
            if (!channels.has(id)) return
            const data = Buffer.from(piece).toString('base64')
            await say({ type: 'ws-frame', id, data, text, end: place === pieces.length - 1 })
          }
        }

        channels.set(id, {
          end,
          receive(frame) {
            if (frame.type === 'ws-ready')
              return resolve({ send: (...message) => inOrder(() => send(...message)), close })
            if (frame.type === 'ws-close') return end(Number(frame.code))
            const bytes = frameBytes(frame.data)
            parts.push(bytes)
            size += bytes.length
            if (size > MAX_FRAME) {
              close(1008)
              return ends.close(1008)
            }
            if (frame.end !== true) return
            ends.message(Buffer.concat(parts), frame.text === true)
            parts = []
            size = 0
          },
        })
        say({ type: 'ws-open', id, path: CHANNEL_PATH }).catch(() => end(1001))
      })
    },
    receive: (frame: ReceivedFrame) => channels.get(frame.id)?.receive(frame),
    close() {
      for (const { end } of [...channels.values()]) end(1001)
    },
  }
}

const TICKET_MS = 60_000
const SILENCE_MS = 65_000

/** Without these options a burst of small messages is delivered at once, without backpressure. */
export const socketOptions = { perMessageDeflate: false, allowSynchronousEvents: false } as const

type Desktop = ReturnType<typeof createDesktop>

/** One desktop that waits for its account's phones. */
function createDesktop(socket: WebSocket, name: string) {
  let silent = false
  const say = (frame: CloudFrame) =>
    new Promise<void>((resolve, reject) => {
      if (!silent) socket.send(JSON.stringify(frame), error => (error ? reject(error) : resolve()))
    })
  const requests = createRequests(say, () => socket.readyState === WebSocket.OPEN)
  const channels = createChannels(say)

  let silenceTimeout = setTimeout(() => socket.terminate(), SILENCE_MS)
  socket.on('close', () => {
    clearTimeout(silenceTimeout)
    requests.close()
    channels.close()
  })

  return {
    name,
    say,
    request: requests.send,
    openChannel: channels.open,
    receive(data: unknown) {
      if (silent) return
      const frame = readFrame(data, ['ping'])
      if (frame.type !== 'ping') return void (requests.receive(frame) || channels.receive(frame))
      clearTimeout(silenceTimeout)
      silenceTimeout = setTimeout(() => socket.terminate(), SILENCE_MS)
      say({ type: 'pong' }).catch(() => {})
    },
    fallSilent() {
      silent = true
    },
    /** Ends all requests and channels at once, whether or not the desktop still responds. */
    end(code: number) {
      socket.close(code)
      requests.close()
      channels.close()
    },
  }
}

/** The connected desktops, one per account. */
export function createDesktops({ clock, desktopOrders }: Pick<Core, 'clock' | 'desktopOrders'>) {
  const tickets = new Map<string, { owner: string; until: number }>()
  const desktops = new Map<string, Desktop>()
  const server = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE, ...socketOptions })

  desktopOrders.carryOut = ({ code }) => {
    for (const desktop of desktops.values()) {
      if (code === undefined) desktop.fallSilent()
      else desktop.end(code)
    }
  }

  /** The owner of a new connection, by the ticket in its first message; null without a valid ticket. */
  function ownerOf(data: unknown): { owner: string; name: string } | null {
    const { type, ticket, name } = readFrame(data, ['authenticate'])
    const known = typeof ticket === 'string' ? tickets.get(ticket) : undefined
    if (type !== 'authenticate' || !known) return null
    tickets.delete(String(ticket))
    return known.until > clock() ? { owner: known.owner, name: String(name).slice(0, 80) } : null
  }

  function accept(socket: WebSocket) {
    let desktop: Desktop | null = null
    const authTimeout = setTimeout(() => socket.terminate(), 15_000)
    socket.on('error', () => socket.terminate())
    socket.on('close', () => clearTimeout(authTimeout))
    socket.on('message', (data, binary) => {
      try {
        const message = binary ? null : String(data)
        if (desktop) return desktop.receive(message)
        const known = ownerOf(message)
        if (!known) return socket.close(1008)
        clearTimeout(authTimeout)
        const { owner, name } = known
        desktops.get(owner)?.end(REPLACED)
        const own = createDesktop(socket, name)
        desktop = own
        desktops.set(owner, own)
        socket.on('close', () => desktops.get(owner) === own && desktops.delete(owner))
        own.say({ type: 'ready' }).catch(() => {})
      } catch {
        socket.close(1008)
      }
    })
  }

  return {
    ticket(owner: string) {
      const now = clock()
      for (const [ticket, { until }] of tickets) if (until <= now) tickets.delete(ticket)
      const ticket = newToken()
      tickets.set(ticket, { owner, until: now + TICKET_MS })
      return { ticket }
    },
    connect: (async (request, connection, head) => {
      // Web pages have no ticket anyway; refusing them by their Origin is a second barrier.
      if (request.headers.origin !== undefined) throw refusal(403, '请从电脑上连接')
      server.handleUpgrade(request, connection, head, accept)
    }) satisfies Upgrade,
    find: (owner: string) => desktops.get(owner),
    get(owner: string): Desktop {
      const desktop = desktops.get(owner)
      if (!desktop) throw offline()
      return desktop
    },
  }
}
