/*
 * Runs the media service against a local cloud and checks plans, orders, uploads and refusals,
 * mostly by counting what the cloud was asked for, made and charged. Setup gives each test a new
 * home, account, clock, dialog queue and abort controller, and tests reach the service through
 * call, which adds the owner, folders, session and signal. These shared variables are read at the
 * time of use, so a test can move now, refill picked, replace abort, or go on with a new service
 * from start(). Trouble is scripted with order before the request that it has to meet.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { Failure } from '#common/failure.ts'
import { createMediaService, type MediaService } from '#main/helper/media/index.ts'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { cloudAccount, downloadsIn } from '../support/cloud-account.ts'
import { samples } from '../support/program.ts'

/** The helper's media plans, orders and uploads against the local cloud, through the program's own client. */

type Task = { status: string; job_id: string | null; project_id: string; error?: string }
/**
 * Failures come back as an error in the answer instead of a rejected promise, so tests read them
 * from the value.
 */
type Answer = Record<string, unknown> & { plan_id: string; tasks: Task[]; error?: { code: string; message: string } }

const local = cloudForEachTest()
const { order, pass } = local
let account: ReturnType<typeof cloudAccount>
let home: string
let start: () => MediaService
let service: MediaService
let now: number
/** The files that the user picks in the next dialogs; a promise stands for a dialog that is left open. */
let picked: (string | null | Promise<string>)[]
/**
 * Calls take the signal of the controller that is current when they start, so replacing it doesn't
 * affect calls under way.
 */
let abort: AbortController

