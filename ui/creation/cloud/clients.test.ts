/*
 * Tests the clients of the cloud through a faked desktop bridge, from the request that a method
 * builds to the way its answer or failure is read. The bridge returns a refusal as a `cloudError`
 * envelope, which `callCloud` turns into an exception. The later tests take the wrappers around
 * `callCloud` one by one, with a fake call beneath them: uploading local media, renewing deleted
 * ones and noticing deleted projects.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SourceOrder } from '#common/cloud/answers/texts.ts'
import type { CloudRequest } from '#common/cloud/exchange.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { settlementOf } from '../model/requests/settling.ts'
import { callCloud, namedMediaUploader, withDeletedMediaRenewed } from './call-cloud.ts'
import { cloudApi } from './cloud-api.ts'
import { creationApi } from './creation-api.ts'
import { PROJECT_DELETED, withDeletedProjectsNoticed } from './deleted-project.ts'
import { fakeAccount } from './fixture.ts'
import { linkOrSavedCopy } from './saved-copy.ts'
import { voiceApi } from './voice-api.ts'

const cloudRequest = vi.fn(async (_: CloudRequest): Promise<unknown> => ({}))
const saveGeneratedArtifact = vi.fn(async (_: object) => ({ path: '/成片.mp4' }))
const bridge = { cloudRequest, saveGeneratedArtifact, getSession: fakeAccount().getSession }
// The clients find the bridge on `window`, so it is stubbed anew for each test. `dispatchEvent` is
// a mock whose calls the last test reads.
beforeEach(() => void vi.stubGlobal('window', { dovrelDesktop: bridge, dispatchEvent: vi.fn() }))
afterEach(() => {
  vi.unstubAllGlobals()
  cloudRequest.mockReset()
})

const project = { id: 'p', version: 3, name: '旧名' } as CreationProject
/**
 * Each row has a name, a call and the part of the request that matters. Empty filters are dropped,
 * `page` precedes `country` although it is passed after it, and the tabs in '红\t茶\t' end up as one
 * space between the words and none at the end.
 */
const requests: [string, () => Promise<unknown>, Partial<CloudRequest>][] = [
  [
    'filters that are set',
    () => cloudApi.libraryItems({ keyword: '', offset: 20 }),
    { path: '/v1/library/items?offset=20' },
  ],
  [
    'a page of people in their order',
    () => creationApi.platformPortraits({ country: '中国', page: 1, search: '', gender: '', age: '' }),
    { path: `/v1/commerce/platform-portraits?page=1&country=${encodeURIComponent('中国')}` },
  ],
  [
    'a keyword copied from a spreadsheet',
    () => cloudApi.libraryItems({ keyword: '红\t茶\t' }),
    { path: `/v1/library/items?keyword=${encodeURIComponent('红')}+${encodeURIComponent('茶')}` },
  ],
  ['no filters', () => cloudApi.libraryItems({}, true), { path: '/v1/library/favorites' }],
  [
    'a title knows nothing of the business',
    () => cloudApi.generateText('title', '稿', '', 'qwen', 'key-00001'),
    {
      path: '/v1/text/generate',
      idempotencyKey: 'key-00001',
      body: { kind: 'title', text: '稿', context: '', use_my_context: false },
    },
  ],
  [
    'other texts do',
    () => cloudApi.generateText('rewrite', '稿'),
    { body: { kind: 'rewrite', text: '稿', context: '' } },
  ],
  [
    'a new project without a name',
    () => creationApi.create('digital', 'p', ''),
    { body: { id: 'p', mode: 'digital' } },
  ],
  [
    'a rename',
    () => creationApi.rename(project, '新名'),
    { method: 'PUT', body: { expected_version: 3, name: '新名' } },
  ],
  [
    'a copy from a source',
    () => cloudApi.generateFromSource({ provider: 'qwen', a: 1 } as unknown as SourceOrder),
    { body: { a: 1 } },
  ],
]
test.each(requests)('sends %s', async (_, call, request) => {
  // Only the request matters here, not its answer.
  await call().catch(() => {})
  expect(cloudRequest.mock.lastCall?.[0]).toMatchObject(request)
  // `toMatchObject` above would accept surplus fields. The body is compared in full, so that an
  // unwanted `name`, `provider` or `use_my_context` is noticed.
  if (request.body) expect(cloudRequest.mock.lastCall?.[0].body).toEqual(request.body)
})

