/**
 * What the releases of the interface and of the program share: canonical JSON, version order, signatures and bounded
 * downloads.
 */
import { createPublicKey, verify } from 'node:crypto'

/** An assertion whose message is a code. */
export function requireThat(ok: unknown, code: string): asserts ok {
  if (!ok) throw new Error(code)
}

/** Canonical JSON: members sorted by their keys' UTF-16 code units, no white space. Signatures cover its UTF-8. */
export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonical(member)}`).join(',')}}`
}

const RELEASE_VERSION = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)$/

/** Below, equal to or above 0 as `a` is older than, the same as or newer than `b`; null unless both are "major.minor.patch". */
export function compareVersions(a: unknown, b: unknown): number | null {
  const [left, right] = [a, b].map(version => (typeof version === 'string' ? RELEASE_VERSION.exec(version) : null))
  if (!left || !right) return null
  for (const part of [1, 2, 3]) {
    const difference = BigInt(left[part] ?? 0) - BigInt(right[part] ?? 0)
    if (difference !== 0n) return difference > 0n ? 1 : -1
  }
  return 0
}

/** The standard Base64 text of 64 bytes. */
const SIGNATURE = /^[A-Za-z0-9+/]{86}==$/

/**
 * Whether `signature` (Base64) is the Ed25519 signature of exactly these bytes or this text.
 * `publicKey` is the key's SPKI form in Base64, the PEM text without its first and last line.
 */
export function isSignedBy(publicKey: string, message: string | Uint8Array, signature: unknown): boolean {
  if (typeof signature !== 'string' || !SIGNATURE.test(signature)) return false
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
  if (key.asymmetricKeyType !== 'ed25519') throw new Error('Releases are signed with Ed25519 keys only')
  return verify(null, Buffer.from(message), key, Buffer.from(signature, 'base64'))
}

/**
 * The headers of every request for a published file. Its length and digest are those of the file itself, which `fetch`
 * would hide behind a compression; and no cache on the way may answer.
 */
export const publishedBytes = { 'Accept-Encoding': 'identity', 'Cache-Control': 'no-cache', Pragma: 'no-cache' }

/**
 * Downloads a body of at most `limit` bytes. `timeoutMs` limits the whole request, `idleMs` each wait for data or
 * headers.
 */
export async function boundedFetch(
  url: string,
  limit: number,
  fetcher: typeof fetch,
  { timeoutMs = 60_000, idleMs = 15_000 } = {},
): Promise<Buffer> {
  const request = new AbortController()
  const endWith = (code: string) => () => request.abort(new Error(code))
  const deadline = setTimeout(endWith('UPDATE_TIMEOUT'), timeoutMs)
  let idle = setTimeout(endWith('UPDATE_IDLE_TIMEOUT'), idleMs)
  let body: ReadableStreamDefaultReader<Uint8Array> | undefined
  try {
    const response = await fetcher(url, {
      redirect: 'error',
      credentials: 'omit',
      headers: publishedBytes,
      signal: request.signal,
    })
    body = response.body?.getReader()
    requireThat(response.ok, 'UPDATE_HTTP_ERROR')
    const declared = response.headers.get('Content-Length')
    requireThat(declared === null || (/^\d+$/.test(declared) && Number(declared) <= limit), 'RESPONSE_TOO_LARGE')

    const chunks: Uint8Array[] = []
    let total = 0
    for (;;) {
      const part = await body?.read()
      if (!part?.value) break
      clearTimeout(idle)
      idle = setTimeout(endWith('UPDATE_IDLE_TIMEOUT'), idleMs)
      total += part.value.length
      requireThat(total <= limit, 'RESPONSE_TOO_LARGE')
      chunks.push(part.value)
    }
    requireThat(declared === null || total === Number(declared), 'TRUNCATED_RESPONSE')
    return Buffer.concat(chunks, total)
  } catch (error) {
    // The abort causes a second error; the timeout is the real reason.
    const reason = request.signal.aborted ? request.signal.reason : error
    request.abort()
    await body?.cancel().catch(() => {})
    throw reason
  } finally {
    clearTimeout(deadline)
    clearTimeout(idle)
  }
}
