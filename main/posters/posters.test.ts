/*
 * Tests the poster service through `execute`, with real files in a temporary folder and a fake
 * cloud. `setUp` answers requests from a table that a test can change between calls, and records
 * each request in `sent`. Most claims about payment rest on how often `POST jobs` appears there,
 * and on the receipt that is left on the disk. A second service on the same folder stands for a
 * restart, and changes to `account` stand for another sign-in.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { type CloudRequest, cloudError } from '#common/cloud/exchange.ts'
import { createPosterService, type PosterServiceOptions } from './index.ts'

/**
 * 32 equal digits make a valid id that is easy to tell apart in a failure.
 */
const id = (digit: string) => digit.repeat(32)
const owner = id('a')
const body = { plan_id: id('b'), index: 0 }
/**
 * `more` goes into the body, so `{ index: 1 }` makes a different poster while the plan stays the
 * same.
 */
const order = (key: string, more: object = {}) => ({ action: 'generate', key, body: { ...body, ...more } })
const running = (digit = 'c') => ({ id: id(digit), status: 'running' })
/**
 * Just enough bytes for the picture check to recognise the type.
 */
const png = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

/**
 * Keyed by method and path without the posters prefix, such as `POST jobs`. Paths elsewhere keep
 * their full form.
 */
type Answers = Record<string, unknown>

