/*
 * Tests the media tools through the real `apply`, with a fake channel and stub services, while
 * each test plays the main process. `start` builds one separate set; a test calls a tool, waits
 * until its request is in `sent` and answers it by position with `reply`, which looks up the
 * request id. Cancel messages take positions in `sent` too. The tests of waiting run on fake
 * timers, and the last test compares a skill page with the step table without calling a tool.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Context } from '#common/agent/context.ts'
import { stepFields } from '#common/workflow-steps/fields.ts'
import { requiredFields, rowOf, stepTypes } from '#common/workflow-steps/table.ts'
import type { Execution, HostEvents, HostServices, Tool } from '#platform/agent/contract.ts'
import { testChannel } from '../../fixture.ts'
import { apply } from './index.ts'

const picture = { mediaType: 'image/png', data: Buffer.from('PNG').toString('base64') }
const asset = { id: 'b1', asset_id: 'a1', name: '标志', category: 'logo', revision: 2 }

/** The tools with a fake channel; the model accepts pictures by default. */
function start({ input = ['text', 'image'] as ('text' | 'image')[] } = {}) {
  const main = testChannel()
  const ctx = Context.root<HostServices, HostEvents>()
  const tools = new Map<string, Tool>()
  // Returns only the path, type and name, as a stored attachment; the bytes can be checked through
  // the mock's calls.
  const saveImages = vi.fn(async ([image]: readonly { mediaType: string; name: string; data: Uint8Array }[]) =>
    image ? [{ path: `attachments/${image.name}`, mediaType: image.mediaType, name: image.name }] : [],
  )
  // The casts let one helper provide services of different types.
  const provide = (name: string, service: unknown) =>
    ctx.provide(name as 'tools', () => service as HostServices['tools'])
  provide('tools', { register: (tool: Tool) => void tools.set(tool.name, tool) })
  provide('systemPrompt', { context: () => () => {} })
  provide('skills', { registerProvider: () => () => {} })
  provide('permissionPresets', { isListed: () => true })
  provide('attachments', { saveImages })
  provide('llm', { resolveModelInfo: async () => ({ inputModalities: input }) })
  apply(ctx, undefined, main.channel)

  const granted: string[] = []
  // `snapshotEvents` returns this same array, so a test can push an event while a call is waiting.
  const events: { type: string }[] = [{ type: 'turn/start' }]
  const caller = new AbortController()
  const exec = {
    signal: caller.signal,
    turn: 1,
    grant: (path: string) => void granted.push(path),
    agent: {
      options: { provider: 'own', model: 'one', preset: 'standard' },
      session: {
        id: 'session',
        requestHeader: () => ({ config: { provider: 'own', model: 'one' } }),
        snapshotEvents: () => events,
      },
    },
  } as unknown as Execution
  // Doesn't wait for the answer, so a test can reply or abort in between. `sentence` resolves for
  // failures too, with their message, which also keeps an expected rejection from going unhandled.
  // `by` stands in for another caller.
  const call = (name: string, args: object, by = exec) => {
    const tool = tools.get(`morvia_media_${name}`)
    if (!tool) throw new Error(`No tool ${name}`)
    const answer = Promise.resolve(tool.execute(args as Record<string, unknown>, by))
    return { tool, answer, sentence: answer.then(String, (error: Error) => error.message) }
  }
  const requestId = (at: number) => (main.sent[at] as { requestId: string }).requestId
  const reply = (at: number, result: unknown) => main.say({ kind: 'media-response', requestId: requestId(at), result })
  return { ...main, tools, call, exec, caller, events, reply, requestId, granted, saveImages }
}

test('a refusal fails the call with its code; an error that belongs to a job is part of the answer', async () => {
  const { call, reply, sent } = start()
  const refused = call('generate', { plan_id: 'p' })
  const told = call('status', { plan_id: 'p' })
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  // Answered in reverse order, so the replies have to be matched by id and not by arrival.
  reply(1, { tasks: [], error: '生成失败' })
  reply(0, { error: { code: 'PLAN_EXPIRED', message: '生成方案已过期，请重新准备' } })
  expect(await refused.sentence).toBe('PLAN_EXPIRED: 生成方案已过期，请重新准备')
  expect(await told.answer).toEqual({ tasks: [], error: '生成失败' })
})

