import { Readable } from 'node:stream'
import { isWhole } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { type CloudFrame, frameBytes, MAX_REQUESTS, piecesOf, type ReceivedFrame } from '#common/phone/frames.ts'
import { limiter } from '#common/queues.ts'
import { refusal } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { offlineSentence } from './client.ts'

export const offline = () => refusal(503, offlineSentence)
/** The answer will never be whole. Whoever waits for it must not take what there is for all of it. */
export class BrokenOff extends Failure {}

export type Sent = {
  method: string
  path: string
  size: number
  contentType: string
  /** Exactly `size` bytes. */
  body: AsyncIterable<Uint8Array>
  /** Aborted when the phone hangs up. */
  signal: AbortSignal
}
export type Answer = { status: number; contentType: string; contentLength?: number; body: Readable }

type Exchange = { receive(frame: ReceivedFrame): void; breakOff(): void }

/** The requests that one desktop answers. It takes eight at once; a further one waits for its turn here. */
export function createRequests(say: (frame: CloudFrame) => Promise<void>, isOpen: () => boolean) {
  const turns = limiter(MAX_REQUESTS)
  const exchanges = new Map<string, Exchange>()

  async function upload(id: string, { body, signal: _, ...announced }: Sent) {
    await say({ type: 'request', id, ...announced })
    for await (const bytes of body) {
      for (const piece of piecesOf(bytes)) {
        // It may have given up waiting for the rest.
        if (!exchanges.has(id)) return
        await say({ type: 'body', id, data: Buffer.from(piece).toString('base64') })
      }
    }
    if (exchanges.has(id)) await say({ type: 'body-end', id })
  }

  /** One request from its first frame on; `done` is called once the desktop has finished with it. */
  function exchange(sent: Sent, done: () => void): Promise<Answer> {
    const id = newId()
    const { signal } = sent
    return new Promise((resolve, reject) => {
      // A phone that reads slowly must not hold up the others on this connection: what comes waits here.
      const body = new Readable({ read() {} })
      // Nobody may be reading yet when it breaks.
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
    /** Answers once the desktop has begun to; the rest streams after that. */
    send: (sent: Sent): Promise<Answer> =>
      new Promise((resolve, reject) => {
        void turns(
          () =>
            new Promise<void>(done => {
              if (isOpen() && !sent.signal.aborted) return exchange(sent, done).then(resolve, reject)
              // Nothing has been sent.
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
