/*
 * Tests the phone's calls against a fake helper and a fake portrait service. `start` builds a
 * fresh set for a test, in which a preparation stays pending until the test settles it through
 * `begun`; so the test decides the order of finish, cancel and account change. Covered are the
 * refusals, the joining of repeated keys, the races around a cancel, and the limits of a session.
 */
import { expect, test, vi } from 'vitest'
import { defaultPortraitConfig } from '#common/creation/portrait.ts'
import type { PortraitTask } from '#common/phone/calls.ts'
import { createRemoteCalls } from './calls.ts'

/**
 * Lower case matters: the same length in capitals is refused by the first row of `portraitCalls`.
 */
const assetId = 'a'.repeat(32)
const uuid = '0b7f0a4e-2c7b-4c4e-9d55-1f0f3f0c7c11'
const config = defaultPortraitConfig()

type Preparation = { resolve(result: { assetId: string }): void; reject(error: Error): void }

function start() {
  // In the order of the calls to `portrait.prepare`, so entry 0 settles the first one.
  const begun: Preparation[] = []
  // An object, so that a test can raise the generation while a preparation runs; `caller` stays at
  // 1.
  const account = { generation: 1 }
  const harness = { mobileLaunch: vi.fn(async (input: unknown) => input) }
  const portrait = {
    current: vi.fn(async () => ({ id: uuid, name: '口播' })),
    preview: vi.fn(async () => ({ original: '', after: '' })),
    prepare: vi.fn(() => new Promise<{ assetId: string }>((resolve, reject) => begun.push({ resolve, reject }))),
    cancel: vi.fn(async () => ({ state: 'canceled' as const })),
  }
  const calls = createRemoteCalls({ harness, portrait, generation: () => account.generation })
  const caller = { generation: 1, current: () => true }
  // A string goes out as it is, which lets a test send text that isn't JSON.
  const send = (body: unknown) => calls.rpc(Buffer.from(typeof body === 'string' ? body : JSON.stringify(body)), caller)
  // The key is fresh by default, so calls join only where a test names the same key twice.
  const call = (operation: string, args: object, key: string = crypto.randomUUID()) => send({ operation, args, key })
  const task = (operation: string, args: object, key?: string) => call(operation, args, key) as Promise<PortraitTask>
  /** Creates a prepared video and returns its task's id. */
  async function prepared(key?: string) {
    const { id } = await task('portrait.prepare', { assetId, config }, key)
    // The task was answered while still running. Settling the newest preparation lets it finish,
    // and the polling below waits until the outcome is stored.
    begun.at(-1)?.resolve({ assetId: 'b'.repeat(32) })
    await vi.waitFor(async () => expect((await task('portrait.status', { id })).status).toBe('succeeded'))
    return id
  }
  return { calls, send, call, task, prepared, begun, account, harness, portrait }
}

/**
 * Operation, arguments, status and message. Some rows go one step too far, such as 86401 seconds
 * where 86400 is the most. `toString` is inherited by plain objects and must not pass for an
 * operation.
 */
const portraitCalls: [string, object, number, string][] = [
  ['portrait.current', { assetId: 'A'.repeat(32) }, 422, '请选择当前作品原片'],
  ['portrait.preview', { sourceId: uuid, config, seconds: 86_401 }, 422, '预览参数无效'],
  ['portrait.preview', { sourceId: uuid, config, seconds: 1, more: 1 }, 422, '预览参数无效'],
  ['portrait.preview', { sourceId: uuid, config: { ...config, more: 1 }, seconds: 1 }, 422, '人像参数无效'],
  ['portrait.prepare', { assetId }, 422, '人像参数无效'],
  ['portrait.prepare', { assetId, config: { ...config, whiten: 101 } }, 422, '人像参数无效'],
  ['portrait.prepare', { assetId, config: { ...config, texture: 'silk' } }, 422, '人像参数无效'],
  ['portrait.prepare', { assetId, config, more: 1 }, 422, '请选择当前作品原片'],
  ['portrait.status', { id: uuid }, 404, '原任务不存在，请在电脑上查看'],
  ['portrait.cancel', {}, 404, '原任务不存在，请在电脑上查看'],
  ['portrait.render', {}, 422, '不允许的电脑操作'],
  ['toString', {}, 422, '不允许的电脑操作'],
  ['helper.launch', { persona: 'helper', text: '', key: 'phone-0001' }, 422, '帮手请求无效'],
  ['helper.history', { all: true }, 422, '帮手查询参数无效'],
  ['helper.status', { key: 'phone-1' }, 422, '原请求标识无效'],
]

