/*
 * Runs `createSendOnce` against a memory store and a scripted cloud. Tests swap `cloud.answer`,
 * `cloud.find` or `account.now` between calls and then check three things: the outcome, the keys
 * and bodies in `sent`, and what is left in the store under "owner:slot". Numbered keys show
 * whether a request went out again or a new one began.
 */
import { describe, expect, test } from 'vitest'
import type { AccountSnapshot } from './account.ts'
import { cloudError } from './cloud/exchange.ts'
import { createSendOnce, type Found, memoryPendingStore, type SendOnceOptions } from './send-once.ts'

type Job = { id: string }

/**
 * `options` is spread last, so a test can replace any default, even with undefined. The closures
 * read `cloud` and `account` at call time, which is why assigning to them later takes effect.
 */
function setUp(options: Partial<SendOnceOptions<Job>> = {}) {
  const account = { now: { generation: 1, user: { id: 'u1', phone_masked: '' }, reason: 'login' } as AccountSnapshot }
  const sent: [string, unknown][] = []
  const cloud = {
    answer: (key: string): Promise<unknown> => Promise.resolve({ id: `job-${key}` }),
    find: async (_key: string): Promise<Found<Job>> => ({ state: 'none' }),
  }
  const store = memoryPendingStore()
  let keys = 0
  const orders = createSendOnce<Job>({
    store,
    snapshot: () => account.now,
    newKey: () => `key-${++keys}`,
    send: (body, key) => {
      sent.push([key, body])
      return cloud.answer(key) as Promise<Job>
    },
    find: key => cloud.find(key),
    ...options,
  })
  return { account, sent, cloud, store, orders }
}

describe('sending once', () => {
  test('the key is stored before anything is sent and forgotten after the answer was kept', async () => {
    const seen: unknown[] = []
    // `keep` reads the store while the answer is being kept. It must still find the key, since a
    // crash before the removal would otherwise lose track of a paid request.
    const { orders, store, cloud } = setUp({ keep: async () => void seen.push((await store.read('u1:cover'))?.key) })
    cloud.answer = async key => {
      seen.push((await store.read('u1:cover'))?.key)
      return { id: key }
    }
    expect(await orders.send('cover', { a: 1 })).toEqual({ state: 'done', value: { id: 'key-1' }, earlier: false })
    expect(seen).toEqual(['key-1', 'key-1'])
    expect(await store.read('u1:cover')).toBeNull()
  })

  test('told to, it asks what became of a request only when resumed', async () => {
    // Without `find`, `resume` can only send the stored body again under the stored key.
    const { orders, sent, cloud } = setUp({ asks: 'when resumed', find: undefined })
    cloud.answer = () => Promise.reject(new Error("Error invoking remote method 'x': Error: 网络中断"))
    expect(await orders.send('save', { a: 1 })).toMatchObject({ state: 'unclear', error: { message: '网络中断' } })
    // The other body neither goes out nor replaces the open one, so `resume` below still sends `{
    // a: 1 }`.
    expect(await orders.send('save', { a: 2 })).toMatchObject({ state: 'unclear' })
    expect(sent).toHaveLength(1)
    cloud.answer = async key => ({ id: key })
    expect(await orders.resume('save')).toMatchObject({ state: 'done', value: { id: 'key-1' } })
    expect(sent).toEqual([
      ['key-1', { a: 1 }],
      ['key-1', { a: 1 }],
    ])
  })

  test('a lost answer is looked up, never ordered again', async () => {
    const { orders, sent, cloud } = setUp()
    cloud.answer = async () => cloudError(503, '云端连接中断')
    cloud.find = async () => ({ state: 'unclear' })
    expect(await orders.send('cover', { a: 1 })).toMatchObject({ state: 'unclear', key: 'key-1' })
    expect(await orders.send('cover', { a: 1 })).toMatchObject({ state: 'unclear', key: 'key-1' })
    expect(await orders.send('cover', { a: 2 })).toMatchObject({ state: 'unclear', key: 'key-1' })
    expect(sent).toHaveLength(1)
    cloud.find = async key => ({ state: 'found', value: { id: key } })
    // `earlier` is true because the stored body is `{ a: 1 }` while this call asked for `{ a: 2
    // }`: the caller gets the answer to the older order.
    expect(await orders.send('cover', { a: 2 })).toMatchObject({ state: 'done', value: { id: 'key-1' }, earlier: true })
    expect(sent).toHaveLength(1)
  })

  test('a request that never arrived goes out under its old key, a changed one under a new key', async () => {
    const { orders, sent, cloud } = setUp()
    cloud.answer = async () => cloudError(500, '…')
    await orders.send('cover', { a: 1 })
    // The default `find` answers "none", so the entry stored by the first call is sent again with
    // key-1. In the next call the body differs, so the entry is dropped and key-2 is made.
    await orders.send('cover', { a: 1 })
    await orders.send('cover', { a: 2 })
    expect(sent).toEqual([
      ['key-1', { a: 1 }],
      ['key-1', { a: 1 }],
      ['key-2', { a: 2 }],
    ])
  })

  test('two clicks are one order; a refusal frees the slot', async () => {
    const { orders, sent, cloud, store } = setUp()
    const [first, second] = await Promise.all([orders.send('cover', { a: 1 }), orders.send('cover', { a: 1 })])
    expect(first).toBe(second)
    // As a plain 409 this would match "4xx" and count as refused. The AUTH_ code keeps it unclear,
    // so key-2 stays stored and is used again by the next call.
    cloud.answer = async () => cloudError(409, '暂时无法确认登录状态，请重试', 'AUTH_STATE_CHANGING')
    expect(await orders.send('cover', { a: 1 })).toMatchObject({ state: 'unclear', key: 'key-2' })
    cloud.answer = async () => cloudError(422, '内容有误')
    expect(await orders.send('cover', { a: 1 })).toMatchObject({ state: 'refused', error: { message: '内容有误' } })
    expect(sent.map(([key]) => key)).toEqual(['key-1', 'key-2', 'key-2'])
    expect(await store.read('u1:cover')).toBeNull()
  })

  test('after a change of account the key stays with its own account', async () => {
    const { orders, cloud, account, store } = setUp()
    // The account changes while the request is under way. The check after sending then stops the
    // call before `finish`, so the entry under u1 isn't removed.
    cloud.answer = async () => {
      account.now = { generation: 2, user: { id: 'u2', phone_masked: '' }, reason: 'login' }
      return { id: 'x' }
    }
    expect(await orders.send('cover', {})).toEqual({ state: 'changed' })
    expect(await store.read('u1:cover')).toMatchObject({ key: 'key-1' })
    // `resume` now reads "u2:cover", which is empty.
    expect(await orders.resume('cover')).toBeNull()
  })
})
