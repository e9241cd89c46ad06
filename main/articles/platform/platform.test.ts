/*
 * Drives the WeChat platform client against a fake cloud and a temporary folder, and checks what
 * reaches the cloud, the journal file and the caller. `setUp` builds a client for each test that
 * needs one; tests swap `cloud.answer` midway to play the next response. Many assertions read the
 * journal from disk, because that record decides whether a draft is sent again, queried or left
 * alone. Two tests call `draftPayload` directly, since they concern only how an article becomes a
 * draft.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { type CloudRequest, cloudError } from '#common/cloud/exchange.ts'
import { sha256 } from '../../sha256.ts'
import type { JpegMaker } from '../outside/images.ts'
import { ownerFolder } from '../store/index.ts'
import { type DraftPayload, draftPayload } from './draft-payload.ts'
import { createWechatPlatform } from './index.ts'
import type { Journal } from './journal.ts'

const accountId = `wx${'a'.repeat(16)}:wx${'b'.repeat(16)}`
const picture = (content: string, type = 'png') =>
  `data:image/${type};base64,${Buffer.from(content).toString('base64')}`
const image = (src: string): ArticleBlock => ({ tag: 'img', src, alt: '' })
/**
 * Holds only the fields these tests need, hence the cast. Each call draws new ids, so two calls
 * give two different articles.
 */
const article = (more: object = {}) =>
  ({
    articleId: crypto.randomUUID(),
    revisionId: crypto.randomUUID(),
    accountId,
    title: '早上好',
    theme: 6,
    blocks: [image(picture('a'))],
    cover: { src: picture('cover', 'jpeg') },
    ...more,
  }) as GrowthArticle
/**
 * Has the user id and generation that `snapshot` reports in `setUp`.
 */
const scope = { ownerId: 'ann', generation: 1 }
/**
 * Cloud errors are values here: the fake `request` resolves with them instead of rejecting.
 */
const lost = cloudError(503, '云端连接中断，请核对原请求结果')

