/*
 * Drives a whole host through its remote methods against a local model whose replies the test
 * sets, and reads the outcome from the conversation's log, the requests that the model received
 * and the files in the host's home. Most tests begin with `hostWith`, which opens the conversation
 * `talk`, and then alternate `say` and `settled`; `told` shortens the log to lines that can be
 * compared. Replies on hold and the tool `order` keep a turn open, so that a cancel, a further
 * message or a kill hits a known moment. What a test starts is ended after it through `ends`.
 */
import { appendFile, cp, mkdtemp, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { draftRequestId, readDraft, writeDraft } from '#common/agent/draft.ts'
import type { ContentPart, LogEvent } from '#common/agent/events.ts'
import type { ScriptedReply } from '#platform/cloud/core/scripted-replies.ts'
import type { HostPlugin } from './contract.ts'
import { defineTool } from './index.ts'
import { startTestHost, type TestHost } from './testing/host.ts'
import { type ModelRequest, type Said, testModel } from './testing/model.ts'
import { scriptedModel } from './testing/scripted-model.ts'

const ends: (() => unknown)[] = []
afterEach(async () => {
  // Last in, first out: a host stops before the model that it may still be calling. `splice(0)`
  // also empties the list for the next test.
  for (const end of ends.splice(0).reverse()) await end()
  vi.restoreAllMocks()
})

/**
 * `answer` gets the request and its number, counted from 1, so a test can let the first call
 * differ from the later ones.
 */
async function hostWith(
  answer: (request: ModelRequest, call: number) => Said,
  options: { plugins?: HostPlugin[] } = {},
) {
  // The host logs failing turns.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const model = await testModel(answer)
  ends.push(model.close)
  const host = await startTestHost({ modelUrl: model.url, ...options })
  ends.push(host.stop)
  await host.create('talk')
  return { model, host }
}

/** Summarises a log, one line per event. */
const told = (events: readonly LogEvent[]) =>
  events.flatMap(event => {
    if (event.type === 'turn/start') return `turn ${event.data.turn}`
    if (event.type === 'turn/end') return `${event.data.reason.kind} ${event.data.turn}`
    // A message that isn't from the user reads "asks false", so it would show up in a comparison.
    if (event.type === 'user/message') return `asks ${event.data.source.kind === 'user' && event.data.source.rpcId}`
    if (event.type === 'assistant/message')
      return `says${event.data.interrupted ? ' half' : ''} ${event.data.message.content.map(block => (block.type === 'text' ? block.text : block.name)).join('+')}`
    if (event.type === 'tool/result') return event.data.message.isError ? 'refused' : 'done'
    // Other events, such as `tool/call`, leave no line; tests that need them look at the log
    // itself.
    return []
  })

const until = async (check: () => unknown) => {
  await vi.waitFor(() => expect(check()).toBeTruthy(), { interval: 5 })
}

const price: HostPlugin = {
  inject: ['tools'],
  apply(ctx) {
    ctx.use('tools').register(
      defineTool<{ name: string }, string>({
        name: 'price',
        description: 'A price',
        parameters: { name: { type: 'string', required: true, maxLength: 10 } },
        execute({ name }) {
          if (name === '？') throw new Error('没有这款')
          return `${name} 12 元`
        },
      }),
    )
  },
}

/** Runs until it is cancelled. */
const order: HostPlugin = {
  inject: ['tools'],
  apply: ctx =>
    void ctx.use('tools').register({
      name: 'order',
      description: 'Orders',
      parameters: {},
      // It ends by the abort alone, and then resolves instead of throwing.
      execute: (_, { signal }) => new Promise(resolve => signal.addEventListener('abort', resolve)),
    }),
}

test('a tool is called until the model has what it needs; what is wrong with a call is told to it', async () => {
  // One sound call, one with JSON that breaks off, one with a number for a string, and one that
  // passes the check but makes the tool throw.
  const calls = ['{"name": "蛋糕"}', '{"name": ', '{"name": 12}', '{"name": "？"}'].map(text => ({
    name: 'price',
    arguments: text,
  }))
  const { host, model } = await hostWith((_, call) => (call === 1 ? { text: '我查一下', calls } : '蛋糕 12 元'), {
    plugins: [price],
  })
  await host.say('talk', '蛋糕多少钱？', 'one')
  const events = await host.settled('talk')
  const answers = ['done', 'refused', 'refused', 'refused', 'says 蛋糕 12 元', 'completed 1']
  expect(told(events)).toEqual(['turn 1', 'asks one', 'says 我查一下+price+price+price+price', ...answers])
  // The second request ends with the results of the first answer's calls, in the order of the
  // calls. Three of them must name their own cause, so that the model can correct itself.
  const results = model.requests[1]?.messages.at(-1)?.content.map(({ content }) => JSON.stringify(content))
  expect(results).toEqual([
    expect.stringContaining('蛋糕 12 元'),
    expect.stringContaining('JSON'),
    expect.stringContaining('must be string'),
    expect.stringContaining('没有这款'),
  ])
})

// A row holds the model's reply, the log lines expected after the question, and words that the
// last event must contain; the empty string there asks for nothing.
test.each<[string, Said, string[], string]>([
  ['a refusal', { status: 402, error: '额度不足，请充值' }, ['error 1'], '额度不足，请充值'],
  ['a refusal without words', { status: 429 }, ['error 1'], '当前模型请求较多，请稍等片刻再试。'],
  ['a cut connection', { text: '先看', cut: true }, ['says half 先看', 'error 1'], '不会自动重复生成'],
  ['silence', { text: '' }, ['error 1'], '模型没有给出回答'],
  [
    'a call that was cut at the limit',
    { text: '好', calls: [{ name: 'price', arguments: '{"na' }], stop: 'max_tokens' },
    ['says 好+price', 'refused', 'max-tokens 1'],
    '',
  ],
  [
    'an unwilling model',
    { text: '先看', calls: [{ name: 'price', arguments: '{"na' }], stop: 'refusal' },
    ['says half 先看', 'error 1'],
    '换个说法',
  ],
  ['an overload in mid-answer', { text: '先看', error: 'Overloaded' }, ['says half 先看', 'error 1'], '过几分钟再试'],
])('%s ends the turn, and nothing is asked twice', async (_, said, ending, sentence) => {
  const { host, model } = await hostWith(() => said, { plugins: [price] })
  await host.say('talk', '你好', 'one')
  const events = await host.settled('talk')
  expect(told(events)).toEqual(['turn 1', 'asks one', ...ending])
  expect(JSON.stringify(events.at(-1))).toContain(sentence)
  // One request in all: neither a refusal nor a broken answer is tried again by the host.
  expect(model.requests).toHaveLength(1)
})

test('a thinking model gets its thinking back within the turn, and learns which of its calls never ran', async () => {
  const model = await scriptedModel()
  ends.push(model.close)
  const host = await startTestHost({ modelUrl: model.url, plugins: [price, order] })
  ends.push(host.stop)
  await host.create('talk')
  const calls = [{ name: 'price', input: { name: '蛋糕' } }]
  // Six replies make up a single turn: five think and call the tool, and the sixth closes it with
  // text.
  model.say(...['甲', '乙', '丙', '丁', '戊'].map(thinking => ({ thinking, calls })), { text: '都是 12 元' })
  await host.say('talk', '五款蛋糕多少钱？')
  expect(told(await host.settled('talk')).at(-1)).toBe('completed 1')

  // The limit cuts this answer, so its call is refused instead of run. The next turn's request has
  // to say so.
  model.say({ thinking: '己', calls, stop: 'max_tokens' })
  await host.say('talk', '再查一款')
  expect(told(await host.settled('talk')).slice(-2)).toEqual(['refused', 'max-tokens 2'])
  model.say({ thinking: '庚', calls: [{ name: 'order', input: {} }] })
  await host.say('talk', '接着查')
  // `order` doesn't return by itself, so the turn stands still here while its request is examined.
  await until(() => host.ctx.use('sessions').list()[0]?.snapshotEvents().at(-1)?.type === 'tool/call')
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('没有执行')
  await host.call('session/cancel', { sessionId: 'talk' })
  await host.settled('talk')
  model.say({ text: '好的' })
  await host.say('talk', '算了')
  const events = await host.settled('talk')
  expect(told(events).at(-1)).toBe('completed 4')
  // The thinking goes back to the model but must not reach the log, where it would be kept.
  expect(JSON.stringify(events)).not.toMatch(/[甲乙丙丁戊己庚]/)
})

test('whatever has ended a turn, a strict model service takes the conversation in again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const model = await scriptedModel()
  ends.push(model.close)
  const host = await startTestHost({ modelUrl: model.url, plugins: [price, order] })
  ends.push(host.stop)
  await host.create('talk')
  const look = { name: 'price', input: { name: '蛋糕' } }
  const buy = { name: 'order', input: {} }
  // Each row names how the turn must end and the replies that bring it there. They leave different
  // remains in the history: calls that never ran, thinking without an answer, half a text. The
  // last row has no replies and sends `/compact` instead.
  const turns: [string, ScriptedReply[]][] = [
    ['max-tokens', [{ thinking: '想', calls: [look, look], stop: 'max_tokens' }]],
    [
      'max-tokens',
      [
        { thinking: '想', calls: [look] },
        { thinking: '想', stop: 'max_tokens' },
      ],
    ],
    ['error', [{ thinking: '想', text: '先看', calls: [look], stop: 'refusal' }]],
    ['error', [{ thinking: '想', calls: [look] }, { thinking: '想' }]],
    ['interrupted', [{ thinking: '想', calls: [look, buy, look] }]],
    ['interrupted', [{ calls: [look] }, { thinking: '想', text: '我再', halt: true }]],
    ['completed', []],
  ]
  /** Whether the turn is running the tool `order`, which never ends, or waits for the second answer. */
  const isBusy = (before: number) => {
    const last = host.ctx.use('sessions').list()[0]?.snapshotEvents().at(-1)
    // While a call is the last event, only `order` counts, as `price` returns at once. Otherwise
    // the second request must have gone out: with 5 requests before the turn, that is when there
    // are 7.
    return last?.type === 'tool/call' ? last.data.name === 'order' : model.requests.length === before + 2
  }
  for (const [end, replies] of turns) {
    const before = model.requests.length
    model.say(...replies)
    await host.say('talk', replies.length ? '看看' : '/compact')
    if (end === 'interrupted') {
      await until(() => isBusy(before))
      await host.call('session/cancel', { sessionId: 'talk' })
    }
    expect(told(await host.settled('talk')).at(-1)).toMatch(end)
    // The same healthy turn follows each ending. Its requests carry whatever the ending left in
    // the history, so a history that the service doesn't accept would fail here.
    model.say({ thinking: '想', calls: [look] }, { text: '好的' })
    await host.say('talk', '接着来')
    expect(told(await host.settled('talk')).slice(-2)).toEqual(['says 好的', expect.stringMatching('completed')])
  }
})