test('a stopped call cancels its request once, and whatever comes later is nobody’s', async () => {
  const { call, caller, reply, sent, requestId } = start()
  const { sentence } = call('generate', { plan_id: 'p' })
  // The request may leave only after asynchronous steps in the tool, so its position can't be used
  // before this.
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  caller.abort()
  expect(await sentence).toBe('请求已取消；已提交的生成任务仍可按原方案查询')
  // The id is no longer open, so the late reply must neither change the result nor cause another
  // message.
  reply(0, {})
  expect(sent.slice(1)).toEqual([{ kind: 'media-cancel', requestId: requestId(0) }])
  // The caller's signal stays aborted, so a further call is refused before anything is sent.
  expect(await call('status', { plan_id: 'p' }).sentence).toBe('生成工具需要当前账号的活动对话与桌面连接')
  expect(sent).toHaveLength(2)
})

test('asking again waits for news, for 20 s at most; other talks go on, and a stop ends the wait at once', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { call, caller, events, exec, reply, sent } = start()
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  // The percentage differs in each answer while the status stays, so progress alone must not count
  // as news.
  const job = (status: string, percent: number) => ({ tasks: [{ job: { status, progress: { percent } } }] })
  let percent = 0
  /** Answers all polls while the time advances. */
  async function live(ms: number, status: string) {
    // Steps of 500 ms: live(10_000) looks for open requests 21 times, at 0, 500 and so on up to
    // 10000. The last pass advances by 0 and only lets pending promises run.
    for (let at = 0; at <= ms; at += 500) {
      while (answered < sent.length) reply(answered++, job(status, percent++))
      await pass(at < ms ? 500 : 0)
    }
  }
  // Shared by all calls of `live`, so each request is answered once.
  let answered = 0
  const ask = (by = exec) => {
    const { sentence } = call('status', { plan_id: 'p' }, by)
    const asked = { sentence, isOpen: true }
    void sentence.then(() => {
      asked.isOpen = false
    })
    // Returned as an object, because `isOpen` changes later; a copied boolean would stay true.
    return asked
  }

  // The first look has nothing to compare with and is answered at once.
  const first = ask()
  await live(0, 'running')
  expect(first.isOpen).toBe(false)
  // Nothing new for the second look: it is still open after 10 s and has to be answered once 20 s
  // have passed.
  const again = ask()
  await live(10_000, 'running')
  expect(again.isOpen).toBe(true)
  // The copied agent is a different object and so counts as another talk, although its session id
  // is the same. Its first look must not wait for the one that is open.
  const other = ask({ ...exec, agent: { ...exec.agent } })
  await live(0, 'running')
  expect(other.isOpen).toBe(false)
  await live(10_000, 'running')
  expect(again.isOpen).toBe(false)

  // A changed status ends the wait early, here after 3 s without news.
  const third = ask()
  await live(3000, 'running')
  expect(third.isOpen).toBe(true)
  await live(2000, 'succeeded')
  expect(third.isOpen).toBe(false)
  // A finished job can't bring news, so even a repeated look is answered at once.
  const done = ask()
  await live(0, 'succeeded')
  expect(done.isOpen).toBe(false)

  // This look takes in the change from succeeded back to running. Without it, the next one would
  // find news and not wait.
  ask()
  await live(0, 'running')
  const left = ask()
  await live(1000, 'running')
  expect(left.isOpen).toBe(true)
  // A message from the user arrives during the wait, which has to end with a sentence that says
  // so.
  events.push({ type: 'agent/inbox/spliced' })
  await live(2000, 'running')
  expect(await left.sentence).toContain('用户又发来了消息')
  const stopped = ask()
  await live(1000, 'running')
  // No time is advanced after this, so only the abort can end the wait.
  caller.abort()
  expect(await stopped.sentence).toBe('请求已取消；已提交的生成任务仍可按原方案查询')
})

test('a flow is waited for in its own talk, never in the queue that all talks share', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { call, reply, sent } = start()
  // Leaves out the request ids, which are random, so the arguments can be compared exactly.
  const asked = () => sent.map(message => (message as { args: object }).args)
  const look = { action: 'status', flow_id: 'f' }
  // The first look is answered at once in spite of the 30 seconds it asks for.
  const { answer } = call('workflow', { ...look, wait_seconds: 30 })
  await vi.advanceTimersByTimeAsync(0)
  reply(0, { steps: [{ state: 'submitted' }] })
  await answer

  // Asks for the result while the flow is still running. The tool has to look at its status until
  // the step has succeeded, and only then request the result.
  const result = call('workflow', { action: 'result', flow_id: 'f', wait_seconds: 30 })
  await vi.advanceTimersByTimeAsync(0)
  reply(1, { steps: [{ state: 'submitted' }] })
  // The time between two looks; the next request is in `sent` only after it.
  await vi.advanceTimersByTimeAsync(2000)
  reply(2, { steps: [{ state: 'succeeded' }] })
  await vi.advanceTimersByTimeAsync(0)
  reply(3, { outputs: [] })
  expect(await result.answer).toEqual({ outputs: [] })
  // One look from the first call, two from the second, then the result. None of them carries
  // wait_seconds, so the main process never holds a request open for it.
  expect(asked()).toEqual([look, look, look, { ...look, action: 'result' }])
})

