/*
 * Carries several phone channels over the one line to the cloud. `open` registers a channel and
 * connects it to the host. After that, frames from the phone go through `receive` into a queue
 * that `drain` joins into messages, while the host's messages go through `pass`, which cuts them
 * into frames. Both directions have limits on count and bytes. Every end of a channel runs through
 * `retire`, which happens once per channel.
 */
import { hasExactly } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import {
  CHANNEL_PATH,
  closeCode,
  frameBytes,
  MAX_CHANNELS,
  MAX_FRAME,
  MAX_QUEUED_CHUNKS,
  MAX_UNSENT,
  piecesOf,
  type ReceivedFrame,
} from '#common/phone/frames.ts'
import { type SerialQueue, serialQueue } from '#common/queues.ts'
import type { RemoteSocket } from './carrier.ts'
import type { HostAccess } from './contract.ts'
import type { Line } from './line.ts'
import { base64Of } from './requests.ts'

const OPEN_MS = 60_000
/**
 * Runs from the first fragment of a message to its last, not from one fragment to the next.
 */
const MESSAGE_MS = 15_000

type Fragment = { bytes: Uint8Array; text: boolean; end: boolean }

/**
 * `socket` stays null until the host's socket has been handed over, and `text` is null between two
 * messages. Once `retired` is set it is never cleared; a new channel gets a new object.
 */
type RelayChannel = {
  id: string
  socket: RemoteSocket | null
  retired: boolean
  ready: boolean
  openTimer: ReturnType<typeof setTimeout> | undefined
  /** From the phone: queued fragments, and the parts of the message that they are joined to. */
  incoming: Fragment[]
  queuedBytes: number
  receiving: boolean
  parts: Uint8Array[]
  received: number
  text: boolean | null
  frameTimer: ReturnType<typeof setTimeout> | undefined
  /** To the phone: whole messages, serialised. */
  outgoing: SerialQueue
  /**
   * Covers the message being sent as well as those waiting; `pass` gives the share back when its
   * message is done or has failed.
   */
  outgoingBytes: number
  outgoingCount: number
}

