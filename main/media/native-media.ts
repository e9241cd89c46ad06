import { randomBytes } from 'node:crypto'
import { constants, type Stats } from 'node:fs'
import { type FileHandle, lstat, open, realpath, stat } from 'node:fs/promises'
import { extname, isAbsolute } from 'node:path'
import { type AccountScope, accountScope, type SnapshotSource } from '#common/account.ts'
import type { LocalURL } from '#common/cloud/exchange.ts'
import { product } from '#common/product.ts'
import { type ByteRange, rangeAnswer } from './byte-ranges.ts'

const PREFIX = `${product.scheme}://${product.schemeHost}/native-media/`
const MAX_ENTRIES = 4096
const CHUNK_BYTES = 256 * 1024

const contentTypes = new Map([
  ['.mp4', 'video/mp4'],
  ['.mov', 'video/quicktime'],
  ['.webm', 'video/webm'],
  ['.avi', 'video/x-msvideo'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.wav', 'audio/wav'],
  ['.mp3', 'audio/mpeg'],
  ['.m4a', 'audio/mp4'],
  ['.flac', 'audio/flac'],
])

/** A file that the page may load while it is unchanged and its account is signed in. */
type Entry = { file: string; status: Stats; account: AccountScope; type: string }

const stamp = ['dev', 'ino', 'size', 'mtimeMs', 'ctimeMs'] as const
const sameFile = (one: Stats, other: Stats) => other.isFile() && stamp.every(part => one[part] === other[part])

const answer = (status: number, headers: Record<string, string> = {}, body: ReadableStream | null = null) =>
  new Response(body, {
    status,
    headers: {
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
      'Content-Security-Policy': "default-src 'none'; sandbox",
      'Accept-Ranges': 'bytes',
      ...headers,
    },
  })

/** Unguessable URLs under which the page may play and show files that a store has vetted. */
export function createLocalMedia({ snapshot }: { snapshot: SnapshotSource }) {
  const entries = new Map<string, Entry>()
  /** The abort functions of the streams in progress. */
  const live = new Set<() => void>()

  function entryAt(url: string): Entry | null {
    const token = url.startsWith(PREFIX) ? url.slice(PREFIX.length) : ''
    const entry = entries.get(token)
    if (entry?.account.holds()) return entry
    entries.delete(token)
    return null
  }

  const register: LocalURL = async (file, expectedBytes, identity) => {
    const denied = 'LOCAL_MEDIA_DENIED'
    const type = contentTypes.get(extname(file).toLowerCase())
    if (!identity.user || !isAbsolute(file) || !type) throw new Error(denied)
    const account = accountScope(snapshot, denied, { ownerId: identity.user.id, generation: identity.generation })
    const status = await lstat(file).catch(() => null)
    const real = await realpath(file).catch(() => null)
    const target = real && (await stat(real).catch(() => null))
    if (!status?.isFile() || !target || !sameFile(status, target)) throw new Error(denied)
    if (status.size !== expectedBytes || status.size === 0) throw new Error(denied)
    account.check()

    for (const [token, entry] of entries) {
      const { ownerId, generation } = entry.account
      if (ownerId !== account.ownerId || generation !== account.generation) entries.delete(token)
      else if (entry.file === real && sameFile(entry.status, status)) return PREFIX + token
    }
    if (entries.size >= MAX_ENTRIES) throw new Error('LOCAL_MEDIA_LIMIT')
    const token = randomBytes(32).toString('hex')
    entries.set(token, { file: real, status, account, type })
    return PREFIX + token
  }

  /** Streams with back-pressure, and closes the file however the stream ends. */
  function streamOf(file: FileHandle, { start, end }: ByteRange, valid: () => boolean) {
    let at = start
    let revoke = () => {}
    const close = () => {
      live.delete(revoke)
      return file.close()
    }
    return new ReadableStream<Uint8Array>(
      {
        start(controller) {
          revoke = () => {
            controller.error(new Error('LOCAL_MEDIA_REVOKED'))
            close().catch(() => {})
          }
          live.add(revoke)
        },
        async pull(controller) {
          const chunk = new Uint8Array(Math.min(CHUNK_BYTES, end - at + 1))
          const { bytesRead } = await file.read(chunk, 0, chunk.length, at).catch(() => ({ bytesRead: 0 }))
          if (!live.has(revoke)) return
          // An early end means that the file has changed, which voids its URL.
          if (bytesRead === 0 || !valid()) return revoke()
          at += bytesRead
          controller.enqueue(chunk.subarray(0, bytesRead))
          if (at <= end) return
          controller.close()
          await close()
        },
        cancel: close,
      },
      // No read-ahead: queued chunks would bypass the account check.
      { highWaterMark: 0 },
    )
  }

  async function serve(request: Request, url: string): Promise<Response> {
    const entry = entryAt(url)
    if (!entry) return answer(404)
    if (request.method !== 'GET' && request.method !== 'HEAD') return answer(405, { Allow: 'GET, HEAD' })

    const { status, type } = entry
    const valid = () => entryAt(url) === entry
    let file: FileHandle | null = null
    try {
      if (!sameFile(status, await lstat(entry.file))) return answer(404)
      // `O_NOFOLLOW` is undefined on Windows, which counts as 0 here.
      file = await open(entry.file, constants.O_RDONLY | constants.O_NOFOLLOW)
      if (!sameFile(status, await file.stat()) || !valid()) return answer(404)

      const { status: code, headers: extent, range } = rangeAnswer(request, status.size)
      if (!range) return answer(code, extent)
      const headers = { 'Content-Type': type, ...extent }
      if (request.method === 'HEAD') return answer(code, headers)
      const body = streamOf(file, range, valid)
      file = null
      return answer(code, headers, body)
    } catch {
      return answer(404)
    } finally {
      await file?.close().catch(() => {})
    }
  }

  return {
    /** The URL of a checked file, valid for this account, session and state of the file. */
    register,
    /** Answers a request under a URL that `matches`; the body streams. */
    serve,
    matches: (value: unknown): boolean => typeof value === 'string' && value.startsWith(PREFIX),
    /** Revokes all URLs and aborts the running streams. */
    clear() {
      entries.clear()
      for (const revoke of live) revoke()
    },
  }
}
