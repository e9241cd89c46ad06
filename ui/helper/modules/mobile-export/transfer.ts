/*
 * Sends one file at a time over the phone's message port, as a strict exchange: begin and ready,
 * then each chunk and its acknowledgement, then finish and done. A step posts its message and
 * leaves a record of the awaited answer, which the port's handler, a timeout or a failed post
 * settles. A failure in any step ends the exchange with a cancel message, and the port's former
 * handler is put back at the end.
 */
import { isRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import type { PhoneExport } from '../../chat/files/phone-export.ts'
import { randomId } from '../../chat/wire/remote.ts'

export const MAX_BYTES = 32 * 1024 * 1024
/**
 * Each chunk is encoded by itself. As 32768 isn't a multiple of 3, a full one ends in padding, so
 * the receiver must decode chunk by chunk.
 */
export const CHUNK_BYTES = 32 * 1024
/** A long timeout for the first answer, as the user chooses where to save the file. */
const ACCEPT_MS = 300_000
const STEP_MS = 30_000

const CANCELLED = '已取消保存'
/**
 * A cancel is recognised by its text alone, so the error must keep exactly this message.
 */
export const wasCancelled = (error: unknown) => messageOf(error) === CANCELLED

type Answer = { type: 'ready' | 'ack' | 'done'; offset?: number }
type Waiting = Answer & { settle(failure?: Error): void }

let transferring = false
/** Whether a transfer is running; only one is allowed at a time. */
export const isTransferring = () => transferring

/**
 * Passes each byte as an argument, which works for a chunk but could exceed the engine's limit for
 * a whole file.
 */
const base64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))

function readMessage(data: unknown, id: string) {
  try {
    const message: unknown = JSON.parse(String(data))
    return isRecord(message) && message.id === id ? message : null
  } catch {
    return null
  }
}

/** Converts an error or cancel message to an error. */
function failureIn({ type, message }: Record<string, unknown>): Error | null {
  if (type !== 'cancelled' && type !== 'error') return null
  const isCancel = type === 'cancelled' || (typeof message === 'string' && message.includes('取消'))
  return new Error(isCancel ? CANCELLED : '文件未能保存')
}

/** Sends a file to the phone's app in chunks, each after the previous one was acknowledged. */
export async function exportBytes(
  phone: PhoneExport,
  { bytes, filename, mime }: { bytes: Uint8Array; filename: string; mime: string },
  onProgress: (saved: number) => void = () => {},
): Promise<void> {
  if (!(bytes instanceof Uint8Array) || bytes.length > MAX_BYTES || transferring)
    throw new Error('文件过大或已有保存任务')
  // Set without an await after the check, so two calls can't both get past it.
  transferring = true
  const id = randomId()
  const before = phone.onmessage
  let waiting: Waiting | null = null

  const hear = ({ data }: { data: unknown }) => {
    const message = waiting && readMessage(data, id)
    // Between steps nothing is awaited, so late or repeated answers are dropped.
    if (!waiting || !message) return
    const failure = failureIn(message)
    if (failure) return waiting.settle(failure)
    const { type, offset } = waiting
    // An answer of the wrong type or offset is ignored rather than failed, and the timeout keeps
    // running.
    if (message.type === type && (offset === undefined || message.offset === offset)) waiting.settle()
  }
  const post = (message: object) => phone.postMessage(JSON.stringify({ ...message, id }))
  const step = (message: object, answer: Answer, ms = STEP_MS) =>
    new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => waiting?.settle(new Error('保存等待超时')), ms)
      waiting = {
        ...answer,
        settle(failure) {
          clearTimeout(timer)
          waiting = null
          if (failure) reject(failure)
          else resolve()
        },
      }
      try {
        post(message)
      } catch (error) {
        // Ends the step at once if the port throws, instead of waiting for the timeout.
        waiting?.settle(error instanceof Error ? error : new Error('文件未能保存'))
      }
    })

  phone.onmessage = hear
  try {
    await step({ type: 'begin', filename, mime, size: bytes.length }, { type: 'ready' }, ACCEPT_MS)
    // An empty file skips the loop, so the progress never divides by zero.
    for (let offset = 0; offset < bytes.length; offset += CHUNK_BYTES) {
      const piece = bytes.subarray(offset, offset + CHUNK_BYTES)
      const end = offset + piece.length
      await step({ type: 'chunk', offset, data: base64(piece) }, { type: 'ack', offset: end })
      onProgress(end / bytes.length)
    }
    await step({ type: 'finish' }, { type: 'done' })
  } catch (error) {
    try {
      post({ type: 'cancel' })
    } catch {
      // The port is already closed.
    }
    throw error
  } finally {
    transferring = false
    // Leaves the port alone if other code has installed its own handler meanwhile.
    if (phone.onmessage === hear) phone.onmessage = before
  }
}
