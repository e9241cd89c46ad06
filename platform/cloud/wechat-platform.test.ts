/*
 * Tests the routes under `/v1/wechat-platform` against a local cloud whose jobs advance with a
 * clock that the tests move by `pass`, and whose failures they set up by `order`. The draft tests
 * bind an account first, then post drafts and read their states. `get` and `post` read the shared
 * `token` at each call, so assigning a new one changes who asks.
 */
import { beforeEach, expect, test } from 'vitest'
import { validAuthorizationResponse } from '#common/cloud/policies/wechat-platform-policy.ts'
import { sha256 } from './core/secrets.ts'
import { cloudForEachTest } from './fixture.ts'

const local = cloudForEachTest()
const { ask, pass, order } = local
let token: string

const get = async (path: string) => (await ask('GET', `/v1/wechat-platform${path}`, { token })).value
const post = (path: string, body?: object) => ask('POST', `/v1/wechat-platform${path}`, { token, body })

async function bind(): Promise<string> {
  const { id } = (await post('/authorizations')).value
  // The authorization is pending until time passes. After an ordered failure the answer has no
  // `accountId`, and the result is undefined.
  pass(10_000)
  return (await get(`/authorizations/${id}`)).accountId
}

const picture = 'data:image/png;base64,AAAA'
/**
 * The fixed `requestKey` makes repeated posts name the same draft; `more` comes last and so
 * replaces single fields.
 */
const draft = (accountId: string, more: object = {}) => ({
  accountId,
  articleId: 'a',
  revisionId: 'r',
  requestKey: 'k',
  intent: 'sync',
  title: '早上好',
  html: '<p>你好<img style="" src="image-b.png">',
  cover: 'image-a.png',
  images: { 'image-a.png': picture, 'image-b.png': picture },
  ...more,
})

beforeEach(() => {
  token = local.signIn()
})

test('an account is bound by itself, or its code expires, and can be let go', async () => {
  const answer = (await post('/authorizations')).value
  expect(validAuthorizationResponse(answer, local.cloud.origin)).toBe(true)
  expect(await get(`/authorizations/${answer.id}`)).toMatchObject({ status: 'pending' })
  pass(10_000)
  const { accountId } = await get(`/authorizations/${answer.id}`)
  const bound = { accountId, name: '禾田烘焙', officialState: 'authorized' }
  expect(await get('/accounts')).toEqual({ accounts: [bound] })

  order({ do: 'expire', id: accountId })
  expect(await get('/accounts')).toEqual({ accounts: [{ ...bound, officialState: 'withdrawn' }] })
  expect(await bind()).toBe(accountId)
  order({ do: 'fail-job', kind: 'wechat_authorization' })
  expect(await bind()).toBeUndefined()
  await ask('DELETE', `/v1/wechat-platform/accounts/${encodeURIComponent(accountId)}`, { token })
  expect(await get('/accounts')).toEqual({ accounts: [] })
})

test('a key makes one draft, which goes its way by the clock and can be looked at', async () => {
  const accountId = await bind()
  const { id, state } = (await post('/drafts', draft(accountId))).value
  const mine = (await post('/drafts', draft(accountId))).value.id
  expect([state, mine, id]).toEqual(['uploading', id, expect.stringMatching(/^[0-9a-f]{64}$/)])
  // The three steps add up to 1600, 3600 and 5600: one of two images is uploaded, then the draft
  // is verifying, then it has succeeded. A retry on the way or after success only reports the
  // state.
  pass(1600)
  expect(await get(`/drafts/${id}`)).toMatchObject({ state: 'uploading', uploadedImages: 1, totalImages: 2 })
  pass(2000)
  expect((await post(`/drafts/${id}/retry`)).value).toMatchObject({ state: 'verifying' })
  pass(2000)
  expect(await get(`/drafts/${id}`)).toMatchObject({ state: 'succeeded', accountName: '禾田烘焙' })
  expect((await post(`/drafts/${id}/retry`)).value).toMatchObject({ state: 'succeeded' })
  const page = await (await fetch(`${local.cloud.origin}/~drafts`)).text()
  expect(page.match(/<article>/g)).toHaveLength(1)
  expect(page).toContain(`你好<img style="" src="${picture}">`)

  token = local.signIn('13800138001')
  expect((await ask('GET', `/v1/wechat-platform/drafts/${id}`, { token })).status).toBe(404)
})

test('a draft ends as ordered, and one that failed can be tried again under its id', async () => {
  const accountId = await bind()
  const ends = ['conflict', 'missing', undefined]
  for (const code of ends) {
    order({ do: 'fail-job', kind: 'wechat_draft', code })
    // The key differs in each round, because a known key would return the earlier draft instead of
    // making one.
    const { id } = (await post('/drafts', draft(accountId, { requestKey: sha256(String(code)) }))).value
    pass(10_000)
    expect(await get(`/drafts/${id}`)).toMatchObject({ id, state: code ?? 'failed' })
    const retried = (await post(`/drafts/${id}/retry`)).value
    // Conflict and missing are final, so a retry changes nothing. A plain failure starts again at
    // uploading and then succeeds, as the order doesn't apply to the second attempt.
    expect(retried).toMatchObject({ id, state: code ?? 'uploading' })
    pass(10_000)
    expect(await get(`/drafts/${id}`)).toMatchObject({ state: code ?? 'succeeded' })
  }
})

// Each case spoils one field of an otherwise valid draft: an account that isn't bound, a vector
// graphic in the text, a cover that `images` doesn't hold.
test.each([
  [{ accountId: `wx${'0'.repeat(16)}:wx${'0'.repeat(16)}` }, '公众号授权已失效，请重新授权后同步'],
  [{ html: '<p><svg></svg>' }, '草稿不支持矢量图形'],
  [{ cover: 'image-c.png' }, '草稿缺少图片，请重新添加图片'],
])('a draft that the platform would refuse is refused: %o', async (more, detail) => {
  expect(await post('/drafts', draft(await bind(), more))).toEqual({ status: 422, value: { detail } })
})