test('a turn stays with the service that it began with; the next one goes where the settings say by then', async () => {
  const [first, second] = [await scriptedModel(), await scriptedModel()]
  ends.push(first.close, second.close)
  const move: HostPlugin = {
    inject: ['tools'],
    apply: ctx =>
      void ctx.use('tools').register({
        name: 'move',
        description: 'Moves',
        parameters: {},
        // The settings change while the first turn is still open, between its two requests. `host`
        // is assigned further down, which works because this runs only once a turn has called the
        // tool.
        execute: () =>
          host.call('settings/update', { ns: 'llm-deepseek', value: { baseURL: second.url, model: 'other' } }),
      }),
  }
  const host = await startTestHost({ modelUrl: first.url, plugins: [move] })
  ends.push(host.stop)
  await host.create('talk')
  // The first service has two replies and the second has one, so a turn that changed services
  // midway would get the wrong words.
  first.say({ thinking: '想', calls: [{ name: 'move', input: {} }] }, { text: '一' })
  second.say({ text: '二' })
  for (const words of ['一', '二']) {
    await host.say('talk', words)
    // The last line is the end of the turn, so the answer is the one before it.
    expect(told(await host.settled('talk')).at(-2)).toBe(`says ${words}`)
  }
})

test('what waits behind a failing turn is answered in the next one, together', async () => {
  const { host, model } = await hostWith((_, call) => (call === 1 ? { text: '一', hold: true } : '都答了'))
  await host.say('talk', '一', 'one')
  // The first request must have arrived before more is said, or the later messages could join the
  // first turn.
  await until(() => model.requests.length)
  await host.say('talk', '二', 'two')
  await host.say('talk', '三', 'three')
  // A repeated request id, as after a lost response, must not queue the message again: the inbox
  // below holds `two` once.
  await host.say('talk', '二', 'two')
  expect(await host.call('session/projections', { sessionId: 'talk' })).toMatchObject({
    values: { inbox: { 'next-turn': [{ source: { rpcId: 'two' } }, { source: { rpcId: 'three' } }] } },
  })
  // Cuts the held answer. The first turn fails with half a text, and the two waiting messages
  // share turn 2.
  model.drop()
  expect(told(await host.settled('talk'))).toEqual([
    ...['turn 1', 'asks one', 'says half 一', 'error 1'],
    ...['turn 2', 'asks two', 'asks three', 'says 都答了', 'completed 2'],
  ])
})

