/*
 * Plays connections and card operations through the routes, with a clock that the tests move and a
 * platform whose answers they order. What is checked throughout is that a request key stands for
 * one piece of work: sending it again reports the state of that work and doesn't repeat its
 * effect. The accounts are read back from the channel list, so effects are seen as a page would
 * see them.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ChannelAccount } from '#common/channels/accounts.ts'
import { cloudForEachTest } from '../../fixture.ts'

const local = cloudForEachTest()
const { order, pass } = local

let token: string
beforeEach(() => {
  token = local.signIn()
})
const ask = (method: string, path: string, sent: { key?: string; body?: unknown } = {}) =>
  local.ask(method, `/v1/private-customer${path}`, { token, ...sent })
const accounts = async (platform: string): Promise<ChannelAccount[]> =>
  (await ask('GET', '/channels')).value.items.filter(({ data }: ChannelAccount) => data.platform === platform)

test('an account is connected once, by the clock, however often its request is sent', async () => {
  const body = { platform: 'wechat_kf', mode: 'oauth', form: {} }
  // The key and body are the same at each call, so the three sends below are one attempt.
  const send = () => ask('POST', '/channel-authorizations', { key: 'connect-01', body })
  expect((await send()).value).toMatchObject({ status: 'pending', authorization_url: expect.any(String) })
  expect((await send()).value.status).toBe('pending')
  expect(await accounts('wechat_kf')).toEqual([])
  // Longer than the 6 seconds an authorisation stays pending.
  pass(10_000)
  expect((await send()).value.status).toBe('succeeded')
  expect(await accounts('wechat_kf')).toMatchObject([{ status: 'authorized' }])
  // The same key with another body isn't a repetition and has to be refused.
  const other = await ask('POST', '/channel-authorizations', {
    key: 'connect-01',
    body: { ...body, platform: 'kuaishou' },
  })
  expect(other.status).toBe(409)

  // The new account must really receive: a customer who writes to it shows up in the
  // conversations.
  order({ do: 'customer', text: '在吗', name: '新渠道的人', account: 'wechat_kf' })
  const { value } = await ask('GET', `/conversations?filter=all&limit=100&offset=0&q=${encodeURIComponent('新渠道')}`)
  expect(value.total).toBe(1)
})

test('credentials of an account are remembered nowhere', async () => {
  const form = { name: '企业号', app_key: 'k', app_secret: 'geheim-1', token: 'geheim-2', encoding_aes_key: 'geheim-3' }
  const body = { platform: 'wecom', mode: 'manual', form }
  expect((await ask('POST', '/channel-authorizations', { key: 'manual-01', body })).value.status).toBe('succeeded')
  // The three secrets share a prefix, so one search through the logged requests and the stored
  // accounts covers them.
  expect(JSON.stringify([local.cloud.requests, await accounts('wecom')])).not.toContain('geheim')
})

test('what a platform is asked for is held, unknown or failed by order, and has its effect once', async () => {
  const [account] = await accounts('douyin')
  const path = `/channels/${account?.id}/card-operations`
  const body = {
    operation: 'create',
    type: 'question_card',
    definition: { guide: '想了解什么？', questions: ['价格'] },
  }
  const make = async (key: string) => (await ask('POST', path, { key, body })).value?.status
  const query = async (key: string) => (await ask('POST', `${path}/${key}/query`)).value.status
  const cards = async () => (await ask('GET', `/channels/${account?.id}/cards?type=question_card`)).value.items.length
  // Later counts are compared with this one, so the test doesn't depend on how many cards the
  // cloud starts with.
  const before = await cards()

  order({ do: 'platform', as: 'unknown', kind: 'card' })
  expect(await make('card-0001')).toBe('unknown')
  expect((await ask('GET', path)).value.items).toMatchObject([{ key: 'card-0001' }])
  // A second operation on the account has to wait while the outcome of the first is unknown.
  expect((await ask('POST', path, { key: 'card-0002', body })).status).toBe(409)
  // The calls run from left to right: the query settles the operation, the repeated key reports
  // it, and the count shows that one card was made.
  expect([await query('card-0001'), await make('card-0001'), await cards()]).toEqual([
    'completed',
    'completed',
    before + 1,
  ])

  const held = order({ do: 'platform', as: 'hold' })
  expect([await make('card-0003'), await query('card-0003')]).toEqual(['processing', 'processing'])
  // Ordered before the hold ends, so the operation that was held meets the failure when it is
  // released.
  order({ do: 'platform', as: 'fail', message: '封面不合规' })
  held.end()
  expect((await ask('GET', `${path}/card-0003`)).value).toMatchObject({ status: 'failed', message: '封面不合规' })
  // Two more than at the start: card-0001 and card-0004. The failed card-0003 left none behind.
  expect([await make('card-0004'), await cards()]).toEqual(['completed', before + 2])
})
