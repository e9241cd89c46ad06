import { expect, test } from 'vitest'
import type {
  ChannelAccount,
  ChannelAuthorization,
  ChannelAuthorizationMode,
  ChannelContract,
} from '#common/channels/accounts.ts'
import { type ConsoleCall, CustomerRequestError } from '#ui/console/shared/requests/request.ts'
import { createAuthorization, formTrouble, foundAccounts, reusableAccounts } from './authorization.ts'

const typed = { app_id: 'wx81', app_secret: '  s3cret ' }
const contract = (id: ChannelContract['id'], mode: ChannelAuthorizationMode, configured = true): ChannelContract => ({
  id,
  name: id,
  description: '',
  modes: [mode],
  scan_provinces: [],
  configured,
  revoke_configured: true,
})
const shop = contract('wechat_shop', 'shop')
const douyin = contract('douyin', 'oauth')
const answer = (status: string, more: Partial<ChannelAuthorization> = {}) => ({ status, message: '', ...more })

/** The answers in order. A number is an error with this status. */
function trial(...answers: (ChannelAuthorization | number)[]) {
  const sent: { request: string; body?: unknown; key?: string }[] = []
  const happened: string[] = []
  let scope = 'one'
  let keys = 0
  const authorization = createAuthorization({
    request: (async (method: string, path: string, body?: unknown, key?: string) => {
      sent.push({ request: `${method} ${path}`, body: structuredClone(body), key })
      const next = answers.shift() ?? 0
      if (typeof next === 'number') throw new CustomerRequestError(`失败 ${next}`, next)
      return next
    }) as ConsoleCall,
    openPage: async entry => void happened.push(`page ${Object.values(entry)}`),
    scope: () => scope,
    newKey: () => `key-${++keys}`,
    onConnected: () => happened.push('connected'),
    onRefuse: trouble => happened.push(trouble),
  })
  return {
    authorization,
    sent,
    happened,
    state: authorization.store.read,
    move: () => {
      scope = 'other'
    },
  }
}

test('a page of the platform is opened once, and the answer to a query brings the account', async () => {
  const waiting = answer('pending', { authorization_url: 'https://platform.example' })
  const { authorization, sent, happened, state } = trial(waiting, waiting, answer('querying'), answer('succeeded'))
  await authorization.start('oauth', douyin)
  await authorization.start('oauth', douyin)
  await authorization.query()
  expect(state().answer?.status).toBe('querying')
  expect(happened).toEqual(['page key-1'])
  await authorization.query()
  expect(happened).toEqual(['page key-1', 'connected'])
  expect(sent.map(({ request }) => request)).toEqual([
    'POST /channel-authorizations',
    'GET /channel-authorizations/key-1',
    'POST /channel-authorizations/key-1/query',
    'GET /channel-authorizations/key-1',
  ])
})

test.each([
  // Status, whether the platform is configured, whether the request can still be looked up.
  [400, true, false],
  [404, true, false],
  [422, true, false],
  [409, false, false],
  [409, true, true],
  [408, true, true],
  [429, true, true],
  [0, true, true],
  [502, true, true],
])('a request refused with %i (set up: %s) stays open: %s', async (status, configured, isOpen) => {
  const { authorization, sent, state } = trial(status, answer('succeeded'))
  const platform = { ...shop, configured }
  await authorization.start('shop', platform)
  authorization.type(typed)
  await authorization.submit(platform)
  expect(state()).toMatchObject({ unknown: isOpen, form: isOpen ? {} : typed, busy: false })
  // Only a request that was definitely refused is replaced by a new one.
  await authorization.submit(platform)
  expect(sent.map(({ key }) => key)).toEqual(isOpen ? ['key-1'] : ['key-1', 'key-2'])
})

test('a request that never arrived gives the form back as it was typed, and is sent under a new key', async () => {
  const { authorization, sent, state } = trial(0, 404, answer('succeeded'))
  await authorization.start('shop', shop)
  authorization.type(typed)
  await authorization.submit(shop)
  await authorization.query()
  expect(state()).toMatchObject({ form: typed, pending: null, unknown: false, error: '原授权请求尚未创建，请重新提交' })
  await authorization.submit(shop)
  expect(sent.at(-1)).toMatchObject({ body: { platform: 'wechat_shop', mode: 'shop', form: typed }, key: 'key-2' })
  expect(JSON.stringify(state())).not.toContain('s3cret')
})

test('a form that is given back stands where it was typed, from wherever it was asked about', async () => {
  const wecom = { ...contract('wecom', 'manual'), modes: ['scan', 'manual'] as const }
  const { authorization, state } = trial(0, 404)
  await authorization.start('manual', wecom)
  const form = { name: '小满', app_key: 'k', app_secret: 's', token: 't', encoding_aes_key: 'a' }
  authorization.type(form)
  await authorization.submit(wecom)
  authorization.close()
  await authorization.start('scan', wecom)
  await authorization.query()
  expect(state()).toMatchObject({ mode: 'manual', form })
})

test('an answer for another enterprise is dropped', async () => {
  const { authorization, happened, state, move } = trial(answer('succeeded'))
  const start = authorization.start('oauth', douyin)
  move()
  await start
  expect([state().answer, happened]).toEqual([null, []])
})

test.each([
  ['socks5://user:pass@10.0.0.1:1080', ''],
  ['socks5://proxy.example:1080/', ''],
  ['', ''],
  ['http://10.0.0.1:1080', '自建IP仅支持有效的SOCKS5地址'],
  ['socks5://10.0.0.1', '自建IP仅支持有效的SOCKS5地址'],
  ['socks5://10.0.0.1:1080/path', '自建IP仅支持有效的SOCKS5地址'],
  ['socks5://10.0.0.1:1080?', '自建IP仅支持有效的SOCKS5地址'],
  ['10.0.0.1:1080', '自建IP仅支持有效的SOCKS5地址'],
])('the address "%s" as a proxy', (proxy, trouble) => {
  expect(formTrouble('device', { province: '河北省', city: '', device_id: '', proxy })).toBe(trouble)
})

test('the account that gets connected stays on the screen while another is searched for', () => {
  const accounts = [
    ['a', '小满的烤箱', 'wx_video', 'authorized'],
    ['b', '小满亲子课', 'wx_video', 'authorized'],
    ['c', '小满旧号', 'wx_video', 'revoked'],
    ['d', '小满', 'wechat_personal', 'authorized'],
  ].map(([id, name, platform, status]) => ({ id, name, status, data: { platform } }) as ChannelAccount)
  const offered = reusableAccounts(accounts, 'wechat_personal')
  const found = (words: string, picked = '') => foundAccounts(offered, words, picked).map(({ id }) => id)
  expect([found(''), found('亲子'), found('亲子', 'a'), found('没有', 'a')]).toEqual([
    ['a', 'b'],
    ['b'],
    ['a', 'b'],
    ['a'],
  ])
})