/** Multiplexes the phone's WebSocket channels to the agent host over one connection to the cloud. */
export function createChannels({ line, harness }: { line: Line; harness: Pick<HostAccess, 'openRemoteSocket'> }) {
  const channels = new Map<string, RelayChannel>()
  const current = (channel: RelayChannel) => !channel.retired && line.current()

  // The flag is set before the socket is closed, because closing calls `onClose`, which comes back
  // here and must find nothing to do. `tell` is false when the phone closed the channel itself or
  // the line is gone.
  function retire(channel: RelayChannel, code: number, tell = true) {
    if (channel.retired) return
    channel.retired = true
    clearTimeout(channel.openTimer)
    clearTimeout(channel.frameTimer)
    channel.incoming = []
    channel.parts = []
    channels.delete(channel.id)
    channel.socket?.close(closeCode(code))
    if (tell && line.current()) line.send({ type: 'ws-close', id: channel.id, code: closeCode(code) }).catch(line.close)
  }

  /** Splits a message of the host into frames. Frames of two messages never interleave. */
  async function pass(channel: RelayChannel, bytes: Uint8Array, text: boolean) {
    if (!current(channel) || bytes.length > MAX_FRAME) throw new Failure('实时连接已变化')
    // The byte limit leaves room for one message of the largest size with MAX_UNSENT bytes beside
    // it. Without the MAX_FRAME share, a large message could be refused on an idle channel.
    if (channel.outgoingCount >= MAX_QUEUED_CHUNKS || channel.outgoingBytes + bytes.length > MAX_FRAME + MAX_UNSENT) {
      retire(channel, 1011)
      throw new Failure('实时连接阻塞')
    }
    channel.outgoingCount++
    channel.outgoingBytes += bytes.length
    try {
      await channel.outgoing(async () => {
        // An empty message still becomes one frame with empty data, or the phone would never learn
        // of it.
        const pieces = bytes.length ? [...piecesOf(bytes)] : [bytes]
        for (const [at, piece] of pieces.entries()) {
          // Asked again for each piece, since the channel may have been retired while the previous
          // one was being sent.
          if (!current(channel)) throw new Failure('实时连接已变化')
          const end = at === pieces.length - 1
          await line.send({ type: 'ws-frame', id: channel.id, data: base64Of(piece), text, end })
        }
      })
    } catch (error) {
      retire(channel, 1011)
      throw error
    } finally {
      channel.outgoingCount--
      channel.outgoingBytes -= bytes.length
    }
  }

  async function connect(channel: RelayChannel) {
    try {
      const socket = await harness.openRemoteSocket({
        path: CHANNEL_PATH,
        async onOpen() {
          if (!current(channel)) throw new Failure('实时连接已变化')
          // Set before 'ws-ready' is sent, so that a frame the phone sends on hearing it isn't
          // turned away by `receive`.
          channel.ready = true
          clearTimeout(channel.openTimer)
          // Queued like a message, so that no message overtakes it.
          await channel.outgoing(() => line.send({ type: 'ws-ready', id: channel.id }))
        },
        onMessage: (bytes, text) => pass(channel, bytes, text),
        onClose: code => retire(channel, code),
      })
      // The channel may have ended while the host was connecting. `retire` had no socket to close
      // then, so it is closed here.
      if (current(channel)) channel.socket = socket
      else socket.close(1008)
    } catch {
      retire(channel, 1011)
    }
  }

  /** Joins fragments and sends each message once the previous one has left. */
  async function drain(channel: RelayChannel) {
    // One loop per channel keeps messages in order; fragments that arrive during a send are picked
    // up by the loop already running. The early returns below leave `receiving` set, but the
    // channel is retired by then and out of the map.
    if (channel.receiving) return
    channel.receiving = true
    for (let next = channel.incoming.shift(); next && current(channel); next = channel.incoming.shift()) {
      const { bytes, text, end } = next
      // From here the bytes count towards the size of the message, no longer towards the queue.
      channel.queuedBytes -= bytes.length
      if (channel.text === null) {
        channel.text = text
        channel.frameTimer = setTimeout(() => retire(channel, 1008), MESSAGE_MS)
      }
      channel.received += bytes.length
      // All fragments of a message must agree on text or bytes, and their sum may not exceed
      // MAX_FRAME.
      if (channel.text !== text || channel.received > MAX_FRAME) return retire(channel, 1008)
      channel.parts.push(bytes)
      if (!end) continue
      const message = Buffer.concat(channel.parts)
      clearTimeout(channel.frameTimer)
      Object.assign(channel, { parts: [], received: 0, text: null })
      try {
        if (!channel.socket) throw new Failure('生意帮手实时连接已变化')
        // Waiting here is what slows the phone down: meanwhile its fragments pile up, and
        // `receive` ends the channel once a limit is passed.
        await channel.socket.send(message, text)
      } catch {
        return retire(channel, 1008)
      }
    }
    channel.receiving = false
  }

  return {
    has: (id: string) => channels.has(id),
    count: () => channels.size,

    open(frame: ReceivedFrame) {
      const { id } = frame
      const isWhole = hasExactly(frame, ['type', 'id', 'path']) && frame.path === CHANNEL_PATH
      // No channel exists yet, so a bad request throws to the caller. Channels that are still
      // connecting count towards MAX_CHANNELS.
      if (!isWhole || !line.isFree(id) || channels.size >= MAX_CHANNELS) throw new Failure('实时连接请求无效')
      const channel: RelayChannel = {
        id,
        socket: null,
        retired: false,
        ready: false,
        openTimer: setTimeout(() => retire(channel, 1011), OPEN_MS),
        incoming: [],
        queuedBytes: 0,
        receiving: false,
        parts: [],
        received: 0,
        text: null,
        frameTimer: undefined,
        outgoing: serialQueue(),
        outgoingBytes: 0,
        outgoingCount: 0,
      }
      channels.set(id, channel)
      void connect(channel)
    },

    receive(frame: ReceivedFrame) {
      const channel = channels.get(frame.id)
      // Frames for a channel that has just ended may still be on their way, so an unknown id is
      // ignored.
      if (!channel) return
      if (frame.type === 'ws-close') {
        if (!hasExactly(frame, ['type', 'id', 'code']) || !Number.isInteger(frame.code))
          throw new Failure('实时连接关闭消息无效')
        return retire(channel, closeCode(frame.code), false)
      }
      try {
        const fragment = fragmentOf(frame)
        // Counts the new fragment in before it is accepted, so the queue never holds more than
        // MAX_UNSENT bytes.
        const queued = channel.queuedBytes + fragment.bytes.length
        if (!channel.ready || channel.incoming.length >= MAX_QUEUED_CHUNKS || queued > MAX_UNSENT)
          throw new Failure('实时连接阻塞')
        channel.queuedBytes = queued
        channel.incoming.push(fragment)
      } catch {
        return retire(channel, 1008)
      }
      void drain(channel)
    },

    /** The connection has ended, so no close frames are sent. */
    stop() {
      // Loops over a copy, because `retire` deletes from the map.
      for (const channel of [...channels.values()]) retire(channel, 1008, false)
    },
  }
}

/**
 * Extra or missing fields make a frame invalid; `receive` then ends that one channel with 1008.
 */
function fragmentOf(frame: ReceivedFrame): Fragment {
  const { text, end, data } = frame
  const isWhole = hasExactly(frame, ['type', 'id', 'data', 'text', 'end'])
  if (!isWhole || typeof text !== 'boolean' || typeof end !== 'boolean') throw new Failure('实时消息正文无效')
  return { bytes: frameBytes(data), text, end }
}