/** A platform client with a fake cloud that records the requests. */
async function setUp(answer: (request: CloudRequest) => unknown = () => lost, toJpeg?: JpegMaker) {
  const root = await mkdtemp(join(tmpdir(), 'platform-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  // An object rather than a plain variable, so that a test can replace `answer` after the client
  // was built.
  const cloud = { answer }
  const sent: string[] = []
  const bodies: DraftPayload[] = []
  const platform = createWechatPlatform({
    root,
    snapshot: () => ({ generation: 1, user: { id: 'ann' } }),
    async request(input) {
      const request = input as CloudRequest
      // Draft ids are 64 hex digits that differ from run to run; replacing them by `id` lets tests
      // compare whole request lists.
      sent.push(`${request.method} ${request.path.replace(/[0-9a-f]{64}/, 'id')}`)
      if (request.body) bodies.push(request.body as DraftPayload)
      return cloud.answer(request)
    },
    openExternal: async () => {},
    toJpeg,
  })
  const file = join(ownerFolder(root, 'ann'), 'platform-v1.json')
  // Reads the file itself, not the client's view. It rejects with ENOENT until the first journal
  // write.
  const jobs = async () => (JSON.parse(await readFile(file, 'utf8')) as Journal).jobs
  return { platform, cloud, sent, bodies, file, jobs }
}

/**
 * The same user and request key give the same id, so a fake answer can name the draft that was
 * just posted.
 */
const idFor = (body: unknown) => sha256(`ann:${(body as DraftPayload).requestKey}`)
const receipt = (id: string, state: string) => ({ id, state, message: state })

test('a draft holds each picture once, wherever it stands, and nothing that the platform drops', async () => {
  const outside = 'https://pictures.example/b'
  const text = { tag: 'p', children: [{ text: `src="${outside}"` }] }
  const blocks = [image(picture('a')), { tag: 'section', children: [image(picture('a')), image(outside)] }, text]
  const imported = async (sourceUrl: unknown) => ({ src: picture('b', 'jpeg'), sourceUrl: String(sourceUrl) })
  const draft = await draftPayload(article({ blocks, theme: 17 }), { imageImport: imported })
  const keys = [...draft.html.matchAll(/<img [^>]*src="([^"]*)"/g)].map(([, key]) => key)
  // Both copies of picture `a` share one key, even though the second is nested in a section.
  expect(keys).toEqual([keys[0], keys[0], keys[2]])
  // Also proves that the keys differ: were `keys[2]` equal to `keys[0]`, the expected list would
  // hold a duplicate that object keys can't have.
  expect(Object.keys(draft.images).sort()).toEqual([keys[0], keys[2], draft.cover].sort())
  expect(draft.images[keys[2] ?? '']).toBe(picture('b', 'jpeg'))
  // The address in the paragraph is text that merely looks like an attribute, so it must stay,
  // with its quote escaped.
  expect(draft.html).toContain(`src=&quot;${outside}`)
  expect(draft.html).not.toMatch(/<svg|早上好/)
})

// Titles may have 32 characters, so 33 fail, and a blank one gets the same sentence. The last row
// has 32 different pictures in the text; the cover makes 33.
test.each<[object, string]>([
  [{ title: '好'.repeat(33) }, '微信草稿标题最多 32 个字，请修改后同步'],
  [{ title: ' ' }, '微信草稿标题最多 32 个字，请修改后同步'],
  [{ cover: undefined }, '请先生成文章封面，再同步到微信'],
  [{ blocks: [image(picture('a', 'webp'))] }, '图片格式不支持同步'],
  [{ blocks: [image('https://pictures.example/a')] }, '图片尚未导入完成，请重新添加图片'],
  [{ blocks: Array.from({ length: 32 }, (_, n) => image(picture(`${n}`))) }, '微信草稿最多 32 张图片'],
])('an article that makes no draft is refused before anything is noted or sent: %#', async (more, sentence) => {
  const { platform, sent, jobs } = await setUp()
  await expect(platform.sync(scope, article(more), accountId)).rejects.toThrow(sentence)
  expect(sent).toEqual([])
  // ENOENT shows that the refusal came before the journal was first written.
  await expect(jobs()).rejects.toThrow('ENOENT')
})

test('pictures that the platform refuses come as JPEG, also under a wrong name, and never make a second draft', async () => {
  let made = 0
  const toJpeg = async () => picture(`drawn ${++made}`, 'jpeg')
  const { platform, bodies, jobs } = await setUp(() => cloudError(422, '公众号授权已失效'), toJpeg)
  // The second picture claims to be PNG, but its bytes begin with a GIF signature. Only the third
  // may go out unchanged.
  const blocks = [picture('a', 'webp'), picture('GIF89a'), picture('b')].map(image)
  const illustrated = article({ blocks })
  for (let i = 0; i < 2; i++) await expect(platform.sync(scope, illustrated, accountId)).rejects.toThrow('授权')
  // Two conversions in each of two syncs. Every one yields other bytes, `drawn 1` to `drawn 4`,
  // yet the request key below must stay the same.
  expect(made).toBe(4)
  for (const { images } of bodies) {
    // `data:image/` has 11 characters, so the slice gives `jpeg` or `png;`. The third JPEG is the
    // cover.
    const types = Object.values(images).map(src => src.slice(11, 15))
    expect(types.sort()).toEqual(['jpeg', 'jpeg', 'jpeg', 'png;'])
  }
  expect(new Set(bodies.map(({ requestKey }) => requestKey)).size).toBe(1)
  expect(await jobs()).toHaveLength(1)
})

test('a picture that can’t be read or made a JPEG is named', async () => {
  const toJpeg = async () => Promise.reject(new Error('图片文件无法解码'))
  const far = article({ blocks: [image(picture('a')), { ...image('https://pictures.example/b'), alt: '橱窗' }] })
  // A message already written for the user is passed on; a technical one is replaced by a general
  // sentence.
  for (const [trouble, told] of [
    ['图片读取超时，请重试', '图片读取超时，请重试'],
    ['getaddrinfo ENOTFOUND', '图片链接暂时无法读取'],
  ] as const) {
    const imageImport = async () => Promise.reject(new Error(trouble))
    await expect(draftPayload(far, { imageImport })).rejects.toThrow(`正文第 2 张图片“橱窗”：${told}`)
  }
  const blocks = [image(picture('a')), { ...image(picture('b', 'webp')), alt: '橱窗' }]
  const draft = (more: object) => draftPayload(article(more), { toJpeg })
  await expect(draft({ blocks })).rejects.toThrow('图片格式不支持同步：正文第 2 张图片“橱窗”，请换成 PNG 或 JPEG 图片')
  await expect(draft({ cover: { src: picture('c', 'gif') } })).rejects.toThrow('图片格式不支持同步：封面')
})

test('a sync whose answer is lost goes on under its key, and is never sent as another', async () => {
  const { platform, cloud, sent, bodies, jobs } = await setUp()
  const edited = article()
  const first = await platform.sync(scope, edited, accountId)
  expect(first).toMatchObject({ state: 'connecting', message: '连接中断，正在查询原同步请求' })
  expect((await jobs())[0]?.payload).toEqual(bodies[0])
  // A new revision of the same article must not open a second sync while the fate of the first is
  // unknown.
  const rewritten = { ...edited, revisionId: crypto.randomUUID() }
  expect(await platform.sync(scope, rewritten, accountId)).toMatchObject({ id: first.id })
  expect(bodies).toHaveLength(1)

  cloud.answer = () => cloudError(404, '草稿任务不存在')
  // The 404 proves that the lost request never arrived, so `retry` may post the stored payload
  // again, unchanged.
  expect(await platform.syncStatus(scope, first.id)).toMatchObject({ id: first.id, state: 'not_submitted' })
  cloud.answer = () => receipt(first.id, 'uploading')
  expect(await platform.retry(scope, first.id)).toMatchObject({ state: 'uploading', articleId: edited.articleId })
  expect(bodies[1]).toEqual(bodies[0])
  // Once the cloud has the draft, `remember` deletes the payload, and the next retry goes to
  // `/retry` without a body.
  expect((await jobs())[0]).not.toHaveProperty('payload')
  await platform.retry(scope, first.id)
  // The only GET is that of `syncStatus`: the second `sync` returned the noted job without asking
  // the cloud.
  expect(sent).toEqual(['POST /drafts', 'GET /drafts/id', 'POST /drafts', 'POST /drafts/id/retry'].map(fullPath))
  expect(await platform.sync(scope, edited, accountId)).toMatchObject({ id: first.id })
  expect(await jobs()).toHaveLength(1)
})

test('a sync that the cloud took and lost frees its article', async () => {
  const { platform, cloud } = await setUp(({ body }) => receipt(idFor(body), 'uploading'))
  const synced = article()
  const { id } = await platform.sync(scope, synced, accountId)
  cloud.answer = () => cloudError(404, '草稿任务不存在')
  // The cloud had accepted this draft, so a 404 means `missing`, not `not_submitted` as after a
  // lost answer.
  expect(await platform.syncStatus(scope, id)).toMatchObject({ state: 'missing', articleId: synced.articleId })
  cloud.answer = ({ body }) => receipt(idFor(body), 'uploading')
  expect((await platform.sync(scope, synced, accountId, `copy-${id}`)).id).not.toBe(id)
})

test('a draft that is still on its way isn’t taken for one that never arrived', async () => {
  // A placeholder until the promise below hands over its `resolve`; the test then decides when the
  // POST is answered.
  let arrive = (_: unknown) => {}
  const answer = new Promise(resolve => {
    arrive = resolve
  })
  const { platform, jobs } = await setUp(({ method }) =>
    method === 'POST' ? answer : cloudError(404, '草稿任务不存在'),
  )
  const sync = platform.sync(scope, article(), accountId)
  // The job is noted before the cloud answers, so it appears while the POST is still open.
  await expect.poll(jobs).toHaveLength(1)
  const id = (await jobs())[0]?.id ?? ''
  // Taking this 404 for `not_submitted` would invite a retry, and with it a second sending.
  expect(await platform.syncStatus(scope, id)).toMatchObject({ state: 'connecting' })
  arrive(receipt(id, 'uploading'))
  expect(await sync).toMatchObject({ state: 'uploading' })
})

/**
 * Prefixes the path, so `GET /drafts/id` becomes `GET /v1/wechat-platform/drafts/id`. Tests above
 * can use it because their bodies run after the whole module is loaded.
 */
const fullPath = (request: string) => request.replace(' ', ' /v1/wechat-platform')

test('a refusal ends the sync, at the first sending and at a retry; trouble with the sign-in or a 408 does not', async () => {
  const { platform, cloud, sent, jobs } = await setUp(() => cloudError(409, '账号忙'))
  await expect(platform.sync(scope, article(), accountId)).rejects.toThrow('账号忙')
  const [job] = await jobs()
  expect(job).toMatchObject({ receipt: { state: 'failed', message: '账号忙' }, payload: { title: '早上好' } })

  const id = job?.id ?? ''
  // The rows build on each other, all on one job: the 401 leaves the `not_submitted` of the row
  // before it in place.
  for (const [error, state] of [
    [cloudError(408, '超时'), 'connecting'],
    [cloudError(404, '没有'), 'not_submitted'],
    [cloudError(401, '登录已失效', 'AUTH_SESSION_EXPIRED'), 'not_submitted'],
    [cloudError(422, '公众号授权已失效'), 'failed'],
  ] as const) {
    cloud.answer = () => error
    const work = error.cloudError.status === 404 ? platform.syncStatus(scope, id) : platform.retry(scope, id)
    // Some of these calls may reject; what counts is the state in the journal.
    await work.catch(() => {})
    expect((await jobs())[0]).toMatchObject({ receipt: { state }, payload: { title: '早上好' } })
  }
  expect((await jobs())[0]?.receipt.message).toBe('公众号授权已失效')
  // The cloud never accepted this job, so each retry had to post the full draft.
  expect(sent.some(request => request.endsWith('/retry'))).toBe(false)
})

test('the journal drops finished syncs beyond the last hundred, and never one that may still go on', async () => {
  let state = 'succeeded'
  // The id is the fifth piece of the split path: `/v1/wechat-platform/drafts/a` gives `a`.
  const idOf = (request: CloudRequest) => request.path.split('/')[4] ?? ''
  const { platform, file, jobs } = await setUp(request => receipt(idOf(request), state))
  const row = (id: string, state: string) => ({ id, receipt: { ...receipt(id, state), articleId: id } })
  const finished = Array.from({ length: 100 }, (_, n) => row(`f${n}`, 'succeeded'))
  // `writeFile` creates no folders, so the client has to write its journal once before the rows
  // can be planted.
  await platform.bindStatus(scope, 'x')
  await writeFile(file, JSON.stringify({ authorizations: [], jobs: [...finished, row('a', 'unknown'), row('b', 'x')] }))
  await platform.syncStatus(scope, 'a')
  state = 'verifying'
  await platform.syncStatus(scope, 'b')
  const kept = (await jobs()).map(({ id }) => id)
  // With `a` succeeded there are 101 finished jobs, so `f0` goes. The 100 left and the unfinished
  // `b`, which moves behind them, make 101.
  expect([kept.length, kept[0], kept.at(-2), kept.at(-1)]).toEqual([101, 'f1', 'a', 'b'])
  // Both copies are damaged: a single one would be restored from the other.
  for (const path of [file, `${file}.bak`]) await writeFile(path, '{')
  await expect(platform.syncStatus(scope, 'b')).rejects.toThrow('公众号同步记录无法读取')
})

test('an answer without accounts is trouble, and no empty list', async () => {
  const { platform, cloud } = await setUp(() => undefined)
  // An empty list would look like a user without connected accounts, so only an answer that
  // contains `accounts` counts.
  await expect(platform.state(scope)).rejects.toThrow('公众号连接暂时不可用')
  cloud.answer = () => ({ accounts: [] })
  expect(await platform.state(scope)).toEqual({ accounts: [], authorizations: [], syncs: [] })
})
