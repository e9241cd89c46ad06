import { publishedBytes } from '../../releases.ts'
import { requireThat } from '../contract.ts'

/**
 * The body of an answer that is neither larger than `limit` nor late: `timeoutMs` is for the whole of it, `idleMs` for
 * every wait, the one for the headers included.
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
    // A timeout wins over the failure that it caused.
    const reason = request.signal.aborted ? request.signal.reason : error
    request.abort()
    await body?.cancel().catch(() => {})
    throw reason
  } finally {
    clearTimeout(deadline)
    clearTimeout(idle)
  }
}