test('a lost channel ends all who wait; without a conversation nothing is sent', async () => {
  const { call, channel, exec, sent } = start()
  // Without an agent there is no session. The count of three further down also shows that this
  // call sent nothing.
  expect(await call('capabilities', {}, { ...exec, agent: undefined } as unknown as Execution).sentence).toBe(
    '生成工具需要当前账号的活动对话与桌面连接',
  )
  const waiting = ['capabilities', 'assets', 'poster'].map(name => call(name, {}).sentence)
  await vi.waitFor(() => expect(sent).toHaveLength(3))
  channel.close()
  // The set folds equal sentences into one, so all three calls must have failed with this one.
  expect(new Set(await Promise.all(waiting))).toEqual(new Set(['桌面连接已断开；请用原方案查询任务，勿重复生成']))
})

test('a brand image reaches the model as a picture, and only one that can see', async () => {
  const { call, reply, sent, saveImages } = start()
  const look = call('assets', { action: 'get', brand_id: 'b1' })
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  // The extra field must not show up in the text for the model.
  reply(0, { ...asset, image: picture, extra: 'x' })
  const value = await look.answer
  // The store gets decoded bytes, not the base64 text.
  expect(saveImages.mock.lastCall?.[0][0]?.data).toEqual(Buffer.from('PNG'))
  expect(look.tool.output?.render({}, value)).toEqual([
    { type: 'text', text: JSON.stringify(asset) },
    { type: 'image', path: 'attachments/标志', mediaType: 'image/png', name: '标志' },
  ])

  const blind = start({ input: ['text'] })
  expect(await blind.call('assets', { action: 'get', brand_id: 'b1' }).sentence).toContain('当前生意帮手模型不支持看图')
  // The model is checked before the request, so nothing may have been sent.
  expect(blind.sent).toEqual([])
})

test('the page may show each file that a result has saved, and no other', async () => {
  const { call, reply, sent, granted } = start()
  const results = [call('result', {}), call('poster', { action: 'result' }), call('status', {})]
  await vi.waitFor(() => expect(sent).toHaveLength(3))
  // An output without a local file must not lead to a grant.
  reply(0, { outputs: [{ local_path: '/d/a.mp4' }, { local_path: null }] })
  reply(1, { path: '/d/b.png', alreadySaved: false })
  // Has a path but no `alreadySaved`, so it isn't a saved result and must not be granted.
  reply(2, { path: '/etc/passwd' })
  await Promise.all(results.map(({ answer }) => answer))
  expect(granted).toEqual(['/d/a.mp4', '/d/b.png'])
})

test('the skill names every step with what it needs and what else it takes', () => {
  const page = readFileSync(join(import.meta.dirname, 'skills/morvia-video-creation/references/tools.md'), 'utf8')
  const rows = new Map(
    page.split('\n').flatMap(line => {
      // The line starts with a bar, so its first cell is empty and skipped, as is the second
      // column.
      const [, type = '', , required = '', more = ''] = line.split('|').map(cell => cell.trim())
      // Words that aren't field names drop out, so a cell may hold remarks as well.
      const fields = (cell: string) => cell.split('、').filter(name => name in stepFields)
      // Only rows whose first cell starts with a backtick describe a step; headings and other
      // lines add nothing.
      return type.startsWith('`') ? [[type.slice(1, -1), { required: fields(required), more: fields(more) }]] : []
    }),
  )
  // Sorted, so the page may order its rows freely but must neither miss a step nor name an unknown
  // one.
  expect([...rows.keys()].sort()).toEqual([...stepTypes].sort())
  for (const type of stepTypes) {
    const { required = [], more = [] } = rows.get(type) ?? {}
    const { fields, required: needs } = rowOf(type)
    // The type comes first so that a failure names its step. The order of the fields has to match
    // the table too.
    expect([type, required, more]).toEqual([type, [...needs], fields.filter(field => !needs.includes(field))])
  }
  // What a step needs can depend on its mode, which the page's plain columns don't show.
  expect(requiredFields('remix', { mode: 'text' })).toEqual(['text', 'voice_id', 'material_ids'])
})