test('stopping ends the answer and what waited by then, but not what is asked right after', async () => {
  const { host, model } = await hostWith((_, call) => (call === 1 ? { text: '一半', hold: true } : '好的'))
  await host.say('talk', '一', 'one')
  await until(() => model.requests.length)
  await host.say('talk', '二', 'two')
  // Both requests leave without waiting for each other, the cancel first. The cancel covers `one`
  // and `two`, which were there before it, but must not swallow `three`.
  await Promise.all([host.call('session/cancel', { sessionId: 'talk' }), host.say('talk', '三', 'three')])
  const log = told(await host.settled('talk'))
  // The waiting message gets a turn of its own that is interrupted at once, so the log shows what
  // became of it.
  expect(log.filter(line => line.startsWith('interrupted'))).toEqual(['interrupted 1', 'interrupted 2'])
  expect(log.slice(-4)).toEqual(['turn 3', 'asks three', 'says 好的', 'completed 3'])
  expect(log.slice(0, 4)).toEqual(['turn 1', 'asks one', 'says half 一半', 'interrupted 1'])
})

test('a call that is stopped while it is written into the log never begins', async () => {
  const execute = vi.fn()
  const late: HostPlugin = {
    inject: ['tools'],
    apply: ctx =>
      void ctx.use('tools').register({
        name: 'pay',
        // Called right before the tool call is logged.
        label() {
          // Nothing waits for this cancel, as a label is returned synchronously. The stop
          // therefore falls between the decision to run the tool and the start of `execute`.
          void ctx.use('sessionController').cancel({ sessionId: 'talk' })
          return '付款'
        },
        description: 'Pays',
        parameters: {},
        execute,
      }),
  }
  const { host } = await hostWith(() => ({ calls: [{ name: 'pay', arguments: {} }] }), { plugins: [late] })
  await host.say('talk', '一', 'one')
  expect(told(await host.settled('talk')).at(-1)).toBe('interrupted 1')
  // The end of the turn alone would not prove this: a tool could have begun, and paid, before the
  // stop was noticed.
  expect(execute).not.toHaveBeenCalled()
})

