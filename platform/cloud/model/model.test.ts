/*
 * Tests the scripted model, mostly over HTTP, and two of its parts directly: the request check and
 * the adding up of tables. `ask` posts a request as a signed-in user, reads the stream to its end
 * and joins the pieces, so a broken connection shows as a rejected promise. Faults and fixed
 * replies are ordered on the local cloud before the request that they are meant for.
 */
import { expect, test } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import type { ScriptedReply } from '../core/scripted-replies.ts'
import { cloudForEachTest } from '../fixture.ts'
import { checkModelRequest } from './check.ts'
import { figuresOf } from './roles/helper/sales.ts'

const local = cloudForEachTest()
const path = '/v1/assistant/messages'
const said = (text: string) => [{ type: 'text', text }]

const request = (more: object = {}) => ({
  model: 'm',
  max_tokens: 100,
  messages: [{ role: 'user', content: said('你好') }],
  ...more,
})

/** The data of all events, and the text or arguments that they carry. */
async function ask(body: object = request()) {
  const headers = { Authorization: `Bearer ${local.signIn()}` }
  const response = await fetch(local.cloud.origin + path, { method: 'POST', headers, body: JSON.stringify(body) })
  const data: PlainRecord[] = (await response.text())
    .split('\n')
    .filter(line => line.startsWith('data: '))
    .map(line => JSON.parse(line.slice(6)))
  // Events without a delta, such as the start, count as empty, so that joining the pieces needs no
  // check of their type.
  const deltas = data.map(({ delta }) => (delta ?? {}) as { text?: string; partial_json?: string })
  return {
    status: response.status,
    data,
    text: deltas.map(({ text = '' }) => text).join(''),
    input: deltas.map(({ partial_json = '' }) => partial_json).join(''),
  }
}

test('an answer comes in small pieces, and a cut one is no whole answer', async () => {
  const context =
    '资料（JSON）：\n[\n  {\n    "分类": "行业信息",\n    "内容": {\n      "行业信息": "社区花店"\n    }\n  }\n]'
  const { data, text } = await ask(request({ system: context }))
  expect([data[0]?.type, data.at(-1)?.type]).toEqual(['message_start', 'message_stop'])
  expect(data.length).toBeGreaterThan(30)
  expect(text).toContain('社区花店')
  // The connection ends after 400 bytes, so reading the body must fail instead of returning a
  // shorter text.
  local.order({ do: 'cut', bytes: 400, path })
  await expect(ask()).rejects.toThrow()
})

test('a request that waits for the end of an answer is not lost with its connection', async () => {
  // Loads Node's HTTP client, which registers itself under one of these symbols, by Node's version.
  new Response()
  const held = globalThis as Record<symbol, unknown>
  const client = held[Symbol.for('undici.globalDispatcher.2')] ?? held[Symbol.for('undici.globalDispatcher.1')]
  const { constructor: Client } = client as { constructor: new (options: object) => RequestInit['dispatcher'] }
  // With a single connection, the second request has to wait until the first answer has been read
  // completely.
  const init = { headers: { Authorization: `Bearer ${local.signIn()}` }, dispatcher: new Client({ connections: 1 }) }
  const answer = fetch(local.cloud.origin + path, { ...init, method: 'POST', body: JSON.stringify(request()) })
  const next = fetch(`${local.cloud.origin}/v1/me`, init)
  await (await answer).text()
  expect((await next).status).toBe(200)
})

