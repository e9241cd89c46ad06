import { type FileHandle, open, stat, truncate } from 'node:fs/promises'
import { backOff, pause } from '#common/waiting.ts'
import { ifExists } from '#platform/node/index.ts'

const IDLE_TRANSFER_MS = 600_000

/** Properties of a failed transfer that tell a retry loop what to do. */
export type TransferMarks = {
  /** Another attempt, possibly at a fresh URL, may succeed. */
  mediaTransferRetryable?: boolean
  /** The bytes received so far are worthless: start again at byte 0. */
  mediaTransferResetRequired?: boolean
}
const marksOf = (error: unknown): TransferMarks => (error instanceof Error ? (error as TransferMarks) : {})

const resetRequired = (message: string) => Object.assign(new Error(message), { mediaTransferResetRequired: true })

export type TransferTexts = { failed?: string; oversized?: string; incomplete?: string }

export type TransferLimits = { maxBytes: number; timeoutMs?: number; idleMs?: number }

export type TransferOptions = TransferTexts &
  TransferLimits & {
    fetcher?: typeof fetch
    onResponse?(response: Response): Promise<void> | void
    onChunk(chunk: Uint8Array): Promise<void> | void
    offset?: number
  }

/**
 * Fetches one URL from `offset` on and hands over its body chunk by chunk; returns the total of bytes received.
 * It never retries by itself: its failures carry marks for the caller's loop.
 */
export async function fetchMediaChunks(url: string, options: TransferOptions): Promise<number> {
  const { maxBytes, onResponse, onChunk, timeoutMs, offset = 0 } = options
  const { fetcher = fetch, idleMs = IDLE_TRANSFER_MS } = options
  const { failed = '素材下载失败', oversized = '文件过大', incomplete = '素材下载不完整，请重试' } = options
  if (!Number.isSafeInteger(offset) || offset < 0 || offset >= maxBytes) throw new Error(oversized)

  const controller = new AbortController()
  const { signal } = controller
  const stopAfter = (ms: number, message: string) => setTimeout(() => controller.abort(new Error(message)), ms)
  const armIdle = () => stopAfter(idleMs, '下载长时间无进展，请检查网络后重试')
  const deadline = timeoutMs === undefined ? undefined : stopAfter(timeoutMs, '下载时间过长，请重试')
  let idle = armIdle()
  let response: Response | undefined
  let inCallback = false
  const tell = async <T>(listener: ((value: T) => Promise<void> | void) | undefined, value: T) => {
    inCallback = true
    await listener?.(value)
    inCallback = false
  }

  try {
    response = await fetcher(url, {
      redirect: 'error',
      signal,
      // A compressed answer never has the length that its header announces.
      headers: { 'Accept-Encoding': 'identity', ...(offset > 0 && { Range: `bytes=${offset}-` }) },
    }).catch(cause => {
      throw new Error(failed, { cause })
    })
    const expected = expectedTotal(response, { offset, maxBytes, failed, oversized })
    await tell(onResponse, response)

    let received = 0
    for await (const chunk of chunksOf(response, incomplete)) {
      clearTimeout(idle)
      idle = armIdle()
      received += chunk.length
      if (offset + received > maxBytes) throw new Error(oversized)
      await tell(onChunk, chunk)
      signal.throwIfAborted()
    }
    signal.throwIfAborted()
    if (received === 0) throw new Error(failed)
    if (expected !== null && offset + received !== expected) throw new Error(incomplete)
    return offset + received
  } catch (raised) {
    const error = signal.aborted ? signal.reason : raised
    controller.abort()
    await response?.body?.cancel().catch(() => {})
    if (!inCallback && error instanceof Error) Object.assign(error, { mediaTransferRetryable: true })
    throw error
  } finally {
    clearTimeout(idle)
    clearTimeout(deadline)
  }
}

/** Replaces `fetch`'s English message for a broken connection by a sentence for the user. */
async function* chunksOf(response: Response, incomplete: string) {
  try {
    yield* response.body as unknown as AsyncIterable<Uint8Array>
  } catch (cause) {
    throw new Error(incomplete, { cause })
  }
}

/** Validates the headers against the request; returns the total size, or null when the server doesn't send it. */
function expectedTotal(
  response: Response,
  { offset, maxBytes, failed, oversized }: { offset: number; maxBytes: number; failed: string; oversized: string },
): number | null {
  // A range beyond the end: all bytes had arrived, only the end of the last answer was lost.
  if (offset > 0 && response.status === 416) throw resetRequired(failed)
  if (!response.ok || !response.body) throw new Error(failed)
  if (offset === 0 && response.status === 206) throw new Error('下载服务返回了不完整区间')
  if (offset > 0 && response.status !== 206) throw resetRequired('下载服务器未支持断点续传')

  const length = response.headers.get('content-length')
  if (length !== null && (!/^\d+$/.test(length) || offset + Number(length) > maxBytes)) throw new Error(oversized)
  if (offset === 0) return length === null ? null : Number(length)

  const [, first, last, total] = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(response.headers.get('content-range') ?? '') ?? []
  const whole = Number(total)
  const fits =
    total !== undefined &&
    Number(first) === offset &&
    Number(last) + 1 === whole &&
    whole <= maxBytes &&
    (length === null || Number(length) === whole - offset)
  if (!fits) throw resetRequired('下载续传范围无效，请重新下载')
  return whole
}

