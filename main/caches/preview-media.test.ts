/*
 * Runs the video preview cache on a temporary account folder, with a queue of tickets and a fake
 * media server in place of the cloud. Uploads test naming and eviction without a download; the
 * fetching tests let connections break, tickets fail or the account change at a chosen moment.
 * Requests, remaining tickets and remaining files show how far each attempt got.
 */
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { type CloudErrorEnvelope, cloudError, type MediaTicket } from '#common/cloud/exchange.ts'
import { answer, breakOff, cacheFixture, id, inSteps, ownerId } from './fixture.ts'
import { createPreviewMedia } from './preview-media.ts'

const MiB = 1024 * 1024
const assetId = id('1')
/**
 * `more` overrides fields of the asset, which makes a ticket for the wrong kind or id.
 */
const ticket = (url = 'https://media.test/video.mp4', more: Partial<MediaTicket['asset']> = {}): MediaTicket => ({
  asset: { id: assetId, kind: 'reference_video', ...more },
  url,
})

/**
 * Each request for a ticket takes the next one from the queue, and an empty queue answers 404. The
 * same array is returned, so a test can count what was not used.
 */
async function setUp(...tickets: (MediaTicket | CloudErrorEnvelope)[]) {
  const fixture = await cacheFixture()
  const waits: number[] = []
  const previews = createPreviewMedia({
    ...fixture.dependencies,
    media: async () => tickets.shift() ?? cloudError(404, ''),
    // Records the pause and resolves at once, so retries cost no time.
    wait: async ms => void waits.push(ms),
  })
  return { ...fixture, previews, tickets, waits }
}

describe('an uploaded reference video', () => {
  // The uploads carry no file name, so the extension can come only from the first bytes. The
  // telling part starts at byte 8 for `qt  ` and `AVI `, and at byte 0 for webm; `isom` is none of
  // these and ends as mp4.
  test.each([
    ['mp4', '\0\0\0\x18ftypisom'],
    ['mov', '\0\0\0\x14ftypqt  '],
    ['webm', '\x1a\x45\xdf\xa3 and more'],
    ['avi', 'RIFF1234AVI LIST'],
  ])('is served from disk at the first look: %s', async (extension, head) => {
    const { previews, requests } = await setUp()
    // `latin1` turns each character into one byte. In UTF-8 `\xdf` would become two, and the webm
    // signature would not match.
    await previews.rememberUpload({ kind: 'reference_video', bytes: Buffer.from(head, 'latin1') }, { id: assetId })
    expect(await previews.get({ ownerId, assetId })).toEqual({ url: `local:${assetId}.${extension}`, cached: true })
    expect(requests).toEqual([])
  })

  // With the upload there are 1200 MiB, above the limit of 1024; dropping the oldest 300 MiB
  // leaves 900. The one-byte video goes for its age, 8 days against a limit of 7. A `.part` file
  // is no video: the one of 25 hours goes, while the new one may belong to a running download.
  test('stays when room is made; the oldest and the expired go', async () => {
    const { previews, put, files } = await setUp()
    await put(`${id('2')}.mp4`, 300 * MiB, 3)
    await put(`${id('3')}.mov`, 400 * MiB, 2)
    await put(`${id('4')}.avi`, 400 * MiB, 1)
    await put(`${id('5')}.mp4`, 1, 24 * 8)
    await put('left-by-a-crash.part', 1, 25)
    await put('still-running.part', 1, 0)
    await previews.rememberUpload({ kind: 'reference_video', bytes: Buffer.alloc(100 * MiB) }, { id: assetId })
    expect(await files()).toEqual([`${assetId}.mp4`, `${id('3')}.mov`, `${id('4')}.avi`, 'still-running.part'])
  })

  // The fixture's account has generation 1, so generation 0 is a session that has ended. The
  // upload has to fail before anything is written.
  test('of an earlier session is not kept', async () => {
    const { previews, files } = await setUp()
    const expectedSession = { ownerId, generation: 0 }
    const upload = previews.rememberUpload(
      { kind: 'reference_video', bytes: Buffer.from('x'), expectedSession },
      { id: assetId },
    )
    await expect(upload).rejects.toThrow('登录账号已变化')
    expect(await files()).toEqual([])
  })
})