test('an error envelope is thrown with its own sentence, a rejected call as it is', async () => {
  // The code 7 isn't a string, so the error carries none, while status and sentence are kept.
  cloudRequest.mockResolvedValueOnce({ cloudError: { status: 409, message: '版本已变化', code: 7, details: { a: 1 } } })
  await expect(callCloud('GET', '/v1/assets')).rejects.toMatchObject({
    status: 409,
    message: '版本已变化',
    code: undefined,
  })
  const refusal = new Error("Error invoking remote method 'dovrel:cloud-request': Error: 不允许的云端请求")
  cloudRequest.mockRejectedValueOnce(refusal)
  // The same error object must come through, not a copy with a cleaned message.
  await expect(callCloud('GET', '/v1/assets')).rejects.toBe(refusal)
})

test.each<[string, () => Promise<unknown>, unknown]>([
  ['a job', () => cloudApi.job('j'), {}],
  ['the progress of a job', () => cloudApi.job('j'), { id: 'j', status: 'running', progress: { label: {} } }],
  ['a lookup', () => cloudApi.jobByKey('key-00001'), null],
  ['a paid order', () => creationApi.generate({} as never, 'key-00001'), {}],
  ['a voice', () => voiceApi.reference('v'), null],
  ['the projects', () => creationApi.projects(), {}],
])('a broken answer for %s counts as none, and settles nothing', async (_, call, answer) => {
  cloudRequest.mockResolvedValue(answer)
  const failure = await call().catch(error => error)
  expect(failure).toMatchObject({ status: 0, code: 'BROKEN_ANSWER' })
  // A broken answer doesn't tell whether the order was carried out. If it counted as a refusal, an
  // order that did arrive could be placed a second time.
  expect(settlementOf('generation', failure)).toBe('unclear')
})

test.each([
  ['a job', cloudApi.jobByKey],
  ['an own voice', voiceApi.operation],
])('a 404 says that the order of %s never arrived, any other failure leaves that open', async (_, lookUp) => {
  const fail = (status: number) => cloudRequest.mockResolvedValueOnce({ cloudError: { status, message: '' } })
  fail(404)
  expect(await lookUp('key-00001')).toEqual({ status: 'unknown' })
  // 410 counts as gone when something is deleted, but in a look-up only a 404 may say `unknown`.
  // Taking any other failure for it would give up an order that may exist.
  for (const status of [410, 502]) {
    fail(status)
    await expect(lookUp('key-00001')).rejects.toMatchObject({ status })
  }
})

test('what is gone already can be deleted, and what is refused is told', async () => {
  const { deleteAsset, deleteBrandAsset, deleteCopyHistory } = cloudApi
  // Each way is tried twice: the 404 passes silently, since the thing is gone as wished, while the
  // 409 reaches the caller with its sentence.
  for (const way of [deleteAsset, deleteBrandAsset, deleteCopyHistory, voiceApi.deletePronunciation]) {
    cloudRequest.mockResolvedValueOnce({ cloudError: { status: 404, message: '不存在' } })
    await way('a')
    cloudRequest.mockResolvedValueOnce({ cloudError: { status: 409, message: '素材正在使用' } })
    await expect(way('a')).rejects.toThrow('素材正在使用')
  }
})

test('a broken row costs itself, not its list', async () => {
  const output = { role: 'video', asset: { id: 'a' } }
  // Of the three outputs only the last has an asset, so it alone is expected to remain.
  const films = { source: null, source_revision: 0, outputs: [null, { asset: null }, output] }
  const whole = { ...project, mode: 'digital', ...films }
  // Makes one project for each of the three fields, with that field missing. Together with `null`
  // and `whole` the list has five rows, of which one survives.
  const partial = Object.keys(films).map(name => ({ ...whole, id: name, [name]: undefined }))
  cloudRequest.mockResolvedValue([null, ...partial, whole])
  // The surviving project has no draft in the answer, and an empty one is filled in.
  expect(await creationApi.projects()).toMatchObject([{ id: 'p', draft: {}, outputs: [output] }])
})