/** Starts a host on a copy of the home's present files, which is what a kill would leave. */
async function afterKill(host: TestHost, harm: (log: string) => Promise<void> = async () => {}) {
  // The first host goes on running on its own folder. Stopping it would let it finish its log,
  // which a kill doesn't.
  const home = await mkdtemp(join(tmpdir(), 'agent-killed-'))
  ends.push(() => rm(home, { recursive: true, force: true }))
  await cp(host.home, home, { recursive: true, filter: path => !path.endsWith('.tmp') })
  // The harm is done to the copy, before the second host first reads it.
  await harm(join(home, 'conversations/log/talk.jsonl'))
  const model = await testModel(() => '接着说')
  ends.push(model.close)
  const next = await startTestHost({ modelUrl: model.url, home })
  ends.push(next.stop)
  return { next, model }
}

test('a kill in mid-answer fails the turn and what waited; the conversation goes on', async () => {
  const { host } = await hostWith(() => ({ text: '下单', calls: [{ name: 'order', arguments: {} }] }), {
    plugins: [order],
  })
  await host.say('talk', '一', 'one')
  await until(() => host.ctx.use('sessions').list()[0]?.snapshotEvents().at(-1)?.type === 'tool/call')
  await host.say('talk', '二', 'two')

  // Half a line without a line break, as left by a write that the kill cut off. The log must still
  // load.
  const { next, model } = await afterKill(host, log => appendFile(log, '{"type":"turn/en'))
  const { items } = await next.call('session/list', {})
  expect(items).toMatchObject([{ sessionId: 'talk', running: false }])
  // Starting again asks the model nothing; only a new message does.
  expect(model.requests).toHaveLength(0)
  await next.say('talk', '三', 'three')
  const log = told(await next.settled('talk'))
  // The open call gets a refused result and its turn an error. The waiting message gets a failed
  // turn of its own instead of being answered late, and the new one is turn 3.
  expect(log).toEqual([
    ...['turn 1', 'asks one', 'says 下单+order', 'refused', 'error 1'],
    ...['turn 2', 'asks two', 'error 2'],
    ...['turn 3', 'asks three', 'says 接着说', 'completed 3'],
  ])
  // The order may have gone through before the kill, so the model is told not to place it again.
  expect(JSON.stringify(model.requests[0]?.messages)).toContain('不要重复下单')
})

