import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { mediaHost } from './downloads-fixture.ts'
import { fetchMediaChunks, type ReadMediaOptions, readMediaBytes, type TransferOptions } from './transfer.ts'

let server: Server | undefined

afterEach(() => {
  vi.useRealTimers()
  server?.close()
  // `close` only stops new connections; one that is kept alive or still unanswered would stay open
  // without this.
  server?.closeAllConnections()
  server = undefined
})

/** Starts a media host on this machine and returns its URL. */
async function host(answer: (request: IncomingMessage, response: ServerResponse) => void): Promise<string> {
  server = createServer(answer)
  // Port 0 lets the system pick a free port. It is known only once the server listens; before
  // that, `address()` returns null.
  await new Promise<void>(resolve => server?.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
}

/** The result of a transfer: the total, or the failure with its marks; and the received chunks. */
async function outcome(url: string, options: Partial<TransferOptions> = {}) {
  const chunks: Uint8Array[] = []
  // The cases below count against this cap of 1000 bytes. The options are spread last, so a test
  // can replace the cap or the chunk listener.
  const result = await fetchMediaChunks(url, { maxBytes: 1000, onChunk: chunk => void chunks.push(chunk), ...options })
    .then(total => ({ total }))
    .catch(({ message, mediaTransferRetryable: again = false, mediaTransferResetRequired: anew = false }) => ({
      message,
      marks: [again && 'again', anew && 'anew'].filter(Boolean).join(' '),
    }))
  // Counted after a failure too, to show what was handed on before the error. `total` includes the
  // offset, `received` doesn't.
  return { ...result, received: Buffer.concat(chunks).length }
}

describe('one transfer', () => {
  type Case = { offset?: number; status?: number; headers?: Record<string, string>; body?: number; short?: boolean }
  const range = (text: string) => ({ 'Content-Range': `bytes ${text}` })
  const refusedRange = { message: '下载续传范围无效，请重新下载', marks: 'again anew' }

  // The mark 'anew' appears where the bytes already held can't be continued. For offset 100,
  // `100-299/300` fits because it starts at 100 and 299 + 1 is 300; `100-199/300` stops early and
  // `99-299/300` starts too soon. An announced 1001 bytes fail on the headers, so nothing is
  // received, while an unannounced excess shows only as the body is read.
  test.each<[string, Case, object]>([
    ['no announced length', { body: 300 }, { total: 300, received: 300 }],
    ['the rest', { offset: 100, status: 206, headers: range('100-299/300'), body: 200 }, { total: 300, received: 200 }],
    ['a failure status', { status: 503, body: 9 }, { message: '素材下载失败', marks: 'again' }],
    ['an empty body', { body: 0 }, { message: '素材下载失败', marks: 'again' }],
    [
      'a redirect',
      { status: 302, headers: { Location: '/elsewhere' }, body: 9 },
      { message: '素材下载失败', marks: 'again' },
    ],
    ['a part unasked', { status: 206, body: 9 }, { message: '下载服务返回了不完整区间', marks: 'again' }],
    ['all again', { offset: 100, body: 300 }, { message: '下载服务器未支持断点续传', marks: 'again anew' }],
    ['nothing behind the end', { offset: 100, status: 416, body: 9 }, { message: '素材下载失败', marks: 'again anew' }],
    ['a part in the middle', { offset: 100, status: 206, headers: range('100-199/300'), body: 100 }, refusedRange],
    ['another part', { offset: 100, status: 206, headers: range('99-299/300'), body: 201 }, refusedRange],
    ['a part of unknown place', { offset: 100, status: 206, body: 200 }, refusedRange],
    ['an announced excess', { headers: { 'Content-Length': '1001' }, body: 9 }, { message: '文件过大', received: 0 }],
    ['an excess', { body: 1001 }, { message: '文件过大', marks: 'again' }],
    [
      'less than announced',
      { headers: { 'Content-Length': '1000' }, body: 900, short: true },
      { message: '素材下载不完整，请重试', marks: 'again' },
    ],
  ])('%s', async (_name, { offset = 0, status = 200, headers = {}, body = 0, short }, expected) => {
    const url = await host((_, response) => {
      response.writeHead(status, headers)
      // The callback waits until the bytes are flushed, so the client gets 900 of the announced
      // 1000 before the connection breaks.
      if (short) response.write(randomBytes(body), () => response.destroy())
      else if (body > 0) response.write(randomBytes(body), () => response.end())
      else response.end()
    })
    // Compares only the fields that a row names; a row without `marks` leaves them unchecked.
    expect(await outcome(url, { offset })).toMatchObject(expected)
  })

  test('a chunk over the cap is never handed on, and a full offset asks for nothing', async () => {
    const encodings: unknown[] = []
    const url = await host((request, response) => {
      encodings.push(request.headers['accept-encoding'])
      // The pause helps the halves to arrive as separate chunks. The first 600 bytes fit; at 1200
      // the sum is over the cap and is refused before `onChunk` runs. How the network splits the
      // bytes isn't fixed, hence the upper bound below.
      response.write(randomBytes(600), () => setImmediate(() => response.end(randomBytes(600))))
    })
    const { received } = await outcome(url)
    expect(received).toBeLessThanOrEqual(1000)
    // An offset equal to the cap fails before the request and outside the `try`, so the error gets
    // no marks and `encodings` keeps its single entry.
    expect(await outcome(url, { offset: 1000 })).toMatchObject({ message: '文件过大', marks: '' })
    expect(encodings).toEqual(['identity'])
  })

  // An error thrown inside a listener leaves `inCallback` set, so it isn't marked as retryable:
  // another download wouldn't cure a full disk.
  test('a failing listener ends it for good', async () => {
    const url = await host((_, response) => response.end('bytes'))
    const fail = () => {
      throw new Error('磁盘已满')
    }
    expect(await outcome(url, { onResponse: fail })).toMatchObject({ message: '磁盘已满', marks: '' })
    expect(await outcome(url, { onChunk: fail })).toMatchObject({ message: '磁盘已满', marks: '' })
  })
})

describe('time limits', () => {
  /** Sends a byte every `everyMs`, the headers with the first one. Ends when the signal aborts. */
  const slow = (everyMs: number) =>
    (async (_url: string, { signal }: RequestInit) => {
      const next = () =>
        new Promise<void>((resolve, reject) => {
          setTimeout(resolve, everyMs)
          // An abort has to end the wait, as it would with the real `fetch`. The timer above isn't
          // cleared, so it may outlive the transfer.
          signal?.addEventListener('abort', () => reject(signal.reason))
        })
      await next()
      return new Response(
        new ReadableStream({
          async pull(controller) {
            await next()
            controller.enqueue(new Uint8Array(1))
          },
        }),
      )
    }) as typeof fetch

  // In the first row the answer would come 1 ms after the idle limit. In the second, headers come
  // at 7 s and bytes at 14, 21 and 28 s; each byte restarts the idle clock, so only the deadline
  // at 30 s can end it.
  test.each([
    ['silence', { fetcher: slow(600_001) }, 600_000, '下载长时间无进展，请检查网络后重试'],
    ['a slow trickle under a deadline', { fetcher: slow(7_000), timeoutMs: 30_000 }, 30_000, '下载时间过长，请重试'],
  ])('%s', async (_name, options, endsAt, message) => {
    // Must come before the transfer starts, because its time limits are set at the start.
    vi.useFakeTimers()
    let ended: object | undefined
    outcome('https://media.example/', options).then(result => {
      ended = result
    })
    // One millisecond before the limit the transfer must still be pending, which pins the limit
    // exactly.
    await vi.advanceTimersByTimeAsync(endsAt - 1)
    expect(ended).toBeUndefined()
    await vi.advanceTimersByTimeAsync(1)
    expect(ended).toMatchObject({ message, marks: 'again' })
    // The transfer clears its own idle and deadline timers; the one that may remain is the wait in
    // `slow`.
    expect(vi.getTimerCount()).toBeLessThanOrEqual(1)
  })
})

describe('reading into memory', () => {
  const original = randomBytes(3000)

  function setUp(more: Partial<ReadMediaOptions> = {}) {
    const media = mediaHost(original)
    const waits: number[] = []
    let tickets = 0
    const options: ReadMediaOptions = {
      decode: text => Buffer.from(text),
      // The prefix makes it visible in `media.asked` that an address went through validation,
      // refreshed ones included.
      validateURL: value => `checked:${value}`,
      refreshURL: async () => `fresh-${++tickets}`,
      fetcher: media.fetcher,
      maxBytes: 10_000,
      wait: async ms => void waits.push(ms),
      ...more,
    }
    return { media, waits, read: (value = 'first') => readMediaBytes(value, options) }
  }

  test('a broken read goes on at the bytes that are there, each time at a fresh address', async () => {
    const { media, waits, read } = setUp()
    media.cuts = [300, 700]
    expect(original.equals(await read())).toBe(true)
    // Each offset is the number of bytes in the sink: 300 after the first cut, 300 + 700 = 1000
    // after the second. Only the first attempt uses the address that was passed in.
    expect(media.asked).toEqual([
      { url: 'checked:first', from: null },
      { url: 'checked:fresh-1', from: 300 },
      { url: 'checked:fresh-2', from: 1000 },
    ])
    // There is no wait before the first attempt, so three attempts make two waits.
    expect(waits).toEqual([250, 500])
  })

  test('a host that can only send all of it is asked for all of it', async () => {
    const { media, read } = setUp()
    media.cuts = [300]
    // The request from 300 fails with the reset mark, so the sink is emptied and the next attempt
    // starts at 0. Otherwise the first 300 bytes would be in the result twice.
    media.resumes = false
    expect(original.equals(await read())).toBe(true)
    expect(media.asked.map(request => request.from)).toEqual([null, 300, null])
  })

  test('a change of account while it comes in ends it', async () => {
    let changed = false
    const checkSession = () => {
      if (changed) throw new Error('登录账号已变化')
    }
    const { media, read } = setUp({ checkSession })
    // The check throws inside a listener, so the error isn't retryable and the loop stops after
    // one request, although eight attempts are allowed by default.
    media.onBytes = () => {
      changed = true
    }
    await expect(read()).rejects.toThrow('登录账号已变化')
    expect(media.asked).toHaveLength(1)
  })

  test('without fresh addresses there is one attempt; a data address needs none', async () => {
    // The explicit undefined replaces the default `refreshURL`, as `more` is spread last. Without
    // it the three attempts are cut to one.
    const { media, read } = setUp({ refreshURL: undefined, attempts: 3 })
    media.cuts = [300]
    await expect(read()).rejects.toThrow('素材下载不完整，请重试')
    expect(await read('data:x')).toEqual(Buffer.from('data:x'))
    expect(media.asked).toHaveLength(1)
  })
})