test('a template is only downloaded under its own name', async () => {
  const hash = 'a'.repeat(64)
  // The capital letter makes the name invalid, and this is found before a request is sent.
  await expect(cloudApi.templateDownload('News', hash)).rejects.toThrow('模板身份无效')
  expect(cloudRequest).not.toHaveBeenCalled()
  // Name and hash match what was asked for. The filename is what doesn't fit, and it is enough to
  // reject the answer.
  cloudRequest.mockResolvedValue({ template_id: 'news', content_sha256: hash, filename: 'other.zip' })
  await expect(cloudApi.templateDownload('news', hash)).rejects.toThrow('模板下载回执不匹配')
})

test('a plan whose script was never begun is told from one that fails to be read', async () => {
  // The plan has two orders under related keys. Here the one ending in '-visual' is running, and
  // the other is unknown to the cloud.
  cloudRequest.mockImplementation(async ({ path }) =>
    path.endsWith('-visual') ? { status: 'running' } : { cloudError: { status: 404, message: '' } },
  )
  // The 404 of the script is read as not begun, so the plan is reported at its visual stage. The
  // 500 below says nothing about the script and must be thrown.
  expect(await creationApi.directorResult('key')).toMatchObject({ stage: 'visual', status: 'running' })
  cloudRequest.mockResolvedValue({ cloudError: { status: 500, message: '服务繁忙' } })
  await expect(creationApi.directorResult('key')).rejects.toThrow('服务繁忙')
})

test('a result that the cloud no longer has is copied on this machine, or said to have expired', async () => {
  const save = () => linkOrSavedCopy({ id: 'v', kind: 'source' })
  // A 503 may pass, so it is thrown and no copy is saved. Only a result that is gone, as with the
  // 410 below, is taken from this machine.
  cloudRequest.mockResolvedValue({ cloudError: { status: 503, message: '服务繁忙' } })
  await expect(save()).rejects.toThrow('服务繁忙')
  expect(saveGeneratedArtifact).not.toHaveBeenCalled()
  cloudRequest.mockResolvedValue({ cloudError: { status: 410, message: '素材已过期' } })
  expect(await save()).toEqual({ path: '/成片.mp4' })
  // The asset kind `source` is called `avatar` where artifacts are saved.
  expect(saveGeneratedArtifact.mock.lastCall?.[0]).toMatchObject({ artifactId: 'v', kind: 'avatar' })
  // If saving fails as well, the user is told that the material has expired, not why the saving
  // failed.
  saveGeneratedArtifact.mockRejectedValueOnce(new Error('成果下载地址获取失败'))
  await expect(save()).rejects.toMatchObject({ status: 410, message: '素材已过期' })
})

test('media of this machine are uploaded for requests that use them, and for no others', async () => {
  const local = `local-${'1'.repeat(32)}`
  // Replaces the local id wherever it occurs in the value, as an upload would by the cloud's id.
  const resolve = vi.fn(async value => JSON.parse(JSON.stringify(value).replaceAll(local, 'cloud')))
  const load = vi.fn(async () => ({ resolve }))
  const prepare = namedMediaUploader(load)
  const draft = { draft: local }
  // A draft isn't a submission that uses its media, so the very same body comes back although it
  // names a local id. The job after it has no local id, and `load` isn't called for either.
  expect(await prepare('PUT', '/v1/voice/draft', draft)).toBe(draft)
  expect(await prepare('POST', '/v1/jobs', { reference_id: 'x' })).toEqual({ reference_id: 'x' })
  expect(load).not.toHaveBeenCalled()
  expect(await prepare('POST', '/v1/jobs', { pip: [local] })).toEqual({ pip: ['cloud'] })
  // A director's request holds its ids in a JSON text, which has to be parsed, resolved and
  // written back as text. Other fields, like `more`, pass unchanged.
  const plan = { kind: 'commerce_director', text: JSON.stringify({ images: [local] }), more: 1 }
  expect(await prepare('POST', '/v1/text/generate', plan)).toEqual({ ...plan, text: '{"images":["cloud"]}' })
  // A failed upload becomes a 422 with its own code, by which the renewal can tell it from a
  // refusal by the cloud.
  resolve.mockRejectedValueOnce(new Error('本地素材不可用，请重新选择'))
  await expect(prepare('POST', '/v1/jobs', { pip: [local] })).rejects.toMatchObject({
    status: 422,
    code: 'LOCAL_MEDIA_NOT_SUBMITTED',
    message: '本地素材不可用，请重新选择',
  })
})