test('a summary stands for the older turns when the window is nearly full, or on request', async () => {
  // The model tells a request for a summary by its words, and gives the summary only then.
  const { host, model } = await hostWith(({ messages }) =>
    JSON.stringify(messages).includes('交接摘要') ? '卖蛋糕的老板想做活动' : '好的',
  )
  const asked = (at: number) => JSON.stringify(model.requests.at(at)?.messages)
  // 240,000 characters nearly fill the window, so the next question can't be sent along with this
  // one.
  await host.say('talk', '蛋'.repeat(240_000))
  await host.settled('talk')
  await host.say('talk', '第二个问题')
  await host.settled('talk')
  expect(asked(-1)).toContain('卖蛋糕的老板想做活动')
  // The summary has taken the place of the long message: with it, the request would be hundreds of
  // times this size.
  expect(asked(-1).length).toBeLessThan(500)
  // The request for the summary must fit into the context window itself.
  expect(asked(1).length).toBeLessThan(10_000)
  await host.say('talk', '/compact')
  await host.settled('talk')
  // The last request is now the one for the summary, so it still contains the question to be
  // summarised.
  expect(asked(-1)).toContain('第二个问题')
  await host.say('talk', '第三个问题')
  const events = await host.settled('talk')
  // The fixed summary doesn't mention the second question, so its absence shows that the older
  // turns were left out.
  expect(asked(-1)).not.toContain('第二个问题')
  // Three questions and `/compact`, which counts as a turn too.
  expect(told(events).filter(line => line.startsWith('completed'))).toHaveLength(4)
})

const goods: ContentPart = { type: 'file', path: '商品.csv', name: '商品.csv' }

// A row holds the stored draft, the content that is sent, and the draft that must be left. The
// message comes from the draft `one`; a draft with the id `next` stays although its words are the
// same, and so does one that goes on after the words sent.
test.each<[string, string, ContentPart[], string]>([
  ['is the message', '端午礼盒怎么定价\n', [{ type: 'text', text: '端午礼盒怎么定价' }], ''],
  [
    'is the message, with its skill and file',
    JSON.stringify({ text: '端午', skill: 'campaign', parts: [goods] }),
    [goods, { type: 'text', text: '/campaign 端午' }],
    '',
  ],
  [
    'has the same words, but was typed after it',
    writeDraft({ text: '继续', skill: '', parts: [], id: 'next' }),
    [{ type: 'text', text: '继续' }],
    writeDraft({ text: '继续', skill: '', parts: [], id: 'next' }),
  ],
  ['was typed on', '端午礼盒怎么定价？要快', [{ type: 'text', text: '端午礼盒怎么定价？' }], '端午礼盒怎么定价？要快'],
])('a draft that %s is offered further only if it wasn’t sent', async (_, draft, content, left) => {
  const { host } = await hostWith(() => '好')
  await writeFile(join(host.home, 'workspace', goods.path), '商品')
  await host.call('session/draft', { sessionId: 'talk', draft })
  const prompt = {
    sessionId: 'talk',
    requestId: draftRequestId('one', content),
    mode: 'queue',
    content,
    clientTimeZone: 'Asia/Shanghai',
  } as const
  await host.call('session/prompt', prompt)
  expect(await host.call('session/draft', { sessionId: 'talk' })).toEqual({ draft: left })
  await host.settled('talk')
})

