import { randomBytes } from 'node:crypto'
import { ReadableStream as NodeStream } from 'node:stream/web'

const IDLE_UPLOAD_MS = 600_000
export const TOTAL_UPLOAD_MS = 3_600_000
export const UPLOAD_RETRY_MESSAGE = '上传超过 1 小时仍未完成，可能因网络等原因上传失败，请重试'
export const PIECE_BYTES = 1024 * 1024

/** Bytes that can be read repeatedly, in pieces of at most 1 MiB, without a copy of the whole. */
export type ByteSource = { size: number; pieces(): Iterable<Uint8Array> | AsyncIterable<Uint8Array> }

export const memorySource = (bytes: Uint8Array): ByteSource => ({
  size: bytes.length,
  *pieces() {
    for (let at = 0; at < bytes.length; at += PIECE_BYTES) yield bytes.subarray(at, at + PIECE_BYTES)
  },
})

export type FormFile = { part: string; fileName: string; source: ByteSource }
export type UploadLimits = { totalMs?: number; idleMs?: number }
export type MultipartForm = {
  headers: Record<string, string>
  /** Aborts when the transfer takes too long or stands still, the wait for the answer included. */
  signal: AbortSignal
  /** The whole form from its first byte. */
  body(): ReadableStream<Uint8Array>
  /** Stops the timers and closes the files that an interrupted request was reading. */
  close(): void
}

/** A form of text fields and one file. */
export const createMultipartUpload = (fields: Record<string, string>, bytes: Uint8Array, options?: UploadLimits) =>
  createMultipartFiles(fields, [{ part: 'file', fileName: 'upload.bin', source: memorySource(bytes) }], options)

/** A form of text fields and named files, streamed with its exact length. Its clock runs from here on. */
export function createMultipartFiles(
  fields: Record<string, string>,
  files: readonly FormFile[],
  { totalMs = TOTAL_UPLOAD_MS, idleMs = IDLE_UPLOAD_MS }: UploadLimits = {},
): MultipartForm {
  const boundary = `morvia-${randomBytes(16).toString('hex')}`
  const text = (value: string) => memorySource(Buffer.from(value))
  const opening = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`
  const sources = [
    ...Object.entries(fields).map(([name, value]) => text(`${opening(name)}\r\n\r\n${value}\r\n`)),
    ...files.flatMap(({ part, fileName, source }) => [
      text(`${opening(part)}; filename="${fileName}"\r\nContent-Type: application/octet-stream\r\n\r\n`),
      source,
      text('\r\n'),
    ]),
    text(`--${boundary}--\r\n`),
  ]

  const controller = new AbortController()
  const { signal } = controller
  const stopAfter = (ms: number, message: string) => setTimeout(() => controller.abort(new Error(message)), ms)
  const total = stopAfter(totalMs, UPLOAD_RETRY_MESSAGE)
  const idle = stopAfter(idleMs, '上传长时间没有进展，可能因网络等原因上传失败，请重试')

  async function* pieces() {
    for (const source of sources)
      for await (const piece of source.pieces()) {
        signal.throwIfAborted()
        idle.refresh()
        yield piece
      }
  }

  const readers: AsyncGenerator<Uint8Array>[] = []

  return {
    headers: {
      'Content-Type': `multipart/form-data; boundary=${boundary}`,
      'Content-Length': String(sources.reduce((sum, { size }) => sum + size, 0)),
    },
    signal,
    body() {
      idle.refresh()
      const reader = pieces()
      readers.push(reader)
      return streamOf(reader)
    },
    close() {
      clearTimeout(total)
      clearTimeout(idle)
      // `fetch` doesn't cancel the body stream of a request whose connection broke.
      for (const reader of readers) reader.return(undefined).catch(() => {})
    },
  }
}

/** A lazily read request body. The browser's type definitions, which also apply here, lack `from`. */
export const streamOf = (pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>) =>
  NodeStream.from(pieces) as ReadableStream<Uint8Array>