test('says what it is told to, one answer a call, and is silent in mid-answer until it is let go', async () => {
  const say = (reply: ScriptedReply) => local.order({ do: 'say', replies: [reply] })
  say({ calls: [{ name: 'read', input: { path: '表.csv' } }] })
  // The order stays in hand: `met` tells when the request has reached it, and `end` lets the
  // halted answer finish.
  const held = say({ text: '一半', halt: true })
  const { input, data } = await ask()
  expect(JSON.parse(input)).toEqual({ path: '表.csv' })
  expect(data.at(-2)).toMatchObject({ delta: { stop_reason: 'tool_use' } })
  let ended = false
  const second = ask().finally(() => {
    ended = true
  })
  await held.met
  // Gives a wrongly finished answer 200 ms to show itself; without the wait, `ended` could be
  // false just because the check came too early.
  await new Promise(resolve => setTimeout(resolve, 200))
  expect(ended).toBe(false)
  held.end()
  expect((await second).text).toBe('一半')
  // Both scripted replies are used up, so a role answers again.
  expect((await ask()).text).toContain('演示')
})

test('a talk goes on behind a summary, whatever words of the user it repeats', async () => {
  // The summary repeats lines that look like orders to call a tool. They belong to the past and
  // must not upset the answer to the new “你好”.
  const summary = said('以下是此前对话的摘要，供继续时参考：\n- echo {x}\n- read {"file_id":"1"}')
  expect((await ask(request({ messages: [{ role: 'user', content: [...summary, ...said('你好')] }] }))).status).toBe(
    200,
  )
})

const call = (id: string) => ({ type: 'tool_use', id, name: 'read', input: {} })
const result = (id: string) => ({ type: 'tool_result', tool_use_id: id, content: said('x') })
/**
 * Roles alternate from the user's on: contents 0 and 2 are the user's, content 1 is the
 * assistant's.
 */
const talk = (...contents: object[][]) => ({
  messages: contents.map((content, at) => ({ role: at % 2 ? 'assistant' : 'user', content })),
})
/**
 * Combined with the plain request by `request(more)`, so that nothing but the schema can be the
 * reason for a refusal.
 */
const tool = (input_schema: object) => ({ tools: [{ name: 'a', input_schema }] })

test.each([
  ['a call with its result', talk(said('a'), [call('1')], [result('1'), ...said('b')]), true],
  ['a call with two results', talk(said('a'), [call('1')], [result('1'), result('1')]), false],
  ['a call without its result', talk(said('a'), [call('1')], said('b')), false],
  ['a call at the end', talk(said('a'), [call('1')]), false],
  ['a result without its call', talk([result('1')]), false],
  ['a result behind a text', talk(said('a'), [call('1')], [...said('b'), result('1')]), false],
  ['an empty text', talk(said(' ')), false],
  ['a schema', tool({ type: 'object', properties: { a: { type: 'string' } }, required: ['a'] }), true],
  ['a schema with "required" on a field', tool({ type: 'object', properties: { a: { required: true } } }), false],
  ['no limit', { max_tokens: undefined }, false],
])('%s is accepted: %s', (_name, more, accepted) => {
  const check = () => checkModelRequest(request(more))
  // A refusal of an accepted case throws here and so fails the test by itself.
  if (accepted) check()
  else expect(check).toThrow('模型请求无效')
})

test('a table is added up whatever its columns are called; totals in it are not counted twice', () => {
  const text =
    '【工作表：九月】\n门店报表\n日期,品名,单价,数量\n2026-09-01,蛋糕,10,2\n2026-09-02,蛋糕,"1,000",1\n,饼干,5,\n合计,,,3'
  // 10 × 2 + 1,000 × 1 = 1,020, with the quoted “1,000” read as one number. The biscuits have no
  // quantity and count as skipped; the line of totals counts neither as a row nor as skipped.
  expect(figuresOf(text)).toEqual({
    rows: 2,
    quantity: 3,
    amount: 1020,
    skipped: 1,
    products: [{ name: '蛋糕', quantity: 3, amount: 1020 }],
    days: [
      { name: '2026-09-01', quantity: 2, amount: 20 },
      { name: '2026-09-02', quantity: 1, amount: 1000 },
    ],
  })
  // Without columns for price and quantity there is nothing to add up, which is null and not a row
  // of zeros.
  expect(figuresOf('姓名,电话\n王,1')).toBeNull()
})