test('a conversation with nothing but a draft is listed by it, and keeps it in another folder and after a restart', async () => {
  const { host } = await hostWith(() => '好')
  const page = await host.socket()
  await host.call('session/draft', { sessionId: 'talk', draft: '端午礼盒' })
  // Hides the log helper of the same name: this one collects the drafts in the rows that were
  // pushed to the page.
  const told = () =>
    page.lists.flatMap(({ items }) => items.flatMap(item => (item.kind === 'row' ? item.row.draft : [])))
  await until(() => told().includes('端午礼盒'))
  const { workspaceId } = await host.call('workspace/add', { path: host.home })
  // Creating a conversation that exists, with another workspace, moves it there. It has no
  // messages yet, and its draft must come along.
  await host.call('session/create', { sessionId: 'talk', workspaceId })
  const { next } = await afterKill(host)
  expect((await next.call('session/list', {})).items).toMatchObject([{ draft: '端午礼盒', workspaceId }])
  await next.create('talk')
  await next.say('talk', '端午礼盒')
  const [row] = (await next.call('session/list', {})).items
  // Saying the draft's own words uses it up, and creating the conversation again without a
  // workspace has moved it back to the default one.
  expect([row?.draft, row?.workspaceId]).toEqual([undefined, 'default'])
  await next.settled('talk')
})

test('a conversation has the permission for new ones until its first message, unless one was chosen in it', async () => {
  const { host } = await hostWith(() => '好')
  const { workspaceId } = await host.call('workspace/add', { path: host.home })
  for (const id of ['chosen', 'asked']) await host.create(id)
  await host.call('session/permission', { sessionId: 'chosen', preset: 'read-only' })
  // The move to another folder must not undo the choice made just before.
  await host.call('session/create', { sessionId: 'chosen', workspaceId })
  await host.say('asked', '你好')
  await host.settled('asked')
  // The default changes last. `talk` is still empty and follows it, `chosen` keeps its own, and
  // `asked` keeps the default that applied at its first message.
  await host.call('settings/update', { ns: 'general', value: { permission: 'full-access' } })
  const permissions = ['talk', 'chosen', 'asked'].map(sessionId => host.call('session/permission', { sessionId }))
  expect((await Promise.all(permissions)).map(({ preset }) => preset)).toEqual([
    'full-access',
    'read-only',
    'workspace-write',
  ])
})

test('a draft that arrives after its message is not offered again, and leaves a later one alone', async () => {
  const { host } = await hostWith(() => '好')
  const content: ContentPart[] = [{ type: 'text', text: '做一条视频' }]
  const draft = (id: string, text: string) => writeDraft({ text, skill: '', parts: [], id })
  // Saving returns the draft that the host holds afterwards, which may differ from the one that
  // was sent.
  const arrives = async (draft: string) => (await host.call('session/draft', { sessionId: 'talk', draft })).draft
  await arrives(draft('one', '做一条'))
  await host.say('talk', '做一条视频', draftRequestId('one', content))
  // The page's last save can be overtaken by the message itself. The id tells that this draft is
  // already sent.
  expect(await arrives(draft('one', '做一条视频'))).toBe('')
  const next = draft('two', '再做一条')
  await arrives(next)
  // The late save is answered with the newer draft, so it neither comes back nor overwrites `two`.
  expect(await arrives(draft('one', '做一条视频'))).toBe(next)
  await host.settled('talk')
})

test('of a draft that is too long, the beginning is kept', async () => {
  const { host } = await hostWith(() => '好')
  // One character more than is kept. The file attached to the draft must survive the cut.
  const draft = writeDraft({ text: '蛋'.repeat(1_000_001), skill: '', parts: [goods], id: 'long' })
  const kept = readDraft((await host.call('session/draft', { sessionId: 'talk', draft })).draft)
  expect([kept.text.length, kept.text[0], kept.parts]).toEqual([1_000_000, '蛋', [goods]])
})

