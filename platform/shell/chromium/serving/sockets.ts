import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

const TEXT = 1
const BINARY = 2
const CLOSE = 8
const PING = 9
const PONG = 10

/** This process's end of a WebSocket: texts and bytes go out, bytes come in. */
export type Socket = {
  send(data: string | Uint8Array[]): void
  /** The next message, or null when the socket has closed before it came. */
  receive(): Promise<Buffer | null>
  close(): void
}

/** Answers a page's wish for a WebSocket. */
export function acceptSocket(request: IncomingMessage, stream: Duplex): Socket {
  const key = `${request.headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`
  const accept = createHash('sha1').update(key).digest('base64')
  const head = ['HTTP/1.1 101 Switching Protocols', 'Upgrade: websocket', 'Connection: Upgrade']
  stream.write(`${[...head, `Sec-WebSocket-Accept: ${accept}`].join('\r\n')}\r\n\r\n`)

  const arrived: Buffer[] = []
  const waiting: ((message: Buffer | null) => void)[] = []
  stream.on('error', () => stream.destroy())
  stream.on('end', () => stream.end())
  stream.once('close', () => {
    for (const resolve of waiting) resolve(null)
  })

  const write = (kind: number, parts: Uint8Array[]) => {
    if (!stream.writable) return
    stream.cork()
    stream.write(
      frameHead(
        kind,
        parts.reduce((size, part) => size + part.length, 0),
      ),
    )
    for (const part of parts) if (part.length) stream.write(part)
    stream.uncork()
  }
  const read = frameReader((kind, body) => {
    if (kind === PING) write(PONG, [body])
    else if (kind === CLOSE) stream.end()
    else if (waiting.length) waiting.shift()?.(body)
    else arrived.push(body)
  })
  stream.on('data', read)

  return {
    send: data => (typeof data === 'string' ? write(TEXT, [Buffer.from(data)]) : write(BINARY, data)),
    receive: async () => {
      const message = arrived.shift()
      if (message || stream.destroyed) return message ?? null
      return new Promise(resolve => waiting.push(resolve))
    },
    close: () => stream.end(),
  }
}

function frameHead(kind: number, size: number): Buffer {
  const first = 0x80 | kind
  if (size < 126) return Buffer.from([first, size])
  if (size < 65_536) return Buffer.from([first, 126, size >> 8, size & 255])
  const head = Buffer.alloc(10)
  head.set([first, 127])
  head.writeBigUInt64BE(BigInt(size), 2)
  return head
}

/** Puts messages together from the stream's chunks: a message comes in one or more frames, each with its own mask. */
function frameReader(receive: (kind: number, body: Buffer) => void): (chunk: Buffer) => void {
  let head: Buffer = Buffer.alloc(0)
  let frame: { last: boolean; kind: number; mask: Buffer; body: Buffer; filled: number } | null = null
  let message: { kind: number; parts: Buffer[] } = { kind: 0, parts: [] }

  const openFrame = () => {
    const [first = 0, second = 0] = head
    const short = second & 127
    const start = short < 126 ? 6 : short === 126 ? 8 : 14
    if (head.length < start) return null
    const size = short < 126 ? short : short === 126 ? head.readUInt16BE(2) : Number(head.readBigUInt64BE(2))
    const mask = head.subarray(start - 4, start)
    return { start, frame: { last: first >= 128, kind: first & 15, mask, body: Buffer.allocUnsafe(size), filled: 0 } }
  }

  return chunk => {
    let rest = chunk
    for (;;) {
      if (!frame) {
        head = head.length ? Buffer.concat([head, rest]) : rest
        const opened = openFrame()
        if (!opened) return
        frame = opened.frame
        rest = head.subarray(opened.start)
        head = Buffer.alloc(0)
      }
      const size = Math.min(frame.body.length - frame.filled, rest.length)
      unmask(rest, frame.mask, frame.body, frame.filled, size)
      frame.filled += size
      rest = rest.subarray(size)
      if (frame.filled < frame.body.length) return

      const { kind, last, body } = frame
      frame = null
      if (kind >= CLOSE) {
        receive(kind, body)
        continue
      }
      if (kind) message = { kind, parts: [] }
      message.parts.push(body)
      if (last) {
        const { parts } = message
        receive(message.kind, parts.length === 1 ? body : Buffer.concat(parts))
        message = { kind: 0, parts: [] }
      }
    }
  }
}

function unmask(from: Buffer, mask: Buffer, to: Buffer, start: number, size: number) {
  const [a = 0, b = 0, c = 0, d = 0] = mask
  const key = [a, b, c, d]
  for (let index = 0; index < size; index++) {
    to[start + index] = (from[index] as number) ^ (key[(start + index) & 3] as number)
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
