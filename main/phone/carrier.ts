import { WebSocket } from 'ws'
import { codeOf, Failure } from '#common/failure.ts'
import {
  CHANNEL_PATH,
  closeCode,
  MAX_FRAME,
  MAX_QUEUED_CHUNKS,
  MAX_UNSENT,
  waitForBuffer,
} from '#common/phone/frames.ts'
import { within } from '#common/waiting.ts'

const PATIENCE_MS = 15_000

export type RemoteSocket = { send(bytes: Uint8Array, text: boolean): Promise<void>; close(code?: number): void }
export type RemoteSocketEvents = {
  onOpen(): unknown
  /** Receives one whole message at a time; the next one waits until the promise has settled. */
  onMessage(bytes: Uint8Array, text: boolean): unknown
  /** Called once, at whichever end the connection was closed. */
  onClose(code: number): void
}

/**
 * A WebSocket between the phone's channel and the agent host's web server. Its URL and cookies never leave this
 * file.
 */
export function createHarnessRemoteSocket({
  origin,
  cookie,
  current,
  onOpen,
  onMessage,
  onClose,
}: RemoteSocketEvents & {
  origin: string
  cookie: string
  /** Whether this host still runs for the account that is signed in. */
  current(): boolean
}): RemoteSocket {
  const address = new URL(CHANNEL_PATH, origin)
  address.protocol = 'ws:'
  if (address.hostname !== '127.0.0.1' || !address.port || !current()) throw new Failure('生意帮手连接已变化')
  const socket = new WebSocket(address, {
    headers: { Cookie: cookie, Origin: origin },
    followRedirects: false,
    handshakeTimeout: PATIENCE_MS,
    maxPayload: MAX_FRAME,
    perMessageDeflate: false,
    // Otherwise all messages of one read are emitted at once, before `pause` takes effect.
    allowSynchronousEvents: false,
  })

  let retired = false
  let notified = false
  let processing = false
  let pending: { bytes: Buffer; text: boolean }[] = []
  let waitingBytes = 0

  function end(code: number) {
    retired = true
    pending = []
    if (notified) return
    notified = true
    onClose(code)
  }
  function close(code = 1001) {
    if (retired) return
    retired = true
    try {
      socket.close(closeCode(code))
    } catch {
      socket.terminate()
    }
    end(code)
  }

  async function forward() {
    processing = true
    try {
      for (let next = pending.shift(); next && !retired; next = pending.shift()) {
        if (!current()) return close(1008)
        waitingBytes -= next.bytes.length
        const taken = Promise.resolve(onMessage(next.bytes, next.text))
        await within(PATIENCE_MS, taken, () => new Failure('生意帮手实时消息未能转交'))
      }
      if (!current()) close(1008)
      else if (!retired) socket.resume()
    } catch {
      close(1011)
    } finally {
      processing = false
    }
  }

  socket.on('open', async () => {
    if (retired || !current()) return close(1008)
    try {
      await onOpen()
    } catch {
      close(1011)
    }
  })
  socket.on('message', (data, isBinary) => {
    if (retired || !current()) return close(1008)
    const bytes = data as Buffer
    socket.pause()
    // Messages that were buffered before the pause still arrive.
    if (processing && (pending.length >= MAX_QUEUED_CHUNKS || waitingBytes + bytes.length > MAX_UNSENT))
      return close(1011)
    pending.push({ bytes, text: !isBinary })
    waitingBytes += bytes.length
    if (!processing) void forward()
  })
  socket.on('error', error => close(codeOf(error) === 'WS_ERR_UNSUPPORTED_MESSAGE_LENGTH' ? 1008 : 1011))
  socket.on('close', code => end(code))

  return {
    async send(bytes, text) {
      if (!(bytes instanceof Uint8Array) || bytes.length > MAX_FRAME || typeof text !== 'boolean')
        throw new Failure('生意帮手实时消息无效')
      const giveUp = (sentence: string) => () => {
        close(1011)
        return new Failure(sentence)
      }
      await waitForBuffer(socket, { wanted: () => !retired && current(), late: giveUp('生意帮手实时连接阻塞') })
      if (retired || !current() || socket.readyState !== WebSocket.OPEN) throw new Failure('生意帮手实时连接已变化')
      const sent = new Promise<void>((resolve, reject) =>
        socket.send(bytes, { binary: !text }, error =>
          error ? reject(new Failure('生意帮手实时消息未能发送', { cause: error })) : resolve(),
        ),
      )
      await within(PATIENCE_MS, sent, giveUp('生意帮手实时消息发送超时'))
    },
    close,
  }
}
