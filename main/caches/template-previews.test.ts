/*
 * Tests the template thumbnail cache with addresses of three forms: covers, published templates
 * and preview routes. Signed variants of an address have to share one file, whose name is the
 * SHA-256 of the unsigned name. Further tests cover altered files, refused addresses and bytes,
 * time limits and eviction, judged by the requests sent and the files left in the temporary
 * folder.
 */
import { createHash } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { messageOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { answer, cacheFixture, jpg, ownerId, png } from './fixture.ts'
import { createTemplatePreviewCache } from './template-previews.ts'

const sha256 = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')
/**
 * The hash of what the fake server sends by default, so an address that carries it matches the
 * answer.
 */
const hash = sha256(png)
const cover = `https://media.test/media/cover-templates/${hash}.png?sign=1`
const published = `https://media.test/releases/templates/${hash}/fresh_1/poster.webp`
const route = 'https://media.test/v1/templates/big-sale/preview/poster'

/** Two fake servers: one never answers, the other sends a little every ten seconds. */
const silent = (signal?: AbortSignal | null) =>
  new Promise<Response>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
const slow = () => {
  const pull = async (controller: ReadableStreamDefaultController) => {
    await pause(10_000)
    controller.enqueue(png)
  }
  return answer(new ReadableStream({ pull }))
}

async function setUp() {
  const fixture = await cacheFixture()
  fixture.server.answer = () => answer(png)
  return { ...fixture, previews: createTemplatePreviewCache(fixture.dependencies) }
}

describe('template thumbnails', () => {
  // Each pair differs in more than the signature: the covers in host, folder and extension, the
  // routes in the order of their parameters. The last column is the name whose hash becomes the
  // file name.
  test.each([
    ['a cover', cover, `https://other.test/assets/cover-library/${hash}.jpg?sign=2`, `cover:${hash}`],
    ['a published template', `${published}?sign=1`, `${published}?sign=2`, published],
    ['a preview route', `${route}?sha256=${hash}&sign=1`, `${route}?sign=2&sha256=${hash}`, `${route}:${hash}`],
  ])('two signed addresses of %s share one entry', async (_, first, second, name) => {
    const { previews, requests } = await setUp()
    // Asked before anything is fetched, this shows that `localOnly` sends no request; the only one
    // listed below is for `first`.
    expect(await previews.get({ ownerId, url: second, localOnly: true })).toBeNull()
    const url = `local:${sha256(name)}.png`
    expect(await previews.get({ ownerId, url: first })).toEqual({ url, cached: false })
    expect(await previews.get({ ownerId, url: second })).toEqual({ url, cached: true })
    expect(requests).toEqual([{ url: first, range: null }])
  })

  test('a file that was altered on disk is fetched again', async () => {
    const { previews, folder, requests } = await setUp()
    await previews.get({ ownerId, url: cover, sha256: hash })
    const file = join(folder, `${sha256(`cover:${hash}`)}.png`)
    // Overwrites bytes 8 to 10 and leaves the PNG signature and the length of 11 as they were.
    // Neither type nor size gives the change away, only the hash.
    await writeFile(file, Buffer.from(png).fill(9, 8))
    expect(await previews.get({ ownerId, url: cover })).toMatchObject({ cached: false })
    expect(await readFile(file)).toEqual(png)
    expect(requests).toHaveLength(2)
  })

  // These are all refused before a request goes out. A hash given along with a published address
  // is refused even though it equals the one in the path, and a preview route needs its `sha256`
  // parameter.
  test.each([
    ['模板缩略图版本不匹配', published, hash],
    ['模板缩略图版本不匹配', cover, sha256('another')],
    ['模板缩略图地址无效', `${cover}#top`],
    ['模板缩略图地址无效', route],
    ['模板缩略图地址无效', 'https://media.test/media/cover-templates/cover.png'],
    ['该素材来源尚未配置', cover.replace('media.test', 'elsewhere.test')],
  ])('%s: %s', async (sentence, url, sha256 = undefined) => {
    const { previews, requests } = await setUp()
    await expect(previews.get({ ownerId, url, sha256 })).rejects.toThrow(sentence)
    expect(requests).toEqual([])
  })

  // `jpg` is a proper picture, but its hash is not the one in the cover's address. The HTML fails
  // because it is no picture at all.
  test.each([
    ['模板缩略图完整性检查失败', cover, jpg],
    ['模板缩略图格式无效', published, Buffer.from('<html>')],
  ])('%s: nothing is kept', async (sentence, url, bytes) => {
    const { previews, server, files } = await setUp()
    server.answer = () => answer(bytes)
    await expect(previews.get({ ownerId, url })).rejects.toThrow(sentence)
    expect(await files()).toEqual([])
  })

  // The slow server sends something every 10 seconds, which stays below the 15 seconds allowed
  // without progress. It therefore runs into the limit of 30 seconds for the whole download.
  test.each([
    ['下载长时间无进展，请检查网络后重试', 15_000, silent],
    ['下载时间过长，请重试', 30_000, slow],
  ])('%s: after %i ms', async (sentence, ms, reply) => {
    const { previews, server, requests } = await setUp()
    server.answer = reply
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // The handler is attached at once, as the promise rejects while the clock is being moved,
    // before `outcome` is awaited.
    const outcome = previews.get({ ownerId, url: cover }).catch(messageOf)
    // Work on the disk takes real time, so the clock moves only after the request has gone out.
    await vi.waitFor(() => expect(requests).toHaveLength(1))
    await vi.advanceTimersByTimeAsync(ms)
    expect(await outcome).toBe(sentence)
  })

  // Thirteen entries of 10 MiB are too many, while twelve and the small new one fit. The pictures
  // are equally old, so the sidecars' times decide: the first, at 100 hours, goes together with
  // its picture.
  test('the longest unused make room after a fetch', async () => {
    const { previews, put, files } = await setUp()
    const keys = Array.from({ length: 13 }, (_, index) => sha256(`${index}`))
    for (const [index, key] of keys.entries()) {
      await put(`${key}.png`, 10 * 1024 * 1024, 1)
      await put(`${key}.json`, JSON.stringify({ extension: 'png', sha256: key, size: 1 }), 100 - index)
    }
    await previews.get({ ownerId, url: published })
    const left = [...keys.slice(1), sha256(published)].flatMap(key => [`${key}.json`, `${key}.png`]).toSorted()
    // Room may still be being made when `get` resolves, so the folder is looked at until it
    // matches.
    await vi.waitFor(async () => expect(await files()).toEqual(left))
  })
})
