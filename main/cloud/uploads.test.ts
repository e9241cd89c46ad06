/*
 * Runs the cloud client's uploads against a real local server and against scripted answers, and
 * the multipart bodies on their own. With setUp, each answer in the list serves the next request,
 * so the order of the list is the expected course: send, look up, send again. The cloud's time is
 * driven by hand through time.now and time.onWait, whereas the transfer tests replace the global
 * timers.
 */
import { createHash } from 'node:crypto'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { UploadRequest } from '#common/bridge/records.ts'
import { id, json, otherId, page, setUp } from './fixture.ts'
import { createCloudClient } from './index.ts'
import { createMultipartFiles, createMultipartUpload, memorySource, TOTAL_UPLOAD_MS } from './multipart.ts'

const key = 'key-12345'
const voice: UploadRequest = { kind: 'voice', name: '录音', bytes: new Uint8Array(3), idempotencyKey: key }
/**
 * An Error in the answers stands for a connection that broke, so the client cannot know whether
 * the upload arrived.
 */
const lost = new Error('connection lost')
const calls = ({ sent }: ReturnType<typeof setUp>) => sent.map(({ call }) => call)
const send = 'POST /v1/assets'
const lookUp = `GET /v1/assets/by-key/${key}`

// The body has to be produced a second time for the repeated request, which a stream that was
// already read could not do.
test('a real server gets the exact length and every byte, after a 401 in the middle once more', async () => {
  const received: { headers: IncomingHttpHeaders; body: Buffer }[] = []
  const server = createServer(async (request, response) => {
    const { headers } = request
    // push returns the new length, so 1 marks the first request. It is answered without reading
    // its body, as a server does that refuses by the headers alone.
    if (received.push({ headers, body: Buffer.alloc(0) }) === 1) {
      response.writeHead(401, { 'content-type': 'application/json' }).end('{}')
      return
    }
    received[1] = { headers, body: Buffer.concat(await request.toArray()) }
    response.end(JSON.stringify({ id }))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  try {
    const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    const environment = { DOVREL_API_ORIGIN: origin, DOVREL_DEVELOPMENT: '1', DOVREL_API_TOKEN: 'secret' }
    // The pattern repeats every 251 bytes, which does not divide the piece size of 1,048,576. A
    // piece that is swapped, lost or sent twice would therefore change the hash below.
    const bytes = new Uint8Array(5_000_000).map((_, at) => at % 251)
    const upload = { kind: 'brand_image', name: '门头', bytes, category: 'store', brandId: otherId } as const
    expect(await createCloudClient({ environment }).upload(upload)).toEqual({ id })

    expect(received).toHaveLength(2)
    const { headers, body } = received[1] as (typeof received)[0]
    // A body sent in chunks has no stated length, so both headers are checked: the length must be
    // right and the chunked encoding absent.
    expect(headers['content-length']).toBe(String(body.length))
    expect(headers['transfer-encoding']).toBeUndefined()
    // The repeat after the 401 is still the same attempt and must carry the same key, or the cloud
    // could store two assets.
    expect(headers['idempotency-key']).toBe(received[0]?.headers['idempotency-key'])
    // Response serves as an independent multipart parser, so the boundary and part headers are
    // checked as well.
    const form = await new Response(body, { headers: { 'content-type': String(headers['content-type']) } }).formData()
    const file = form.get('file') as File
    expect([...form.keys()]).toEqual(['kind', 'name', 'category', 'brand_id', 'file'])
    expect([form.get('name'), file.name]).toEqual(['门头', 'upload.bin'])
    const hash = (content: Uint8Array) => createHash('sha256').update(content).digest('hex')
    expect(hash(new Uint8Array(await file.arrayBuffer()))).toBe(hash(bytes))
  } finally {
    // close alone waits for connections that are still open, and the first request may have left
    // one.
    server.closeAllConnections()
    server.close()
  }
})

describe('an upload whose answer is unclear', () => {
  test('is found by its key and not sent again', async () => {
    const cloud = setUp([lost, json({ id })])
    expect(await cloud.client.upload(voice)).toEqual({ id })
    expect(calls(cloud)).toEqual([send, lookUp])
  })

  test('is sent three times under one key', async () => {
    // The answers alternate between send and look-up. A 404 as a web page counts like a 404 in
    // JSON: neither settles the upload.
    const cloud = setUp([lost, page(404), lost, json({}, 404), lost, json({}, 404)])
    expect(await cloud.client.upload({ ...voice, idempotencyKey: undefined })).toEqual({
      cloudError: { status: 503, message: '上传可能因网络等原因失败，请重新选择同一素材重试' },
    })
    // A send carries the key in a header and a look-up at the end of its path. One distinct value
    // over six requests shows that the generated key is made once per upload.
    const keys = new Set(
      cloud.sent.map(({ call, headers }) => headers.get('idempotency-key') ?? call.split('/').at(-1)),
    )
    expect([cloud.sent.length, keys.size]).toEqual([6, 1])
    // The pauses grow by half a second, and none follows the third attempt.
    expect(cloud.time.waits).toEqual([500, 1000])
  })

  test("never goes to the next account, even without the caller's word on the session", async () => {
    const cloud = setUp([lost, json({}, 404)])
    // The account changes during the pause between two attempts. The second send is then refused
    // before it reaches the network, so the calls stay at two.
    cloud.time.onWait = () => cloud.signIn(otherId)
    expect(await cloud.client.upload(voice)).toMatchObject({ cloudError: { code: 'AUTH_SESSION_CHANGED' } })
    expect(calls(cloud)).toEqual([send, lookUp])
  })

  test('ends with the last server failure, with a record that was cleared, or after an hour', async () => {
    const failed = [page(500), json({}, 404)]
    // The third send ends with 507 and its look-up breaks. The result is still 507, because
    // look-ups do not replace the last answer to a send.
    expect(await setUp([...failed, page(500), json({}, 404), page(507), lost]).client.upload(voice)).toMatchObject({
      cloudError: { status: 507 },
    })
    expect(await setUp([lost, json({ status: 'expired' })]).client.upload(voice)).toEqual({
      cloudError: { status: 410, message: '原上传记录已清理，请重新选择素材' },
    })
    const slow = setUp([lost, json({}, 404)])
    // The pause uses up the whole hour, so no second send starts and the sentence is the one for
    // the time limit.
    slow.time.onWait = () => {
      slow.time.now = TOTAL_UPLOAD_MS
    }
    expect(await slow.client.upload(voice)).toEqual({
      cloudError: { status: 503, message: '上传超过 1 小时仍未完成，可能因网络等原因上传失败，请重试' },
    })
  })
})

test('a definite refusal ends an upload at once', async () => {
  // One answer is enough: a status below 500 is final and needs no look-up.
  const cloud = setUp([json({ detail: '空间不足' }, 413)])
  expect(await cloud.client.upload(voice)).toEqual({ cloudError: { status: 413, message: '空间不足' } })
})

describe('two cameras', () => {
  const pair: UploadRequest = { ...voice, kind: 'avatar', sideBytes: new Uint8Array(2) }
  const succeeded = { status: 'succeeded', asset: { id } }

  test.each([
    ['still running, then found', [json({ status: 'running' }), json(succeeded)], succeeded],
    ['still running, then failed', [json({ status: 'running' }), json({ status: 'failed' })], 409],
    ['refused', [json({}, 422)], 422],
    ['lost, then sent again', [lost, json({}, 404), json(succeeded)], succeeded],
  ])('%s', async (_, answers, outcome) => {
    const cloud = setUp(answers)
    // A number in the table stands for the status of an error envelope, anything else for the
    // record itself.
    const expected = typeof outcome === 'number' ? { cloudError: { status: outcome } } : outcome
    expect(await cloud.client.upload(pair)).toMatchObject(expected)
    // A refusal ends after one request, so the expected list is cut to the number sent. The lost
    // case goes on to a third, which is not compared here.
    expect(calls(cloud).slice(0, 2)).toEqual(
      ['POST /v1/avatar/pairs', `GET /v1/avatar/pairs/by-key/${key}`].slice(0, cloud.sent.length),
    )
  })
})

/**
 * One byte over the limit. The cases below take views of this buffer, so no second large one is
 * needed.
 */
const large = new Uint8Array(256 * 1024 * 1024 + 1)
/**
 * Each change is laid over the valid voice request, so a row shows just what makes it wrong.
 * 'toString' is there because plain objects inherit that name, and 81 characters is one more than
 * a brand picture's name may have.
 */
const refusals: [string, object][] = [
  ['素材参数无效或文件超过 256MB', { bytes: large }],
  ['素材参数无效或文件超过 256MB', { bytes: new Uint8Array(0) }],
  ['素材参数无效或文件超过 256MB', { kind: 'toString' }],
  ['素材参数无效或文件超过 256MB', { name: ' ' }],
  ['素材账号标识无效', { expectedSession: { ownerId: 'me', generation: 1 } }],
  ['图片不得超过10MB', { kind: 'brand_image', category: 'logo', bytes: large.subarray(0, 10 * 1024 * 1024 + 1) }],
  ['图片资产参数无效', { kind: 'brand_image' }],
  ['图片资产参数无效', { kind: 'brand_image', category: 'logo', name: '长'.repeat(81) }],
  ['素材参数无效', { category: 'logo' }],
  ['双镜头素材参数无效', { sideBytes: new Uint8Array(1) }],
  ['双镜头素材参数无效', { kind: 'avatar', sideBytes: new Uint8Array(1), idempotencyKey: undefined }],
  ['双镜头素材参数无效', { kind: 'avatar', pairTicket: 'ticket' }],
  ['单镜头上传请求标识无效', { idempotencyKey: 'short' }],
]
test.each(refusals)('refused with %s %#', async (sentence, change) => {
  const cloud = setUp()
  // A malformed request rejects the promise, unlike a cloud error, which comes back as a value.
  await expect(cloud.client.upload({ ...voice, ...change })).rejects.toMatchObject({ message: sentence })
  expect(cloud.sent).toEqual([])
})

test('the largest file is accepted', async () => {
  const cloud = setUp([json({ id })])
  // Skipping one byte leaves exactly 256 MiB, so the limit itself is allowed.
  expect(await cloud.client.upload({ ...voice, bytes: large.subarray(1) })).toEqual({ id })
})

describe('a transfer', () => {
  // The timers must be replaced before a form is created, or its limits would run on real time.
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  test('goes on while pieces move and stops after ten minutes without one', async () => {
    const form = createMultipartUpload({}, new Uint8Array(3_000_000))
    const reader = form.body().getReader()
    // Four waits of 590 seconds make over 39 minutes in all, yet each stays under ten. The last
    // wait and the 10 seconds below add up to 600 without a read.
    for (let piece = 0; piece < 4; piece++) {
      await reader.read()
      vi.advanceTimersByTime(590_000)
    }
    expect(form.signal.aborted).toBe(false)
    vi.advanceTimersByTime(10_000)
    await expect(reader.read()).rejects.toThrow('上传长时间没有进展，可能因网络等原因上传失败，请重试')
    form.close()
  })

  test('lets go of a file that a broken send was reading', async () => {
    let isOpen = false
    function* pieces() {
      isOpen = true
      try {
        // The source never ends by itself, so its finally block can run only when the reader gives
        // it up.
        for (;;) yield new Uint8Array(1)
      } finally {
        isOpen = false
      }
    }
    const form = createMultipartFiles({}, [{ part: 'file', fileName: 'a', source: { size: 99, pieces } }])
    const reader = form.body().getReader()
    // The first reads may return the part's headers, so reading goes on until the source has
    // started.
    while (!isOpen) await reader.read()
    form.close()
    // The source may be let go shortly after close returns, hence the polling.
    await vi.waitFor(() => expect(isOpen).toBe(false))
  })

  test('hands over views of the file, never copies', () => {
    const bytes = new Uint8Array(3_000_000)
    const pieces = [...(memorySource(bytes).pieces() as Iterable<Uint8Array>)]
    // Two full pieces of 1 MiB leave 3,000,000 - 2,097,152 = 902,848 bytes for the last.
    expect(pieces.map(({ length }) => length)).toEqual([1_048_576, 1_048_576, 902_848])
    expect(pieces.every(({ buffer }) => buffer === bytes.buffer)).toBe(true)
  })
})
