/*
 * Runs `createJobSender` with a fake account, cloud call, bridge and catalog, and checks which
 * orders leave it. The tests follow an order from its address, through a change of account, to the
 * portrait that is prepared between two calls. Each `setUp` makes fresh mocks, so call counts do
 * not leak from one test to the next.
 */
import { expect, test, vi } from 'vitest'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { createJobSender } from './cloud-api.ts'
import { fakeAccount } from './fixture.ts'

const video = 'c'.repeat(32)
const plain = {
  id: 'morvia-news-1',
  version: 1,
  name: '新闻',
  summary: '',
  available: true,
  client_supported: true,
  supported_aspects: ['9:16'],
  requires_speech: true,
  input_schema: { schema_version: 1, fields: [] },
} satisfies PackagingTemplate
const hash = '5'.repeat(64)
/**
 * Added to `plain`, this gives the template an order path of its own; `content_sha256` is what the
 * order's `expected_sha256` must match.
 */
const standard = {
  schema_version: 1,
  content_sha256: hash,
  download_path: '/v1/templates/morvia-news-1/download',
} as const
const effects = { kind: 'effects', reference_id: video, packaging_template: plain.id }

function setUp(templates: PackagingTemplate[] = [plain]) {
  const account = fakeAccount()
  // Answers every order with a job unless a test queues a rejection, so a retry succeeds by
  // default.
  const call = vi.fn(async (..._: unknown[]): Promise<unknown> => ({ id: 'job' }))
  const portraitPrepare = vi.fn(async (_: unknown): Promise<unknown> => ({ assetId: 'portrait' }))
  const packagingTemplates = vi.fn(async () => templates)
  const bridge = () => ({ getSession: account.getSession, portraitPrepare })
  const create = createJobSender({ bridge, call: call as never, packagingTemplates })
  return { account, call, portraitPrepare, packagingTemplates, create }
}

test('effects go to the jobs, or to the package of their template', async () => {
  const own = setUp()
  await own.create(effects, 'key')
  expect(own.call).toHaveBeenCalledWith('POST', '/v1/jobs', effects, 'key')
  const pack = setUp([{ ...plain, standard }])
  // `effects` carries no `expected_sha256`, so a standard template counts as changed since it was
  // chosen, and the order stops before the cloud is called.
  const outdated = { status: 409, message: '所选模板已更新，请重新选择后生成' }
  await expect(pack.create(effects, 'key')).rejects.toMatchObject(outdated)
  expect(pack.call).not.toHaveBeenCalled()
  await pack.create({ ...effects, expected_sha256: hash }, 'key')
  // The template's path already names it, so `kind` and `packaging_template` are gone from the
  // body, and `music_enabled` is filled in as false.
  const body = { reference_id: video, expected_sha256: hash, music_enabled: false }
  expect(pack.call).toHaveBeenCalledWith('POST', `/v1/templates/${plain.id}/apply`, body, 'key')
  const gone = setUp([{ ...plain, available: false }])
  await expect(gone.create(effects, 'key')).rejects.toThrow('所选网感包装模板暂不可用')
  expect(gone.call).not.toHaveBeenCalled()
})

test('nothing is ordered for an account that changed while the templates were read', async () => {
  const { account, call, packagingTemplates, create } = setUp()
  // Signs in another account in the middle of the catalog read, after the sender has fixed the
  // first one.
  packagingTemplates.mockImplementation(async () => {
    account.signIn('b')
    return [plain]
  })
  await expect(create(effects, 'key')).rejects.toMatchObject({ code: 'AUTH_SESSION_CHANGED' })
  expect(call).not.toHaveBeenCalled()
})

const body = { kind: 'effects', reference_id: video, portrait_config: { smooth: 1 } }
const unprepared = new CloudCallError({ status: 409, code: 'PORTRAIT_PREP_REQUIRED', message: '需要美化' })

test('a portrait that must be beautified first is, and the same order goes out again', async () => {
  const { call, create } = setUp()
  // Only the first call fails; the second falls back to the default answer, the job.
  call.mockRejectedValueOnce(unprepared)
  const preparing = vi.fn()
  expect(await create(body, 'key', preparing)).toEqual({ id: 'job' })
  expect(preparing.mock.calls).toEqual([[true], [false]])
  expect(call.mock.lastCall).toEqual(['POST', '/v1/jobs', { ...body, portrait_asset_id: 'portrait' }, 'key'])
  // Without `portrait_config` there is nothing to prepare, so the very same error object must come
  // back.
  call.mockRejectedValueOnce(unprepared)
  await expect(create({ kind: 'effects', reference_id: video }, 'key')).rejects.toBe(unprepared)
})

test('a portrait that cannot be beautified says so, and no order is sent a third time', async () => {
  const { call, portraitPrepare, create } = setUp()
  // Here every call rejects, so the order after the preparation fails as well and its error must
  // come through, with two calls in total.
  call.mockRejectedValue(unprepared)
  await expect(create(body, 'key')).rejects.toBe(unprepared)
  expect(call).toHaveBeenCalledTimes(2)
  // Electron puts this prefix before errors from the main process; the user should see only the
  // text after it.
  const refusal = "Error invoking remote method 'dovrel:portrait-prepare': Error: 请先停止预览"
  portraitPrepare.mockRejectedValueOnce(new Error(refusal))
  const failure = { status: 422, code: 'PORTRAIT_PREPARATION_FAILED' }
  await expect(create(body, 'key')).rejects.toMatchObject({ ...failure, message: '请先停止预览' })
  // A preparation that resolves without an asset id counts as failed and gets the fallback
  // message.
  portraitPrepare.mockResolvedValueOnce(null)
  await expect(create(body, 'key')).rejects.toMatchObject({ ...failure, message: '本地人像美化未完成' })
})