/** The media type, without parameters. */
export const contentTypeOf = (response: Response) =>
  (response.headers.get('content-type') ?? '').replace(/;.*/, '').trim().toLowerCase()

/** Whether an answer has one of these media types, or the unspecific one for bytes. */
export const carries = (response: Response, types: readonly string[]) =>
  [...types, 'application/octet-stream'].includes(contentTypeOf(response))

/** The target of a resumable transfer; bytes that it holds aren't requested again. */
export type TransferSink = {
  size(): Promise<number> | number
  /** Called before the first chunk of an attempt; offset 0 truncates. */
  open(offset: number): Promise<void> | void
  append(chunk: Uint8Array): Promise<void> | void
  /** Flushes the complete transfer. */
  finish(): Promise<void> | void
  close(): Promise<void> | void
  empty(): Promise<void> | void
}

/** A file that grows during the download. It must not exist before. */
export function fileSink(path: string, mode?: number): TransferSink {
  let file: FileHandle | undefined
  const close = async () => {
    const closing = file
    file = undefined
    await closing?.close()
  }
  const size = async () => (await ifExists(stat(path)))?.size ?? null
  return {
    size: async () => (await size()) ?? 0,
    async open(offset) {
      await close()
      file = await open(path, offset > 0 ? 'a' : (await size()) === null ? 'wx' : 'w', mode)
    },
    append: async chunk => void (await file?.appendFile(chunk)),
    async finish() {
      await file?.sync()
      await close()
    },
    close,
    empty: async () => void (await ifExists(truncate(path, 0))),
  }
}

export function memorySink(): TransferSink & { bytes(): Buffer } {
  let chunks: Uint8Array[] = []
  const empty = () => {
    chunks = []
  }
  return {
    size: () => chunks.reduce((sum, chunk) => sum + chunk.length, 0),
    open: () => {},
    append: chunk => void chunks.push(chunk),
    finish: () => {},
    close: () => {},
    empty,
    bytes: () => Buffer.concat(chunks),
  }
}

export type ResumableTransfer = TransferTexts &
  TransferLimits & {
    /** The URL of one attempt, counted from 0; a failure here ends the transfer. */
    address(attempt: number): Promise<string> | string
    attempts: number
    sink: TransferSink
    /** Fails when the account has changed; called after every wait and before every chunk. */
    check?(): void
    /** Validates the headers of each attempt. */
    accept?(response: Response): void
    fetcher?: typeof fetch | undefined
    wait?(ms: number): Promise<void>
  }

/** Downloads with retries and exponential back-off; each attempt gets a fresh URL and resumes at the last byte. */
export async function transferResumable(options: ResumableTransfer): Promise<number> {
  const { address, attempts, sink, accept, check = () => {}, wait = pause, ...transfer } = options
  for (let attempt = 0; attempt < attempts; attempt++) {
    check()
    if (attempt > 0) {
      await wait(backOff(attempt))
      check()
    }
    const url = await address(attempt)
    const offset = await sink.size()
    try {
      const total = await fetchMediaChunks(url, {
        ...transfer,
        offset,
        async onResponse(response) {
          check()
          accept?.(response)
          await sink.open(offset)
        },
        async onChunk(chunk) {
          check()
          await sink.append(chunk)
        },
      })
      await sink.finish()
      check()
      return total
    } catch (error) {
      await sink.close()
      const marks = marksOf(error)
      if (!marks.mediaTransferRetryable || attempt === attempts - 1) throw error
      if (marks.mediaTransferResetRequired) await sink.empty()
    }
  }
  throw new Error(transfer.failed ?? '素材下载失败')
}

export type ReadMediaOptions = TransferLimits & {
  /** Turns a data URL into bytes. */
  decode(value: string): Uint8Array
  /** Validates the URL; throws for one that isn't allowed. */
  validateURL(value: string): string
  refreshURL?(): Promise<string>
  checkSession?(): void
  /** Validates the headers of each attempt. */
  accept?(response: Response): void
  attempts?: number
  fetcher?: typeof fetch
  wait?(ms: number): Promise<void>
}

/** Reads a medium into memory: a data URL, or one that the caller's rule accepts. */
export async function readMediaBytes(value: string, options: ReadMediaOptions): Promise<Uint8Array> {
  const { decode, validateURL, refreshURL, checkSession, attempts = refreshURL ? 8 : 1, ...transfer } = options
  if (value.startsWith('data:')) return decode(value)
  const first = validateURL(value)
  const sink = memorySink()
  await transferResumable({
    ...transfer,
    sink,
    // A retry needs a fresh URL: the old one would fail again.
    attempts: refreshURL ? attempts : Math.min(attempts, 1),
    check: checkSession,
    address: async attempt => (attempt > 0 && refreshURL ? validateURL(await refreshURL()) : first),
  })
  return sink.bytes()
}