beforeEach(async () => {
  const folder = await mkdtemp(join(tmpdir(), 'media-plans-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  home = join(folder, 'home')
  await mkdir(join(folder, 'downloads'))
  account = cloudAccount(() => local.cloud)
  now = 1_800_000_000_000
  picked = []
  abort = new AbortController()
  const { client, snapshot } = account
  const downloads = downloadsIn(folder, account)
  // A second call stands for a restart: the new service has the same account but none of the old
  // one's memory, so what it knows of earlier plans must come from the home folder or the cloud.
  start = () =>
    createMediaService({
      ...client,
      snapshot,
      downloads,
      // Read through a function, so raising now also ages plans that a running service has already
      // made.
      now: () => now,
      releaseAvatarPair: client.releaseAvatarPair,
      // An empty queue counts as a closed dialog, the same as a queued null. A queued promise is
      // awaited by the async function, so the dialog stays open until it resolves.
      chooseFile: async () => picked.shift() ?? null,
      readBrandImage: async () => ({ mediaType: 'image/png', data: 'AAAA' }),
      // This sentence must not reach the model: the poster row in the table of refusals below
      // expects the general one in its place.
      poster: async () => {
        throw new Failure('海报编号无效')
      },
    })
  service = start()
})

/**
 * The extra fields are spread last, so a test can pass another owner or sessionId in place of the
 * usual one.
 */
const call = (operation: string, args: object = {}, more: object = {}) => {
  const owner = account.user.id
  const context = { owner, home, workspace: home, sessionId: 'talk', signal: abort.signal, ...more }
  return service.execute(operation, args, context) as Promise<Answer>
}
const ask = async (path: string) => (await local.ask('GET', path, { token: account.token() })).value
const upload = (kind: string, sample: string) => local.upload(account.token(), kind, sample)
const photoEdit = async (prompt = '换成白色厨师服') => ({
  type: 'image_edit',
  reference_id: await upload('photo', 'photo.jpg'),
  prompt,
})
/** A plan of photo edits that is ready to be ordered. */
const planOf = async (count = 1) => {
  // One upload serves the whole plan, so its tasks are equal. Orders for them can't be told apart
  // by their content alone.
  const edit = await photoEdit()
  return call('prepare', { tasks: Array.from({ length: count }, () => edit) })
}
/** The states of the tasks in the stored plan. */
const saved = async (planId: string) =>
  JSON.parse(await readFile(join(home, 'media-plans', `${planId}.json`), 'utf8')).tasks.map(
    ({ state }: { state: string }) => state,
  )
const states = ({ tasks }: Answer) => tasks.map(({ status }) => status)
const failure = (code: string) => ({ error: { code, message: expect.any(String) } })
/**
 * Counts attempts as the cloud received them, including refused ones, which counts.jobs leaves
 * out.
 */
const sentOrders = () => local.cloud.requests.filter(({ method, path }) => method === 'POST' && path === '/v1/jobs')

test('a store video and a photo edit: offered, planned, ordered once, fetched', async () => {
  const photo = await upload('photo', 'photo.jpg')
  const capabilities = (await call('capabilities')) as unknown as {
    video: { scenes: { id: string }[]; models: object[] }
  }
  expect(capabilities.video.models).toHaveLength(4)
  const commerce = { description: '社区面包店', speechEnabled: false }
  const video = {
    type: 'video',
    name: '探店',
    mode: 'store_visit',
    commerce,
    materials: [{ asset_id: photo, role: 'background' }],
  }
  // The video names no prompt, duration or ratio, so the values expected below are the ones that
  // prepare fills in.
  const plan = await call('prepare', { tasks: [video, await photoEdit()] })
  expect(plan).toMatchObject({
    ready_to_generate: true,
    tasks: [
      { prompt: '商品视频生成', parameters: { duration: 15, ratio: '9:16' } },
      { status: 'ready', job_id: null },
    ],
  })
  // Preparing is free: two tasks are planned and the cloud has no job yet.
  expect(local.cloud.counts.jobs).toBe(0)

  const { plan_id } = plan
  expect(states(await call('generate', { plan_id }))).toEqual(['submitted', 'submitted'])
  // The restart comes between two equal calls, so the second must recognise the orders from what
  // was stored. Two jobs and two charges show that it ordered nothing again.
  service = start()
  expect(await call('generate', { plan_id })).toMatchObject({ state: 'started', reused: true })
  expect(local.cloud.counts).toMatchObject({ jobs: 2, charges: 2 })
  expect(await call('result', { plan_id })).toMatchObject({ outputs: [{ ready: false }, { ready: false }] })

  // Moves the cloud's clock, not the service's now, so the jobs advance while the plan doesn't
  // age.
  pass(60_000)
  // Waits until all results are painted; otherwise the first poll would find only one.
  for (const { job_id } of (await call('generate', { plan_id })).tasks)
    await expect.poll(() => ask(`/v1/jobs/${job_id}`)).toMatchObject({ status: 'succeeded' })
  const done = await call('result', { plan_id })
  const file = { ready: true, url: expect.stringContaining('http'), already_saved: false, media_error: null }
  expect(done).toMatchObject({
    outputs: [
      { ...file, asset: { kind: 'video' } },
      { ...file, asset: { kind: 'photo' } },
    ],
  })
  const [{ local_path = '' } = {}] = done.outputs as { local_path?: string }[]
  // Bytes 4 to 7 of an MP4 file name its first box, ftyp, so this tells a real film from an error
  // text saved under its name.
  expect((await readFile(local_path)).subarray(4, 8).toString()).toBe('ftyp')
  // The first result call saved both files, so the second reports them as already saved.
  expect(await call('result', { plan_id })).toMatchObject({
    outputs: [{ already_saved: true }, { already_saved: true }],
  })

  const project = await ask(`/v1/creation/projects/${plan.tasks[0]?.project_id}`)
  // The project keeps the plan's materials in the form's own shape: asset_id has become id, and
  // the role is unchanged.
  const form = { modelId: 'seedance', duration: 15, commerce, refs: [{ id: photo, role: 'background' }], seed: '' }
  expect(project).toMatchObject({ name: '探店', draft: { modelId: 'seedance', form }, outputs: [{ role: 'source' }] })
  // The prompt in the plan was filled in by prepare, so it mustn't appear in the form as if the
  // user had written it.
  expect(project.draft.form).not.toHaveProperty('prompt')
})

describe('nothing is paid twice', () => {
  test('an order whose answer is lost stops the plan, and is found by its key after a restart', async () => {
    const { plan_id } = await planOf(3)
    // With 'after' the cloud does the work and just the answer is lost, so a job exists that the
    // service doesn't know of. With 'before' the request has no effect at the cloud.
    order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
    // One uncertain order stops the run. The two tasks behind it stay ready, so no more is spent
    // while the first is in doubt.
    expect(states(await call('generate', { plan_id }))).toEqual(['unknown', 'ready', 'ready'])
    service = start()
    // This call settles the unknown order by its key and stops there; the other two tasks are
    // still not ordered.
    expect(states(await call('generate', { plan_id }))).toEqual(['submitted', 'ready', 'ready'])
    expect(await call('status', { plan_id })).toMatchObject({ tasks: [{ job: { status: 'queued' } }, {}, {}] })
    expect(local.cloud.counts).toMatchObject({ jobs: 1, charges: 1 })
  })

  test('one that never arrived stays open and hides nothing of the others; a refused one is settled', async () => {
    const edit = await photoEdit()
    const lost = await call('prepare', { tasks: [edit, edit] })
    const trouble = order({ do: 'lose', when: 'before', method: 'POST', path: '/v1/jobs' })
    await call('generate', { plan_id: lost.plan_id })
    // The way is free again from here, so an order that is still missing below was held back by
    // the service itself.
    trouble.end()
    // Some clouds refuse a key that they have never seen.
    order({ do: 'answer', when: 'before', status: 404, path: '/v1/jobs/by-key/<key>' })
    const open = { tasks: [{ job: { status: 'unknown' } }, { job: { status: 'ready' } }] }
    expect(await call('status', { plan_id: lost.plan_id })).toMatchObject(open)
    // A 404 for the key doesn't prove that the order failed, so the task stays unknown and isn't
    // sent again.
    expect(states(await call('generate', { plan_id: lost.plan_id }))).toEqual(['unknown', 'ready'])

    const refused = await call('prepare', { tasks: [edit, edit] })
    // A 422 is a clear refusal, so the task ends as rejected instead of unknown. The run still
    // stops there, and the second task stays ready.
    order({ do: 'answer', when: 'before', status: 422, method: 'POST', path: '/v1/jobs' })
    expect(await call('generate', { plan_id: refused.plan_id })).toMatchObject({
      tasks: [{ status: 'rejected', error: '提交未成功，请查询原任务' }, { status: 'ready' }],
    })
    expect(local.cloud.counts.jobs).toBe(0)
    // Two plans with two tasks each led to two orders in all, one for each plan.
    expect(sentOrders()).toHaveLength(2)
  })

  test('whoever cancels or signs in as somebody else meanwhile loses no answer', async () => {
    const { plan_id } = await planOf(3)
    const hold = order({ do: 'delay', method: 'POST', path: '/v1/jobs' })
    const ordering = call('generate', { plan_id })
    // Waits until the order has reached the cloud, so the abort falls between the request and its
    // answer.
    await hold.met
    abort.abort()
    hold.end()
    expect(await ordering).toMatchObject(failure('CANCELLED'))
    // The caller is told CANCELLED, yet the answer that came afterwards was still written to the
    // plan. Without that the job would be lost to the user.
    expect(await saved(plan_id)).toEqual(['submitted', 'ready', 'ready'])
    // An aborted controller can't be reset, so later calls need a new one.
    abort = new AbortController()
    expect(states(await call('generate', { plan_id }))).toEqual(['submitted', 'ready', 'ready'])

    const other = await planOf()
    const late = order({ do: 'delay', method: 'POST', path: '/v1/jobs' })
    const leaving = call('generate', { plan_id: other.plan_id })
    await late.met
    account.signIn('13900139000')
    late.end()
    expect(await leaving).toMatchObject(failure('AUTH_SESSION_CHANGED'))
    // The answer arrived under another account's session, so it isn't booked. The order is kept as
    // unknown and can be looked up later.
    expect(await saved(other.plan_id)).toEqual(['unknown'])
    expect(await call('status', { plan_id: other.plan_id })).toMatchObject(failure('AUTH_SESSION_CHANGED'))
    // With the default owner the call fails because the session belongs to somebody else. With the
    // new account's own id it gets past that check and fails because the plan isn't its own.
    const stranger = { owner: account.snapshot().user?.id }
    expect(await call('status', { plan_id: other.plan_id }, stranger)).toMatchObject(failure('PLAN_SCOPE_MISMATCH'))
    account.signIn('13800138000')
    // Back in the first account, the order is found again. The total of two jobs, one for each
    // plan, shows that it wasn't repeated.
    expect(states(await call('generate', { plan_id: other.plan_id }))).toEqual(['submitted'])
    expect(local.cloud.counts.jobs).toBe(2)
  })

  test('two calls at once order once, and a plan ends with its time or its prices', async () => {
    const { plan_id } = await planOf()
    await Promise.all([call('generate', { plan_id }), call('generate', { plan_id })])
    expect(local.cloud.counts.jobs).toBe(1)

    const dear = await planOf()
    // The quote is asked for again when ordering, and a 409 there ends the plan: the first try
    // reports PLAN_CHANGED, the next one PLAN_EXPIRED.
    order({ do: 'answer', when: 'before', status: 409, path: '/v1/photo-edit/quote' })
    expect(await call('generate', { plan_id: dear.plan_id })).toMatchObject(failure('PLAN_CHANGED'))
    expect(await call('generate', { plan_id: dear.plan_id })).toMatchObject(failure('PLAN_EXPIRED'))
    const old = await planOf()
    // One millisecond more than thirty minutes (30 × 60 × 1000 = 1 800 000).
    now += 1_800_001
    expect(await call('generate', { plan_id: old.plan_id })).toMatchObject(failure('PLAN_EXPIRED'))
    // The first plan has aged just as much, but a foreign session is told about the scope and not
    // about the time.
    expect(await call('generate', { plan_id }, { sessionId: 'other' })).toMatchObject(failure('PLAN_SCOPE_MISMATCH'))
    expect(sentOrders()).toHaveLength(1)
  })
})

test('what a model invents gets its sentence, and nothing is made of it', async () => {
  const photo = await upload('photo', 'photo.jpg')
  // Well formed but unknown to the cloud and the home, so it passes the check of its form and
  // fails at the look-up. '照片' and '../plan' fail the check itself.
  const id = 'f'.repeat(32)
  const video = { type: 'video', prompt: '一杯热茶' }
  const edit = { type: 'image_edit', reference_id: photo }
  const guide = { asset_id: photo, role: 'reference_video' }
  // Nearly all rows with a plan spoil one thing in an otherwise acceptable task, so the sentence
  // shows which check answered. A row with two faults would depend on the order of the checks.
  const rows: [operation: string, args: object, message: string][] = [
    ['draw', {}, '不支持的生成操作'],
    ['capabilities', { all: true }, '生成参数无效'],
    ['prepare', { tasks: [] }, '每份方案须有1至6项生成任务'],
    ['prepare', { tasks: ['video'] }, '生成参数无效'],
    ['prepare', { tasks: [{ type: 'song' }] }, '当前支持视频生成和图片编辑'],
    ['prepare', { tasks: [{ ...video, edit_target: 'outfit' }] }, '视频任务不能携带图片编辑字段'],
    ['prepare', { tasks: [{ ...video, mode: 'oral' }] }, '不支持的生成模式'],
    ['prepare', { tasks: [{ ...video, model_id: 'kling_motion' }] }, '当前场景没有所选可用模型'],
    ['prepare', { tasks: [{ ...video, materials: Array(31).fill(guide) }] }, '参考素材数量无效'],
    ['prepare', { tasks: [{ ...video, materials: [{ ...guide, role: 'hero' }] }] }, '参考素材角色无效'],
    ['prepare', { tasks: [{ ...video, duration: '5' }] }, '画质、时长或声音参数无效'],
    ['prepare', { tasks: [{ ...video, ratio: '2:1' }] }, '模型不支持此画幅'],
    ['prepare', { tasks: [{ ...video, duration: 30 }] }, '模型不支持此单段时长'],
    ['prepare', { tasks: [{ ...video, model_id: 'happyhorse', audio: false }] }, '此模型生成原生声音'],
    ['prepare', { tasks: [{ ...video, seed: 2 ** 31 }] }, '随机种子无效'],
    ['prepare', { tasks: [{ ...video, prompt: '茶'.repeat(2001) }] }, '生成文字为空或超过长度限制'],
    ['prepare', { tasks: [{ ...edit, prompt: '西装', duration: 5 }] }, '图片编辑不能携带视频字段'],
    ['prepare', { tasks: [{ ...edit, prompt: '西装', edit_target: 'hair' }] }, '当前只支持服装和背景编辑'],
    ['prepare', { tasks: [edit] }, '替换描述与素材须三选一'],
    ['prepare', { tasks: [{ ...edit, prompt: '西装', system_material_id: 'suit' }] }, '替换描述与素材须三选一'],
    ['prepare', { tasks: [{ ...edit, reference_id: '照片', prompt: '西装' }] }, '素材、任务或方案编号无效'],
    ['prepare', { tasks: [{ ...edit, reference_id: id, prompt: '西装' }] }, '生成服务暂不可用，请稍后查询原任务'],
    ['generate', { plan_id: '../plan' }, '素材、任务或方案编号无效'],
    ['generate', { plan_id: id }, '生成方案不存在或无法读取'],
    ['status', {}, '请提供一个方案ID或任务ID'],
    ['status', { plan_id: id, job_id: id }, '请提供一个方案ID或任务ID'],
    ['result', { job_id: id, save_local: 'yes' }, '保存选项无效'],
    ['assets', { action: 'remove' }, '请选择支持的上传类型'],
    ['poster', { action: 'result' }, '生成请求失败，请稍后查询原任务'],
  ]
  // Operation and arguments stand on both sides of the comparison so that a failure names its row.
  for (const [operation, args, message] of rows)
    expect([operation, args, (await call(operation, args)).error?.message]).toEqual([operation, args, message])
  expect(await ask('/v1/creation/projects')).toEqual([])
  // Setup doesn't create the home folder, so a missing folder is the expected state and reads as
  // an empty list.
  expect(await readdir(home).catch(() => [])).toEqual([])
  expect(await call('workflow', { action: 'run', flow_id: id })).toMatchObject(failure('FLOW_NOT_FOUND'))
})

test('a video that follows another takes its length and shape', async () => {
  const materials = [{ asset_id: await upload('reference_video', 'talk.mp4'), role: 'reference_video' }]
  const [task] = (await call('prepare', { tasks: [{ type: 'video', mode: 'omni', prompt: '换成面包', materials }] }))
    .tasks
  expect(task).toMatchObject({ parameters: { resolution: '720P', ratio: 'auto', audio: true } })
  // The film's length comes from the reference video, so the plan must not state a duration of its
  // own.
  expect(task).not.toHaveProperty('parameters.duration')
})

describe('materials', () => {
  test('are listed, picked and uploaded within their limits', async () => {
    // Two dialogs: the first picks the photo, the second is closed without a choice.
    picked = [join(samples, 'photo.jpg'), null]
    const { asset } = (await call('assets', { action: 'upload', kind: 'photo' })) as unknown as {
      asset: { id: string }
    }
    expect(await call('assets', { action: 'upload', kind: 'photo' })).toEqual({ cancelled: true })
    expect(await call('assets', { action: 'list' })).toMatchObject({
      items: [{ id: asset.id, kind: 'photo', name: 'photo.jpg' }],
      system_image_materials: expect.arrayContaining([{ id: 'suit', name: '利落商务西装', kind: 'outfit' }]),
    })
    const bytes = await readFile(join(samples, 'cover.png'))
    const brand = await account.client.upload({ kind: 'brand_image', name: '招牌', bytes, category: 'logo' })
    const { id: brand_id } = brand as { id: string }
    expect(await call('assets', { action: 'get', brand_id })).toMatchObject({ name: '招牌', image: { data: 'AAAA' } })
    // The photo exists, but it isn't brand material, so its id isn't accepted as a brand_id.
    expect(await call('assets', { action: 'get', brand_id: asset.id })).toMatchObject(failure('ASSET_NOT_FOUND'))
    await mkdir(home, { recursive: true })
    const large = join(home, 'large.jpg')
    // 3 × 1024 × 1024 + 1 = 3 145 729 bytes, one more than the limit allows.
    await writeFile(large, Buffer.alloc(3 * 1024 * 1024 + 1))
    // A folder is refused with the same sentence as a file that is too large.
    for (const path of [large, home]) {
      picked = [path]
      const message = '请选择非空普通文件，当前素材上限为3MB'
      expect(await call('assets', { action: 'upload', kind: 'pip_image' })).toMatchObject({ error: { message } })
    }
  })

  test('two recordings of one moment are sent once, whatever becomes of the answer', async () => {
    const pair = [join(samples, 'talk.mp4'), join(samples, 'shop.mp4')]
    const send = () => {
      // Dialogs take their files out of picked, so each try gets a copy and pair stays whole for
      // the next.
      picked = [...pair]
      return call('assets', { action: 'upload', kind: 'avatar_pair' })
    }
    const trouble = order({ do: 'lose', when: 'before', path: '/v1/avatar/pairs', times: 'all' })
    // With the look-up lost as well, the service can't learn whether the pair arrived, so it has
    // to answer unknown.
    const lookups = order({ do: 'lose', when: 'before', path: '/v1/avatar/pairs/by-key/<key>', times: 'all' })
    expect(await send()).toMatchObject({ status: 'unknown', message: '上传回执待确认，再次选择同组素材只查询原请求' })
    trouble.end()
    lookups.end()
    const answer = { do: 'answer', when: 'before', status: 200, path: '/v1/avatar/pairs/by-key/<key>' } as const
    // The cloud says that the first request is still running. The pair must not be sent again, and
    // the count of assets stays at 0.
    order({ ...answer, body: { status: 'running' } })
    expect(await send()).toMatchObject({ reused: true, message: '原双镜头上传尚未完成，请稍后查询原请求' })
    expect(local.cloud.counts.assets).toBe(0)
    // The scripted answer is used up and the cloud knows nothing of the key, so now the pair is
    // really uploaded.
    const { asset } = (await send()) as unknown as { asset: { id: string } }
    expect(await send()).toMatchObject({ asset, reused: true })
    // A refused look at the asset isn't the same as a missing one: the call reports an error and
    // uploads nothing.
    order({ do: 'answer', when: 'before', status: 403, path: '/v1/assets/<id>/media' })
    expect(await send()).toHaveProperty('error')
    // Once the asset is deleted the old receipt is worthless, so the same pair is uploaded anew
    // and isn't marked as reused.
    await account.client.request({ method: 'DELETE', path: `/v1/assets/${asset.id}` })
    const again = await send()
    expect(again).toMatchObject({ asset: { camera_mode: 'dual' } })
    expect(again).not.toHaveProperty('reused')
    order({ ...answer, body: { status: 'failed' } })
    expect(await send()).toMatchObject({ asset: { camera_mode: 'dual' } })
    // One upload at first, one after the deletion and one after the failed request; the tries in
    // between added none.
    expect(local.cloud.counts.assets).toBe(3)

    // The same two files in the other order make a new pair, so earlier receipts don't apply to
    // it.
    pair.reverse()
    const detail = '会员已到期，请续费后再上传'
    // Both recordings arrive, but the answer and its look-up are lost, and the client's own second attempt is refused.
    const lost = order({ do: 'lose', when: 'after', path: '/v1/avatar/pairs' })
    const unseen = order({ do: 'lose', when: 'before', path: '/v1/avatar/pairs/by-key/<key>', times: 'all' })
    const sending = send()
    // The refusal may be scripted only after the first attempt has arrived, otherwise it would
    // meet that attempt and not the second.
    await lost.met
    order({ do: 'answer', when: 'before', status: 403, body: { detail }, path: '/v1/avatar/pairs' })
    expect(await sending).toEqual({ error: { code: 'UPLOAD_FAILED', message: detail } })
    unseen.end()
    // The pair had arrived although the user was told of a refusal. The next try finds it by its
    // key, and the count rises by one, to 4.
    expect(await send()).toMatchObject({ asset: { kind: 'avatar' }, reused: true })
    expect(local.cloud.counts.assets).toBe(4)

    // After the reversal the pair was shop, talk; now both places hold shop.mp4, which makes
    // another new pair.
    pair[1] = join(samples, 'shop.mp4')
    order({ do: 'answer', when: 'before', status: 403, body: { detail }, path: '/v1/avatar/pairs' })
    expect(await send()).toEqual({ error: { code: 'UPLOAD_FAILED', message: detail } })
    // This time nothing had arrived before the refusal, so the next try uploads the pair.
    expect(await send()).toMatchObject({ asset: { kind: 'avatar', camera_mode: 'dual' } })
  })

  test('a dialog that is left open holds up only the next one, until its call ends, and its late choice is dropped', async () => {
    const { plan_id } = await planOf()
    // Taken after planOf, whose own photo is already counted.
    const { assets } = local.cloud.counts
    let choose = (_: string) => {}
    // A promise runs its function at once, so choose is the real resolver before the dialog opens.
    picked = [new Promise(resolve => (choose = resolve)), null]
    const left = call('assets', { action: 'upload', kind: 'photo' })
    let isPosterAsked = false
    const poster = call('poster', { action: 'upload' }).then(() => (isPosterAsked = true))
    // One entry left means that the first dialog is open and the second hasn't been asked for.
    await expect.poll(() => picked).toHaveLength(1)
    // Ordering needs no dialog, so it goes through while the poster's upload waits.
    expect(states(await call('generate', { plan_id }))).toEqual(['submitted'])
    expect(isPosterAsked).toBe(false)
    abort.abort()
    expect(await left).toMatchObject(failure('CANCELLED'))
    await poster

    abort = new AbortController()
    const next = call('assets', { action: 'upload', kind: 'photo' })
    // The late choice belongs to the dialog of the cancelled call. The new call has to get the
    // closed dialog's null and not this photo.
    choose(join(samples, 'photo.jpg'))
    expect(await next).toEqual({ cancelled: true })
    expect(local.cloud.counts.assets).toBe(assets)
  })
})