test('what breaks a rule is refused with its sentence and starts nothing', async () => {
  const { call, send, harness, portrait, calls } = start()
  // The rows can share one key because a refused call isn't recorded; otherwise the second row
  // would fail with the sentence for changed arguments.
  for (const [operation, args, status, message] of portraitCalls)
    await expect(call(operation, args, 'phone-0001'), operation).rejects.toMatchObject({ status, message })
  const whole = { operation: 'helper.history', args: {}, key: 'phone-0001' }
  for (const body of ['{', { ...whole, more: 1 }, { ...whole, key: 'phone-1' }, { ...whole, args: [] }])
    await expect(send(body)).rejects.toMatchObject({ status: 422, message: '电脑操作参数无效' })
  await expect(calls.byKey('phone-0001')).rejects.toMatchObject({ status: 404, message: '原请求不存在' })
  for (const work of [harness.mobileLaunch, ...Object.values(portrait)]) expect(work).not.toHaveBeenCalled()
})

test('tasks for the helper go to its launcher under the key of the call', async () => {
  const { call } = start()
  const args = { persona: 'helper', text: '写文案' }
  // The fake launcher returns its input, so the answer shows what reached it.
  expect(await call('helper.launch', args, 'phone-0001')).toEqual({ ...args, key: 'phone-0001' })
  const status = { operation: 'helper.status', key: 'phone-0001' }
  expect(await call('helper.status', { key: 'phone-0001' })).toEqual(status)
})

test('a repeated preparation joins the first and tells how it stands', async () => {
  const { calls, call, task, prepared, portrait } = start()
  const id = await prepared('phone-0001')
  const done = { id, status: 'succeeded', assetId: 'b'.repeat(32) }
  // The repeat gets the task as it stands now, not the running state that the first answer held.
  expect(await call('portrait.prepare', { assetId, config }, 'phone-0001')).toEqual(done)
  expect(await calls.byKey('phone-0001')).toEqual(done)
  await expect(call('portrait.cancel', { id }, 'phone-0001')).rejects.toThrow('原请求参数已变化')

  // A new key starts a second preparation, left pending so that the next one meets a running task.
  // Of four calls, two reach the service.
  await task('portrait.prepare', { assetId, config })
  await expect(call('portrait.prepare', { assetId, config })).rejects.toThrow('电脑正在美化视频，请先查询原任务')
  expect(portrait.prepare).toHaveBeenCalledTimes(2)
})

test.each([
  ['was finished during the cancel', true, { status: 'succeeded', assetId }],
  ['ended by it', false, { status: 'failed', error: '任务已取消' }],
])('a cancelled preparation that %s', async (_, finished, state) => {
  const { task, portrait, begun } = start()
  const { id } = await task('portrait.prepare', { assetId, config })
  portrait.cancel.mockImplementation(async () => {
    if (finished) begun[0]?.resolve({ assetId })
    // `setImmediate` fires after the waiting microtasks, so a finished preparation is stored in
    // the task before the cancel returns.
    await new Promise(resolve => setImmediate(resolve))
    return { state: 'canceled' }
  })
  expect(await task('portrait.cancel', { id })).toEqual({ id, ...state })
  // The task has ended by now, so this cancel answers its state without asking the service again.
  expect(await task('portrait.cancel', { id })).toEqual({ id, ...state })
  expect(portrait.cancel).toHaveBeenCalledOnce()
})

test('a failed preparation says so in its task; another account finds nothing', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { calls, call, task, begun, account } = start()
  const { id } = await task('portrait.prepare', { assetId, config })
  begun[0]?.reject(new Error('out of memory'))
  const error = '电脑人像处理未完成，请在电脑上查看原任务'
  await vi.waitFor(async () => expect(await task('portrait.status', { id })).toEqual({ id, status: 'failed', error }))
  warn.mockRestore()

  const later = await task('portrait.prepare', { assetId, config })
  // The preparation began in generation 1 and ends in generation 2, so its result is dropped and
  // the task still reads as running.
  account.generation++
  begun[1]?.resolve({ assetId })
  await new Promise(resolve => setImmediate(resolve))
  expect((await task('portrait.status', { id: later.id })).status).toBe('running')
  calls.forget()
  await expect(call('portrait.status', { id })).rejects.toMatchObject({ status: 404 })
})

test('a session holds 30 tasks and 200 keys', async () => {
  const { call, prepared, calls } = start()
  let id = ''
  // The 30 preparations record 30 keys and fill the tasks. The cancels from 30 to 199 add 170 more
  // keys: they change nothing, but a cancel names a task and is therefore recorded.
  for (let count = 0; count < 30; count++) id = await prepared(`prepare-${count}`)
  await expect(call('portrait.prepare', { assetId, config })).rejects.toThrow('请重新登录后继续处理人像')
  for (let count = 30; count < 200; count++) await call('portrait.cancel', { id }, `cancel-${count}`)
  // Even a status call, which takes no key itself, is refused once 200 are held; `byKey` still
  // answers.
  await expect(call('portrait.status', { id })).rejects.toThrow('请重新登录后继续使用电脑能力')
  expect(await calls.byKey('prepare-29')).toMatchObject({ id })
  calls.forget()
  await prepared()
})
