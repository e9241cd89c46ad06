/*
 * Runs the context store against a fake cloud: a table from method and path to an answer, with a
 * log of every request sent. The tests compare that log as well as the results, because which
 * requests go out, and in what order, is part of the behaviour. The signed-in account is a mutable
 * value that a test can swap between calls or in the middle of a request. The persona pointer is a
 * real file in a temporary directory of each test.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { type CloudRequest, cloudError, NO_SUCH_SERVICE } from '#common/cloud/exchange.ts'
import { createMyContext } from './my-context.ts'

const persona = '1'.repeat(32)
const stored = { categories: [{ id: 'ip', title: 'x', values: { name: '小满' } }], updated_at: 7 }
/**
 * The code marks a service that the cloud lacks, which sends `read` on to its next source; an
 * error without it ends the read.
 */
const missing = cloudError(502, '请求接口尚未发布，请稍后重试', NO_SUCH_SERVICE)

type Answers = Record<string, unknown>

async function setUp(answers: Answers = { 'GET /v1/my-context': stored }) {
  const root = await mkdtemp(join(tmpdir(), 'my-context-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const sent: string[] = []
  const account: { now: AccountSnapshot } = {
    now: { generation: 1, user: { id: 'user-1', phone_masked: '' }, reason: 'login' },
  }
  /** Called during each request. */
  const meanwhile: { do(): void } = { do() {} }
  const store = createMyContext({
    root,
    snapshot: () => account.now,
    async request({ method, path }: CloudRequest) {
      sent.push(`${method} ${path}`)
      // Puts `meanwhile` after the request has been logged and before its answer, so an account
      // change there falls into a running request.
      await Promise.resolve()
      meanwhile.do()
      // A path without an answer, or with undefined as its answer, counts as a service that the
      // cloud lacks.
      return answers[`${method} ${path}`] ?? missing
    },
  })
  // The store looks for the pointer under the hash of the account's id, so this file belongs to
  // `user-1` alone.
  const leavePointer = (text: string) =>
    writeFile(join(root, `${createHash('sha256').update('user-1').digest('hex')}.json`), text)
  return { store, sent, account, meanwhile, leavePointer }
}

test('the document holds exactly the fields that its categories have, within their limits', async () => {
  const own = 'a'.repeat(32)
  const { store } = await setUp({
    'GET /v1/my-context': {
      categories: [
        { id: 'ip', title: '别的标题', values: { name: '名'.repeat(300), description: 5, secret: 'x' } },
        { id: own, title: '题'.repeat(50), values: { content: `${'字'.repeat(1999)}🍞` } },
      ],
    },
  })
  // A preset category keeps its own title, whatever the cloud sends. The number 5 and the absent
  // background become empty texts, and `secret` is dropped as no field of the category. The last
  // content is 1999 characters plus an emoji of two code units; a cut never leaves half of such a
  // pair, so 1999 remain.
  expect(await store.read()).toEqual({
    categories: [
      {
        id: 'ip',
        title: 'IP 信息',
        preset: true,
        values: { name: '名'.repeat(120), background: '', description: '' },
      },
      { id: own, title: '题'.repeat(40), preset: false, values: { content: '字'.repeat(1999) } },
    ],
    updated_at: 0,
    writable: true,
  })
})

// An unusable id is ignored, so only the plain path is asked. With a valid one the persona's path
// comes first, then the plain one, and only when both are lacking the older persona and memory
// data.
test.each([
  ['{"activeId": "not an id"}', stored, ['GET /v1/my-context']],
  [
    JSON.stringify({ activeId: persona }),
    stored,
    [`GET /v1/my-context?legacy_persona_id=${persona}`, 'GET /v1/my-context'],
  ],
  [
    JSON.stringify({ activeId: persona }),
    undefined,
    [
      `GET /v1/my-context?legacy_persona_id=${persona}`,
      'GET /v1/my-context',
      'GET /v1/personas',
      'GET /v1/mentor/memory',
    ],
  ],
])('with the pointer %s the cloud is asked as far as needed', async (pointer, plain, asked) => {
  const { store, sent, leavePointer } = await setUp({
    'GET /v1/my-context': plain,
    'GET /v1/personas': { items: [{ id: 'other' }, { id: persona, name: '阿南', solutions: '可颂', updated_at: 3 }] },
    'GET /v1/mentor/memory': { content: '周一休息', updated_at: 9 },
  })
  await leavePointer(pointer)
  const { categories, updated_at, writable } = await store.read()
  expect(sent).toEqual(asked)
  if (plain) return expect(categories[0]?.values.name).toBe('小满')
  // The later of the two times counts, 9 rather than 3, and a document put together from older
  // data can't be written.
  expect({ updated_at, writable }).toEqual({ updated_at: 9, writable: false })
  expect(categories.map(({ id }) => id)).toEqual(['ip', 'industry', 'audience', 'pains', 'products', 'other-memory'])
  // Merges the fields of all categories, so the check doesn't depend on which category holds
  // which. The name shows that the persona was found by its id, since `other` comes first in the
  // list.
  expect(Object.assign({}, ...categories.map(({ values }) => values))).toMatchObject({
    name: '阿南',
    solutions: '可颂',
    pains: '',
    memory: '周一休息',
  })
})

// The cloud's own sentence is kept, and an empty one is replaced. One malformed category fails the
// whole document. In the last row the older data is lacking too, so there is nothing left to read.
test.each<[unknown, string]>([
  [cloudError(500, '服务内部错误'), '服务内部错误'],
  [cloudError(500, ''), '上下文服务暂时不可用，请重试'],
  [{ items: [] }, '上下文读取失败'],
  [{ categories: [stored.categories[0], { id: 'ip', title: 'x', values: null }] }, '上下文格式无效'],
  [missing, '上下文读取失败，请重试'],
])('an answer that is no document fails: %j', async (answer, sentence) => {
  const { store } = await setUp({ 'GET /v1/my-context': answer })
  await expect(store.read()).rejects.toThrow(sentence)
})

test('a damaged pointer fails the read but holds up nothing after it', async () => {
  const { store, leavePointer } = await setUp({ 'PUT /v1/my-context/categories/ip': stored })
  await leavePointer('{"half')
  // Both calls are queued before either settles, so the save stands in line behind the read that
  // fails.
  const [read, save] = await Promise.allSettled([store.read(), store.save('ip', { name: '小满' })])
  expect(read.status).toBe('rejected')
  expect(save).toMatchObject({ status: 'fulfilled', value: { writable: true } })
})

test('nothing is sent without an account or for a category that cannot be', async () => {
  const { store, sent, account } = await setUp()
  // The id becomes part of the request path, so it is checked first. The user is still signed in
  // here, so the refusal can only come from the id.
  for (const id of ['IP', 'a'.repeat(31), 'ip/../x']) await expect(store.save(id, {})).rejects.toThrow('上下文分类无效')
  account.now = { generation: 2, user: null, reason: 'logout' }
  for (const call of [store.read(), store.save('ip', {}), store.add('品牌故事')])
    await expect(call).rejects.toThrow('请先登录Morvia账号')
  expect(sent).toEqual([])
})

test('what waits in line never reaches the data of the next account', async () => {
  const { store, sent, account, meanwhile } = await setUp()
  // The switch happens during the first request. All three calls were bound to `user-1` when they
  // were queued, so the first loses its answer and the other two fail before sending anything.
  meanwhile.do = () => {
    account.now = { generation: 2, user: { id: 'user-2', phone_masked: '' }, reason: 'login' }
  }
  const calls = [store.read(), store.save('ip', { name: '一号的名字' }), store.add('一号的分类')]
  for (const { status, reason } of (await Promise.allSettled(calls)) as PromiseRejectedResult[])
    expect([status, reason?.message]).toEqual(['rejected', '账号已变化，请重新读取上下文'])
  expect(sent).toEqual(['GET /v1/my-context'])
  // A new call is bound to `user-2` and succeeds, so the failures didn't block the queue.
  // `meanwhile` runs again here, but sets the same user and generation, which is no change.
  await expect(store.read()).resolves.toMatchObject({ writable: true })
})