// The columns after the name are the status of the refusal, whether the cloud has deleted the
// media, and whether the order is sent again. The 503 isn't repeated even with deleted media,
// since the order may have been accepted. The last row has deleted media and a 422 too, and its
// code alone prevents the second sending.
test.each<[string, number, boolean, boolean, code?: string]>([
  ['is sent again once its deleted media are renewed', 422, true, true],
  ['stays refused if its media are there', 422, false, false],
  ['without an answer is left to its look-up', 503, true, false],
  ["wasn't sent, because its user didn't want to upload, is no refusal", 422, true, false, 'LOCAL_MEDIA_NOT_SUBMITTED'],
])('an order that %s', async (_, status, isDeleted, isSentAgain, code) => {
  const call = vi.fn(async (..._: unknown[]): Promise<unknown> => ({ id: 'job' }))
  const refusal = new CloudCallError({ status, code, message: '素材无法读取' })
  call.mockRejectedValueOnce(refusal)
  const forgetDeleted = vi.fn(async (_: unknown) => isDeleted)
  const order = ['POST', '/v1/jobs', { pip: [`local-${'1'.repeat(32)}`] }, 'key-00001'] as const
  const renewing = withDeletedMediaRenewed(call as never, async () => ({ forgetDeleted }))
  const sent = (renewing as typeof call)(...order)
  if (isSentAgain) expect(await sent).toEqual({ id: 'job' })
  else await expect(sent).rejects.toBe(refusal)
  // The repeated order is equal to the first down to its key, which is still unused after a
  // refusal.
  expect(call.mock.calls).toEqual(isSentAgain ? [order, order] : [order])
})

const open = 'd'.repeat(32)
// `isDeleted` is the answer of the extra check on the project. A look at the project itself needs
// no such check: its 404 is noticed although the check would say no, and it keeps its sentence.
// The media request names no project, so nothing is noticed even though the check would say yes.
test.each<[string, method: string, path: string, body: unknown, isDeleted: boolean, said: string, noticed: boolean]>([
  ['an order', 'POST', '/v1/jobs', { project_id: open }, true, '这个项目已在其他设备上删除', true],
  ['an order whose material is gone', 'POST', '/v1/jobs', { project_id: open }, false, '不存在', false],
  ['a source', 'POST', `/v1/creation/projects/${open}/source`, {}, true, '这个项目已在其他设备上删除', true],
  ['a look at the project', 'GET', `/v1/creation/projects/${open}`, undefined, false, '不存在', true],
  ['anything else', 'GET', '/v1/assets/a/media', undefined, true, '不存在', false],
])('a 404 to %s tells whether the project was deleted', async (_, method, path, body, isDeleted, said, noticed) => {
  const call = () => Promise.reject(new CloudCallError({ status: 404, message: '不存在' }))
  const noticing = withDeletedProjectsNoticed(call as never, async () => isDeleted) as (...order: unknown[]) => unknown
  await expect(noticing(method, path, body)).rejects.toMatchObject({ status: 404, message: said })
  // The event carries the id of the deleted project in `detail`, taken from the body for a job and
  // from the path for the other two.
  const events = vi.mocked(window.dispatchEvent).mock.calls.map(([event]) => event)
  expect(events).toMatchObject(noticed ? [{ type: PROJECT_DELETED, detail: open }] : [])
})