describe('fetching a video', () => {
  // `hello ` has 6 bytes, so the second request starts at byte 6 and the answer brings bytes 6 to
  // 10 of 11. The retry uses the second ticket's address, and `.MOV` in capitals still gives a
  // `.mov` file.
  test('goes on where it broke off, with a fresh ticket', async () => {
    const { previews, requests, server, waits, folder, files } = await setUp(
      ticket('https://media.test/first.MOV?sign=1'),
      ticket('https://media.test/second.MOV?sign=2'),
    )
    const answers = [
      answer(inSteps('hello ', breakOff), 'video/quicktime'),
      answer('world', 'video/quicktime', { status: 206, headers: { 'content-range': 'bytes 6-10/11' } }),
    ]
    server.answer = () => answers.shift() ?? Response.error()
    expect(await previews.get({ ownerId, assetId })).toEqual({ url: `local:${assetId}.mov`, cached: false })
    expect(requests).toEqual([
      { url: 'https://media.test/first.MOV?sign=1', range: null },
      { url: 'https://media.test/second.MOV?sign=2', range: 'bytes=6-' },
    ])
    expect(waits).toEqual([250])
    const file = join(folder, `${assetId}.mov`)
    expect(await readFile(file, 'utf8')).toBe('hello world')
    // Windows doesn't keep these permission bits.
    if (process.platform !== 'win32') expect((await stat(file)).mode & 0o777).toBe(0o600)
    expect(await files()).toHaveLength(1)
  })

  test.each([
    ['预览文件类型不匹配', ticket(undefined, { kind: 'photo' })],
    ['预览文件类型不匹配', ticket(undefined, { id: id('2') })],
    ['该素材来源尚未配置', ticket('https://elsewhere.test/video.mp4')],
    ['素材已删除', cloudError(404, '素材已删除')],
    ['预览文件暂不可用', cloudError(0, '')],
  ])('ends at a ticket that does not fit, also after a broken attempt: %s', async (sentence, bad) => {
    // The first `get` meets the bad ticket at once and sends no request. The second takes a good
    // ticket, loses the connection after `start` and meets the bad one on its retry. The ticket
    // that is left shows that no further attempt followed.
    const { previews, requests, server, tickets, files } = await setUp(bad, ticket(), bad, ticket())
    server.answer = () => answer(inSteps('start', breakOff))
    await expect(previews.get({ ownerId, assetId })).rejects.toThrow(sentence)
    expect(requests).toHaveLength(0)
    await expect(previews.get({ ownerId, assetId })).rejects.toThrow(sentence)
    expect(requests).toHaveLength(1)
    expect(tickets).toHaveLength(1)
    expect(await files()).toEqual([])
  })

  // Both callers get `cached: false`, since both waited for the same download. The `codecs`
  // parameter in the header must not spoil the type.
  test('happens once for everybody who asks meanwhile', async () => {
    const { previews, requests, server } = await setUp(ticket(), ticket())
    server.answer = () => answer('video', 'video/mp4; codecs=x')
    const both = await Promise.all([previews.get({ ownerId, assetId }), previews.get({ ownerId, assetId })])
    expect(both.map(result => result.cached)).toEqual([false, false])
    expect(await previews.get({ ownerId, assetId })).toMatchObject({ cached: true })
    expect(requests).toHaveLength(1)
  })

  test('leaves nothing when the account changes before the file is in place', async () => {
    const { previews, server, signInAnew, files } = await setUp(ticket())
    // The account changes after the last bytes are sent but before the stream closes. The download
    // itself is complete, so only the session check keeps the file out.
    server.answer = () => answer(inSteps('video', signInAnew))
    await expect(previews.get({ ownerId, assetId })).rejects.toThrow('登录账号已变化')
    expect(await files()).toEqual([])
  })

  // There is one ticket only: a second attempt would end in 预览文件暂不可用. The expected sentence thus
  // also shows that a wrong type isn't retried.
  test('refuses what is no video', async () => {
    const { previews, server, files } = await setUp(ticket())
    server.answer = () => answer('<html>', 'text/html')
    await expect(previews.get({ ownerId, assetId })).rejects.toThrow('预览文件格式无效')
    expect(await files()).toEqual([])
  })
})