test('a draft that two devices send runs once, also after a restart; its other version waits for the user', async () => {
  const { host } = await hostWith(() => '好')
  // The id combines the draft with its content: equal texts give equal ids, while another text
  // gives an id that still belongs to the draft `shared`.
  const idOf = (text: string) => draftRequestId('shared', [{ type: 'text', text }])
  // Both devices send at the same moment, so the second can't rely on the first being finished.
  await Promise.all([1, 2].map(() => host.say('talk', '做一条视频', idOf('做一条视频'))))
  await host.settled('talk')
  const { next } = await afterKill(host)
  await next.say('talk', '做一条视频', idOf('做一条视频'))
  // The same draft with other words is refused rather than run as a second order.
  await expect(next.say('talk', '做两条视频', idOf('做两条视频'))).rejects.toThrow('另一版已经发出')
  // An id that doesn't come from the draft goes through: the user has decided to send this version
  // as well.
  await next.say('talk', '做两条视频', 'nevertheless')
  const asked = told(await next.settled('talk')).filter(line => line.startsWith('asks'))
  expect(asked).toEqual([`asks ${idOf('做一条视频')}`, 'asks nevertheless'])
})

test('what the disk refused is written once it can be, and no model is asked before', async () => {
  const { host, model } = await hostWith(() => '好')
  const log = join(host.home, 'conversations/log/talk.jsonl')
  // Without its file the log can't be continued, so the message can't be saved.
  await rename(log, `${log}.away`)
  await expect(host.say('talk', '一', 'one')).rejects.toMatchObject({ code: 'session/not-saved' })
  await host.settled('talk')
  expect(model.requests).toHaveLength(0)
  await rename(`${log}.away`, log)
  await host.say('talk', '二', 'two')
  const events = await host.settled('talk')
  // The first two lines, the turn and its question, are skipped. The turn that could not be saved
  // is closed with an error and isn't answered later.
  expect(told(events).slice(2)).toEqual(['error 1', 'turn 2', 'asks two', 'says 好', 'completed 2'])
  await host.ctx.use('sessionController').rename({ sessionId: 'talk', title: '蛋糕' })
  const lines = (await readFile(log, 'utf8')).trim().split('\n')
  // The sequence numbers run from 1 without a gap or a repetition, so the lines that were held
  // back were written once and in order.
  expect(lines.map(line => JSON.parse(line).seq)).toEqual(lines.map((_, at) => at + 1))
  expect(lines).toHaveLength(events.length)
})

test('a damaged log is left as it is, and the other conversations go on', async () => {
  const { host } = await hostWith(() => '好')
  await host.say('talk', '一', 'one')
  await host.settled('talk')
  let harmed = ''
  const { next } = await afterKill(host, async log => {
    // Breaks a line inside the log. Unlike half a line at the end, this can't come from a write
    // that was cut off, and the conversation is refused.
    harmed = (await readFile(log, 'utf8')).replace('{"type":"turn/start"', '{"type":"tu')
    await writeFile(log, harmed)
  })
  await expect(next.say('talk', '二')).rejects.toThrow('记录已损坏')
  // Not even the refused message may change the file, which is all that is left of the
  // conversation.
  expect(await readFile(join(next.home, 'conversations/log/talk.jsonl'), 'utf8')).toBe(harmed)
  await next.create('other')
  await next.say('other', '你好')
  expect(told(await next.settled('other')).at(-1)).toBe('completed 1')
})