/** A poster service with a folder of its own and a fake cloud. An answer can be a function. */
async function setUp(answers: Answers = {}, more: Partial<PosterServiceOptions> = {}) {
  const root = await mkdtemp(join(tmpdir(), 'posters-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const account = { generation: 1, user: { id: owner } }
  const sent: string[] = []
  const options: PosterServiceOptions = {
    root,
    // A copy, so that a scope keeps the account it was opened with when a test changes the
    // original.
    snapshot: () => ({ ...account }),
    async request({ method, path }: CloudRequest) {
      const name = `${method} ${path.replace('/v1/posters/', '')}`
      sent.push(name)
      // A request without an entry gets a 404, as if the cloud had never heard of the job.
      // Deleting an entry has the same effect.
      const answer = answers[name] ?? cloudError(404, '没有这个任务')
      // A function runs after the request was recorded and before it is answered, which is where
      // tests change the account or read the disk.
      return typeof answer === 'function' ? answer() : answer
    },
    upload: vi.fn(async () => ({ id: id('d') })),
    downloads: { save: vi.fn(async () => ({ path: '/saved', alreadySaved: false })) },
    readMedia: async () => png,
    brandImage: async () => null,
    chooseFile: async () => null,
    exportFile: async () => ({ canceled: true }),
    warn: () => {},
    ...more,
  }
  /** The folder `folder` of the account, and the names of its files. */
  const files = async (folder: string) => {
    // Takes the first folder in the root, so it suits tests in which one account has written.
    const [name = ''] = await readdir(root)
    return { path: join(root, name, folder), names: await readdir(join(root, name, folder)).catch(() => []) }
  }
  const receipt = async (key: string) =>
    JSON.parse(await readFile(join((await files('requests')).path, `${key}.json`), 'utf8'))
  const { execute } = createPosterService(options)
  /** A new service on the same folder, as after a crash. */
  const restarted = () => createPosterService(options).execute
  return { execute, restarted, answers, sent, account, files, receipt, root }
}

describe('an order is paid once', () => {
  test('its key finds the job after a lost answer and a kill, and takes no other body', async () => {
    const { execute, restarted, answers, sent, receipt } = await setUp({ 'POST jobs': cloudError(503, '云端连接中断') })
    await expect(execute(order('key-00000001'))).rejects.toMatchObject({ message: '云端连接中断', status: 503 })
    // A 503 doesn't tell whether the order arrived, so the receipt stays open and has no job.
    expect(await receipt('key-00000001')).toMatchObject({ state: 'unknown', job_id: null })

    const again = restarted()
    answers['GET jobs/by-key/key-00000001'] = running()
    // The same action now finds the receipt and asks by key instead of ordering.
    expect(await again(order('key-00000001'))).toEqual(running())
    expect(await receipt('key-00000001')).toMatchObject({ state: 'running', job_id: id('c') })
    // The stored hash belongs to index 0, so index 1 under this key is refused before anything is
    // sent.
    await expect(again(order('key-00000001', { index: 1 }))).rejects.toMatchObject({
      message: '原请求标识已用于不同的海报需求',
      status: 409,
    })
    expect(sent.filter(name => name === 'POST jobs')).toHaveLength(1)
  })

  test.each([
    ['that got lost on its way', cloudError(503, '云端连接中断')],
    ['that was refused', cloudError(402, '余额不足')],
  ])('an order %s goes out anew under its own key, for those who wish it', async (_, first) => {
    // The two failures leave different receipts, "unknown" and "rejected", but neither has a job
    // id, and that is what `resend` requires.
    const { execute, answers, sent } = await setUp({ 'POST jobs': first })
    const wish = order('key-00000001')
    await expect(execute(wish)).rejects.toThrow()
    answers['POST jobs'] = running()
    // Without `resend` the repeated order is a mere look-up, and its 404 is passed on.
    await expect(execute(wish)).rejects.toMatchObject({ status: 404 })
    expect(await execute({ ...wish, resend: true })).toEqual(running())
    answers[`GET jobs/${id('c')}`] = running()
    // The receipt has a job id by now, so even with `resend` this only looks the job up. The count
    // stays at two.
    await execute({ ...wish, resend: true })
    expect(sent.filter(name => name === 'POST jobs')).toHaveLength(2)
  })

  test('the receipt is on the disk before anything is sent', async () => {
    const { execute, answers, receipt } = await setUp()
    let atSending: unknown
    // Reads the receipt while the order is on its way; a receipt written after the answer would be
    // missing here.
    answers['POST jobs'] = async () => {
      atSending = await receipt('key-00000001')
      return running()
    }
    await execute(order('key-00000001'))
    expect(atSending).toMatchObject({ state: 'submitting', job_id: null })
  })

  test.each([
    ['queued', { id: id('c'), status: 'queued' }, 'refused'],
    ['running', running(), 'refused'],
    ['without an answer in time', cloudError(408, '超时'), 'refused'],
    ['after trouble with the sign-in', cloudError(401, '登录已失效', 'AUTH_SESSION_EXPIRED'), 'refused'],
    ['refused by the cloud', cloudError(422, '内容不符合要求'), 'taken'],
    ['finished', { id: id('c'), status: 'succeeded' }, 'taken'],
    ['cancelled', { id: id('c'), status: 'cancelled' }, 'taken'],
  ])('while the first is %s, the same poster under another key is %s', async (_, first, second) => {
    // A job under way blocks its twin, and so do 408 and 401, after which the outcome counts as
    // unknown. A 422 settles the order as rejected, and a finished or cancelled job is over, so
    // the twin may go out.
    const { execute, answers, sent } = await setUp({ 'POST jobs': first })
    await execute(order('key-00000001')).catch(() => {})
    answers['POST jobs'] = running('e')
    // An unexpected error is returned as it is, so that the comparison below fails and shows it.
    const outcome = await execute(order('key-00000002')).then(
      () => 'taken',
      error => (error.status === 409 && /不要重复生成/.test(error.message) ? 'refused' : error),
    )
    expect(outcome).toBe(second)
    expect(sent.filter(name => name === 'POST jobs')).toHaveLength(second === 'taken' ? 2 : 1)
  })

  test('of two equal orders at the same moment, one goes out', async () => {
    const { execute, sent } = await setUp({ 'POST jobs': running() })
    // Both start before either has a receipt. They take turns in the order of the calls, so the
    // second finds what the first has stored.
    const both = await Promise.allSettled([execute(order('key-00000001')), execute(order('key-00000002'))])
    expect(both.map(({ status }) => status)).toEqual(['fulfilled', 'rejected'])
    expect(sent.filter(name => name === 'POST jobs')).toHaveLength(1)
  })

  test('a status that was asked for by its job lets the same poster be ordered again once it has ended', async () => {
    const { execute, answers, receipt } = await setUp({ 'POST jobs': running() })
    await execute(order('key-00000001'))
    // The job has ended, but its own receipt is still unknown. That outweighs the status, and the
    // order stays open.
    answers[`GET jobs/${id('c')}`] = { id: id('c'), status: 'succeeded', receipt: { status: 'unknown' } }
    await execute({ action: 'status', job_id: id('c') })
    expect((await receipt('key-00000001')).state).toBe('unknown')
    // The picture is paid for and can still be fetched, so it must not be ordered again.
    answers[`GET jobs/${id('c')}`] = { id: id('c'), status: 'failed', receipt: { status: 'succeeded' } }
    await execute({ action: 'status', job_id: id('c') })
    await expect(execute(order('key-00000002'))).rejects.toMatchObject({ status: 409 })
    // Job and receipt both ended well, so nothing is left open and the same body is accepted under
    // a new key.
    answers[`GET jobs/${id('c')}`] = { id: id('c'), status: 'succeeded', receipt: { status: 'succeeded' } }
    await execute({ action: 'status', job_id: id('c') })
    expect(await execute(order('key-00000002'))).toEqual(running())
  })

  test('a job that was found before the answer to its order got lost stays known, and ends like any other', async () => {
    const { execute, answers, receipt } = await setUp({ 'GET jobs/by-key/key-00000001': running() })
    // The look-up runs inside the unanswered order. It can, because `status` has no queue; in the
    // queue of `generate` it would wait for the order that waits for it.
    answers['POST jobs'] = async () => {
      await execute({ action: 'status', key: 'key-00000001' })
      return cloudError(503, '云端连接中断')
    }
    await expect(execute(order('key-00000001'))).rejects.toThrow('云端连接中断')
    // The failed order changes the state alone, so the job id that the look-up stored survives.
    expect(await receipt('key-00000001')).toMatchObject({ state: 'unknown', job_id: id('c') })
    // Finds the receipt by that job id and closes it, which makes room for the second key.
    answers[`GET jobs/${id('c')}`] = { id: id('c'), status: 'succeeded' }
    await execute({ action: 'status', job_id: id('c') })
    answers['POST jobs'] = running('e')
    expect(await execute(order('key-00000002'))).toEqual(running('e'))
  })

  test('another account signing in meanwhile leaves the outcome open, in the folder of the one who ordered', async () => {
    const { execute, answers, account, receipt } = await setUp()
    // The cloud accepts the order, but the session has changed by the time the answer is there.
    answers['POST jobs'] = () => {
      account.generation++
      return running()
    }
    // No status 409 here: that one comes with messages that nothing was submitted, and this order
    // was.
    await expect(execute(order('key-00000001'))).rejects.toMatchObject({
      message: '登录账号或当前对话已变化，请查询原任务',
      status: undefined,
    })
    // Read from the sole folder in the root, which belongs to the account that placed the order.
    expect((await receipt('key-00000001')).state).toBe('unknown')
  })

  test('an order that waits for another one is never sent for the next account', async () => {
    const { execute, answers, account, sent } = await setUp()
    // Changes the user while the second order waits for its turn.
    answers['POST jobs'] = () => {
      Object.assign(account, { generation: 2, user: { id: id('f') } })
      return running()
    }
    // Different indexes, so the second order can't be refused as a duplicate of the first. What
    // stops it is the scope, opened for the earlier account.
    const both = [order('key-00000001'), order('key-00000002', { index: 1 })].map(args => execute(args))
    const [, second] = await Promise.allSettled(both)
    expect(second).toMatchObject({ reason: { message: '登录账号已变化，本次没有提交', status: 409 } })
    expect(sent).toEqual(['POST jobs'])
  })

  test('a receipt that cannot be opened stops new orders, and no status', async () => {
    const { execute, restarted, answers, files, sent } = await setUp({ 'POST jobs': running() })
    await execute(order('key-00000001'))
    const { path } = await files('requests')
    // A folder in the place of a receipt file makes reading itself fail, unlike damaged content,
    // which can be looked up by its key.
    await mkdir(join(path, 'key-00000003.json'))
    const again = restarted()
    await expect(again(order('key-00000002', { index: 1 }))).rejects.toThrow('为避免重复付费')
    expect(sent).toEqual(['POST jobs'])
    // A look-up goes on without receipts if they can't be read, since it orders nothing.
    answers[`GET jobs/${id('c')}`] = running()
    expect(await again({ action: 'status', job_id: id('c') })).toEqual(running())
  })

  test('a damaged receipt holds orders back until the cloud knows its key, which is never sent again', async () => {
    const { execute, restarted, answers, files, sent } = await setUp({ 'POST jobs': cloudError(503, '云端连接中断') })
    await execute(order('key-00000001')).catch(() => {})
    const { path } = await files('requests')
    // Cut off in the middle, as when a write was interrupted. The key is still known from the
    // file's name.
    await writeFile(join(path, 'key-00000001.json'), '{"key": "key-0')
    const lookUp = 'GET jobs/by-key/key-00000001'
    answers['POST jobs'] = running('e')
    answers[lookUp] = cloudError(503, '云端连接中断')
    const again = restarted()
    await expect(again(order('key-00000002'))).rejects.toThrow('需要先向云端核对，本次没有提交')
    // The only new request is the look-up of the damaged key. As it failed, the second order was
    // held back.
    expect(sent).toEqual(['POST jobs', lookUp])

    // From here on the look-up gets a 404, which settles the damaged receipt as rejected without a
    // job.
    delete answers[lookUp]
    expect(await again(order('key-00000002'))).toEqual(running('e'))
    // The new receipt has no hash, so the body can't be compared with the first one, and `resend`
    // is not honoured. This has to hold in the running service and after a restart.
    for (const execute of [again, restarted()])
      await expect(execute({ ...order('key-00000001'), resend: true })).rejects.toMatchObject({ status: 404 })
    // The first order and the one under the second key.
    expect(sent.filter(name => name === 'POST jobs')).toHaveLength(2)
    expect(await readFile(join(path, 'key-00000001.json.damaged'), 'utf8')).toBe('{"key": "key-0')
  })

  test('what the cloud client would never send is refused before a receipt could block it', async () => {
    const { execute, sent, root } = await setUp()
    // 100,000 characters of three bytes each in UTF-8, some 300,000 bytes.
    const huge = order('key-00000001', { approved_prompt: '长'.repeat(100_000) })
    await expect(execute(huge)).rejects.toMatchObject({ message: '请求内容过大', status: 422 })
    expect(sent).toEqual([])
    // Not even the account's folder exists. A receipt left here would block the same poster
    // although it never went out.
    expect(await readdir(root)).toEqual([])
  })
})

describe('an agent orders only what was planned in its own conversation', () => {
  // Naming the owner is what makes the service bind and check plans; `sessionId` is the
  // conversation.
  const here = { owner, sessionId: 'talk-1' }
  // Its id is the `plan_id` in `body`, so the orders below refer to this plan.
  const plan = { id: id('b'), model: 'qwen', provider: 'x', plan: { items: [{ label: '主图' }] } }
  const planned = { 'POST plans': plan, 'POST jobs': running() }

  test.each([
    ['another conversation', { owner, sessionId: 'talk-2' }, { status: 'succeeded', result: plan }, '不属于当前对话'],
    ['a plan under way', here, { status: 'running' }, '尚未完成'],
    ['an empty plan', here, { status: 'succeeded', result: { plan: { items: [] } } }, '尚未完成'],
    ['its own plan', here, { status: 'succeeded', result: plan }, null],
  ])('%s', async (_, context, lookup, refusal) => {
    const { execute, sent } = await setUp({ ...planned, 'GET plans/by-key/plan-0001': lookup })
    // Writes the binding to the first conversation; the order then comes from `context`, which may
    // be another one.
    await execute({ action: 'prepare', key: 'plan-0001', body: {} }, here)
    const ordered = execute(order('key-00000001'), context)
    if (refusal) await expect(ordered).rejects.toThrow(refusal)
    else await ordered
    // A refused plan must stop the order before it is sent, not merely make the call fail.
    expect(sent.includes('POST jobs')).toBe(refusal === null)
  })

  // No `prepare` came before, so the binding found below was written by `plan_status` itself.
  test('it reads the model of a plan, and neither signed addresses nor who provides it', async () => {
    const { execute, files } = await setUp({ 'GET plans/by-key/plan-0001': { status: 'succeeded', result: plan } })
    const args = { action: 'plan_status', key: 'plan-0001' }
    // `provider` is among the private fields, `model` is not.
    const { provider: _, ...shown } = plan
    expect(await execute(args, here)).toEqual({ status: 'succeeded', result: shown })
    expect((await files('plans')).names).toEqual([`${id('b')}.json`, `${id('b')}.json.bak`])
    // Without an owner the same answer arrives whole.
    expect(await execute(args)).toEqual({ status: 'succeeded', result: plan })
    // The owner named here isn't the one signed in, so the action never starts.
    await expect(execute(args, { ...here, owner: id('f') })).rejects.toThrow('登录账号已变化')
  })
})

test.each([
  ['an unreachable cloud', cloudError(503, '云端连接中断'), { enabled: false, reason: 'service_unavailable' }],
  ['an expired sign-in', cloudError(401, '登录已失效', 'AUTH_SESSION_EXPIRED'), null],
])('the capabilities with %s', async (_, answer, fallback) => {
  const { execute } = await setUp({ 'GET capabilities': answer })
  const asked = execute({ action: 'capabilities' })
  // An unreachable service is an answer that the page can show; an expired sign-in has to stay an
  // error.
  if (fallback) expect(await asked).toMatchObject(fallback)
  else await expect(asked).rejects.toThrow('登录已失效')
})

describe('a picture', () => {
  // The media path lies outside the posters prefix, so the key holds it in full.
  const ticket = (kind: string) => ({
    [`GET /v1/assets/${id('d')}/media`]: { asset: { id: id('d'), kind }, url: 'https://…' },
  })
  const image = { action: 'image', asset_id: id('d') }

  test('comes from the cache on this machine, even when the cloud is away', async () => {
    const kept = { asset: { id: id('d') }, dataUrl: 'data:image/png;base64,' }
    // Answers just the local question, so a second, wider attempt wouldn't find the picture.
    const { execute, sent } = await setUp({}, { brandImage: async (_, __, localOnly) => (localOnly ? kept : null) })
    expect(await execute(image)).toBe(kept)
    expect(sent).toEqual([])
  })

  test.each([
    ['photo', png, `data:image/png;base64,${png.toString('base64')}`],
    ['video', png, '海报图片回执无效'],
    ['photo', Buffer.from('<svg onload="…">'), '海报图片格式无效'],
    ['photo', Buffer.alloc(22 * 1024 * 1024 + 1), '图片过大'],
  ])('of the kind %s', async (kind, bytes, expected) => {
    // A cache that throws must count as a miss, so each row gets as far as the cloud's answer.
    const broken = () => Promise.reject(new Error('cache'))
    const { execute } = await setUp(ticket(kind), { readMedia: async () => bytes, brandImage: broken })
    // Puts a failure's message where the data URL would be, so that one comparison serves all
    // rows. The oversized buffer isn't a picture either; its message shows that size is checked
    // before type.
    const outcome = await execute(image).catch(error => ({ dataUrl: error.message }))
    expect(outcome).toMatchObject({ dataUrl: expected })
  })
})

test('the picture library offers what the cloud tells, however little that is', async () => {
  const { execute, answers } = await setUp()
  // Has no name. The service then returns `name: undefined`, which `toEqual` treats as absent.
  const unnamed = { id: id('b'), asset_id: id('c'), category: 'logo' }
  for (const [answer, items] of [
    [{ items: [unnamed, null] }, [unnamed]],
    [{}, []],
    [null, []],
  ]) {
    // Wrapped in a function, since a bare null in the table would be replaced by the 404.
    answers['GET /v1/brand-assets'] = () => answer
    expect(await execute({ action: 'brand_assets' })).toEqual({ items })
  }
})

test('picked pictures are all looked at before the first is uploaded', async () => {
  const upload = vi.fn(async () => ({ id: id('d') }))
  // Read anew by each call of `chooseFile`, so assigning it changes the next choice.
  let paths: string[] = []
  const { execute, root } = await setUp({}, { upload, chooseFile: async () => paths })
  const [good, empty] = [join(root, '好.png'), join(root, '空.png')]
  await writeFile(good, png)
  await writeFile(empty, '')
  const pick = (more = {}) => execute({ action: 'upload', multiple: true, role: 'product', ...more })

  // An empty list counts as cancelled, just like null.
  expect(await pick()).toEqual({ cancelled: true })
  paths = [good, empty]
  // The good picture comes first and would be uploaded already if files were checked one by one.
  await expect(pick()).rejects.toThrow('每张图片需在10MB以内')
  // 0 is raised to 1, and two paths exceed that. The number is checked before the files are read,
  // so the empty one isn't reported.
  await expect(pick({ max_files: 0 })).rejects.toThrow('最多选择1张图片')
  expect(upload).not.toHaveBeenCalled()
  paths = [good]
  expect(await pick()).toEqual({ items: [{ id: id('d'), role: 'product' }] })
})

test('a removed project leaves the saved workspace, and nothing else does', async () => {
  const { execute, account, root } = await setUp()
  const remove = { action: 'remove-work', project_id: id('1'), asset_ids: [id('2')] }
  expect(await execute(remove)).toEqual({ removed: true })
  // Removing from a workspace that was never saved succeeds and creates no folder.
  expect(await readdir(root)).toEqual([])

  const job = { items: [{ job_id: id('1') }, { job_id: id('3') }] }
  // Refers to the removed work in three ways: a job in a list, a summary beside that list, and an
  // entry known by its artifact alone.
  const state = { name: '面包', history: [{ job, first: {}, count: 2 }, { job: { artifact_id: id('2') } }], none: null }
  await execute({ action: 'save', state })
  await execute(remove, { owner })
  const left = { items: [{ job_id: id('3') }] }
  // Job 1 is gone, so `first` now names job 3 and `count` falls from 2 to 1. The entry with the
  // artifact disappears, while the null field stays.
  const expected = { name: '面包', history: [{ job: left, first: { job_id: id('3') }, count: 1 }], none: null }
  expect(await execute({ action: 'load' })).toEqual(expected)

  account.user = { id: id('f') }
  // The next account has a folder of its own and sees nothing of the saved state.
  expect(await execute({ action: 'load' })).toBeNull()
})

test('an open file chooser holds back nothing but the next one, and that only as long as its caller waits', async () => {
  // The first dialog never closes; later ones are cancelled at once.
  const chooseFile = vi.fn(async (): Promise<string | null> => null).mockReturnValueOnce(new Promise(() => {}))
  const { execute } = await setUp({ 'POST jobs': running() }, { chooseFile })
  const caller = new AbortController()
  const left = execute({ action: 'upload' }, { owner, signal: caller.signal })
  // Orders and drafts finish while the dialog is open, as they wait in other queues.
  expect(await execute(order('key-00000001'))).toEqual(running())
  expect(await execute({ action: 'save', state: {} })).toEqual({ saved: true })

  // Waits behind the open dialog until the abort below ends the first upload.
  const next = execute({ action: 'upload' })
  caller.abort()
  await expect(left).rejects.toThrow('登录账号或当前对话已变化')
  expect(await next).toEqual({ cancelled: true })
})

// The rows fail at different points: the shape of the arguments, the name of the action, then the
// values that the action checks. None may reach the cloud.
test.each([
  [null, '海报操作无效'],
  [['generate'], '海报操作无效'],
  [{ action: 'constructor' }, '不支持的海报操作'],
  [{ action: 'image', asset_id: '../../etc' }, '海报编号无效'],
  [{ action: 'status', key: '短' }, '海报请求标识无效'],
  [{ action: 'remove-work', project_id: id('1'), asset_ids: 'x' }, '海报清理参数无效'],
])('%j is refused', async (args, sentence) => {
  const { execute, sent } = await setUp()
  await expect(execute(args)).rejects.toThrow(sentence)
  expect(sent).toEqual([])
})
