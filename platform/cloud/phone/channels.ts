/*
 * Carries many two-way channels over the one frame stream behind `say`, telling them apart by an
 * id in each frame. Opening a channel registers it and announces it, and the returned promise
 * settles on the helper's `ws-ready`. Incoming frames go by id to their channel, which joins
 * pieces into whole messages for the phone. The shared map decides what is alive: once an id is
 * deleted, its frames are dropped.
 */
import {
  CHANNEL_PATH,
  type CloudFrame,
  closeCode,
  frameBytes,
  MAX_CHANNELS,
  MAX_FRAME,
  piecesOf,
  type ReceivedFrame,
} from '#common/phone/frames.ts'
import { serialQueue } from '#common/queues.ts'
import { refusal } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { offline } from './requests.ts'

/** What the phone's side of a channel takes. */
export type ChannelEnds = { message(bytes: Uint8Array, text: boolean): void; close(code: number): void }
export type Channel = { send(bytes: Uint8Array, text: boolean): Promise<void>; close(code: number): void }

type Open = { receive(frame: ReceivedFrame): void; end(code: number): void }

/** The live connections that phones have to one desktop's helper. */
export function createChannels(say: (frame: CloudFrame) => Promise<void>) {
  const channels = new Map<string, Open>()

  return {
    /** Settles when the helper's side is open: nothing may be said before. */
    open(ends: ChannelEnds): Promise<Channel> {
      // Thrown synchronously, before any id is registered or frame is said.
      if (channels.size >= MAX_CHANNELS) throw refusal(503, '手机上打开的生意帮手太多，请先关闭几个')
      const id = newId()
      const inOrder = serialQueue()
      return new Promise((resolve, reject) => {
        let parts: Uint8Array[] = []
        let size = 0
        // Ending from the helper's side sends no frame back. The rejection only matters before
        // `ws-ready`; afterwards the promise has settled and `ends.close` alone carries the news.
        const end = (code: number) => {
          channels.delete(id)
          reject(offline())
          ends.close(closeCode(code))
        }
        const close = (code: number) => {
          // Deleting doubles as a once-only guard: a second close, or one after `end`, says
          // nothing.
          if (!channels.delete(id)) return
          say({ type: 'ws-close', id, code: closeCode(code) }).catch(() => {})
        }

        async function send(bytes: Uint8Array, text: boolean) {
          // An empty message still needs one frame with `end` set, or the helper would never see
          // it.
          const pieces = bytes.length ? [...piecesOf(bytes)] : [bytes]
          for (const [place, piece] of pieces.entries()) {
            // Checked before each piece, because the channel may end while the previous one is
            // awaited.
            if (!channels.has(id)) return
            const data = Buffer.from(piece).toString('base64')
            await say({ type: 'ws-frame', id, data, text, end: place === pieces.length - 1 })
          }
        }

        channels.set(id, {
          end,
          receive(frame) {
            // Frames carry no message number, so the queue keeps pieces of two messages from
            // mixing.
            if (frame.type === 'ws-ready')
              return resolve({ send: (...message) => inOrder(() => send(...message)), close })
            if (frame.type === 'ws-close') return end(Number(frame.code))
            const bytes = frameBytes(frame.data)
            parts.push(bytes)
            size += bytes.length
            // The limit applies to the joined message, not to a single frame.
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
        // Said after the entry is set, so that a quick answer finds its channel.
        say({ type: 'ws-open', id, path: CHANNEL_PATH }).catch(() => end(1001))
      })
    },
    receive: (frame: ReceivedFrame) => channels.get(frame.id)?.receive(frame),
    close() {
      for (const { end } of [...channels.values()]) end(1001)
    },
  }
}