test('the page gets one list at a time, and the open answer when it begins to watch in the middle', async () => {
  const { host, model } = await hostWith(() => ({ text: '这是一个很长的回答', hold: true }))
  await host.say('talk', '你好', 'one')
  await until(() => host.ctx.use('agents').get('talk')?.running && model.requests.length)
  // The request has arrived, but its text still has to travel back to the host; the page should
  // begin to watch after that.
  await new Promise(resolve => setTimeout(resolve, 50))
  const page = await host.socket({ silent: true })
  page.send({ watch: 'talk', afterSeq: 3 })
  await until(() => page.lists.length)
  model.release()
  await host.settled('talk')
  // The turn has ended meanwhile, yet nothing more is sent, as the page hasn't acknowledged the
  // first list.
  expect(page.lists).toHaveLength(1)
  const items = page.lists[0]?.items ?? []
  expect(items.filter(({ kind }) => kind === 'event')).toHaveLength(4)
  // The text so far comes as one chunk, from the start of the block, so a page that begins late
  // can show the whole answer.
  expect(items.at(-1)).toMatchObject({ frame: { type: 'chunk', index: 0, chunk: { text: '这是一个很长的回答' } } })
  const revisions = items.flatMap(item => (item.kind === 'frame' ? item.frame.revision : []))
  // A repeated revision would mean that the page got the same piece both in the catch-up and live.
  expect(new Set(revisions).size).toBe(revisions.length)
  // The acknowledgement releases what has gathered since, in one list.
  page.send({ ack: page.lists[0]?.id ?? 0 })
  await until(() => page.lists.length === 2)
  expect(page.lists[1]?.items.map(item => (item.kind === 'event' ? item.event.type : item.kind))).toEqual(
    expect.arrayContaining(['assistant/message', 'frame', 'turn/end', 'row']),
  )
})

test('the page learns whether a file is still the same without loading it', async () => {
  const { host } = await hostWith(() => '好')
  const file = join(host.home, 'workspace/价目.csv')
  const mark = async () => {
    // `host` serves as the options of `fetch`, which takes the cookie from its `headers`.
    const response = await fetch(`${host.origin}/files/talk/${encodeURIComponent('价目.csv')}?mark`, host)
    return response.ok ? response.text() : response.status
  }
  await writeFile(file, '可颂,12')
  const first = await mark()
  expect(await mark()).toBe(first)
  // The new text has as many bytes as the old one, so a mark made from the size alone would not
  // change.
  await writeFile(file, '可颂,15')
  expect([first, 404]).not.toContain(await mark())
  await rm(file)
  expect(await mark()).toBe(404)
})

test('nothing is answered without the cookie, to another page, or outside a conversation’s files', async () => {
  const { host } = await hostWith(() => '好')
  const workspace = join(host.home, 'workspace')
  await writeFile(join(workspace, '说明.html'), '<script>1</script>')
  await writeFile(join(host.home, 'secret.txt'), 'secret')
  await symlink(join(host.home, 'secret.txt'), join(workspace, 'link.txt'))
  const get = async (path: string, headers: Record<string, string> = host.headers) => {
    const response = await fetch(`${host.origin}/${path}`, { headers })
    return [response.status, response.headers.get('content-type')?.split(';')[0]]
  }
  // The page is served as plain text, so a browser shows its script instead of running it.
  expect(await get('files/talk/%E8%AF%B4%E6%98%8E.html')).toEqual([200, 'text/plain'])
  // With the slash encoded, the URL parser takes this as one name and doesn't resolve the dots
  // before sending, so the host itself has to refuse it.
  expect(await get('files/talk/%2e%2e%2fsecret.txt')).toEqual([404, 'text/plain'])
  // The link lies in the workspace but its target doesn't, so comparing the path alone would not
  // be enough.
  expect(await get('files/talk/link.txt')).toEqual([404, 'text/plain'])
  expect(await get('files/talk/%E8%AF%B4%E6%98%8E.html', {})).toEqual([401, 'text/plain'])
  const post = (headers: Record<string, string>) =>
    fetch(`${host.origin}/api/session/list`, { method: 'POST', headers, body: '{"payload":{"args":{}}}' })
  expect((await post(host.headers)).status).toBe(200)
  // The cookie is right here; the foreign origin alone leads to the refusal.
  expect((await post({ ...host.headers, Origin: 'https://elsewhere.example' })).status).toBe(401)
  // Attachments keep to the same border: a path that leaves the workspace is refused before the
  // message is taken in.
  await expect(
    host.call('session/prompt', {
      sessionId: 'talk',
      requestId: 'file',
      mode: 'queue',
      content: [{ type: 'file', path: '../secret.txt', name: 'secret.txt' }],
      clientTimeZone: 'Asia/Shanghai',
    }),
  ).rejects.toMatchObject({ code: 'session/attachment-invalid' })
})
