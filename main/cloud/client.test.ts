/*
 * Drives a whole cloud client against scripted answers, covering its origin, the account behind a
 * request, failure envelopes, time limits, shutdown and the addresses that answers may contain.
 * `setUp` takes the answers in the order of the sends, as responses, errors or functions that run
 * at the time of the send, and gives back the client, its account and the list `sent`. The
 * constants at the top are a request and the exact envelopes that several tests share.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { NO_SUCH_SERVICE } from '#common/cloud/exchange.ts'
import { Failure } from '#common/failure.ts'
import { id, json, otherId, page, setUp } from './fixture.ts'
import { createCloudClient } from './index.ts'

const jobs = { method: 'GET', path: `/v1/jobs/${id}` }
const changed = {
  cloudError: { status: 401, code: 'AUTH_SESSION_CHANGED', message: '登录账号已变化，请在当前账号重新操作' },
}
const expired = { cloudError: { status: 401, code: 'AUTH_SESSION_EXPIRED', message: '登录已失效，请重新登录' } }

test.each([
  ['', '', 'https://api.morvia.example'],
  ['https://api-cn.morvia.example:443', '', 'https://api-cn.morvia.example'],
  ['http://127.0.0.1:8080', '1', 'http://127.0.0.1:8080'],
  ['http://127.0.0.1:8080', '', null],
  ['http://localhost:8080', '1', null],
  ['http://api.morvia.example', '1', null],
  ['https://api.morvia.example/v1', '', null],
  ['https://api.morvia.example/?a=1', '', null],
  ['https://user@api.morvia.example', '', null],
  ['https://api.morvia.example:8443', '', null],
  ['https://elsewhere.example', '', null],
  ['nowhere', '', null],
])('API origin %s, development %s: %s', (origin, development, accepted) => {
  const create = () =>
    createCloudClient({ environment: { DOVREL_API_ORIGIN: origin, DOVREL_DEVELOPMENT: development } })
  if (accepted) expect(create().origin).toBe(accepted)
  else expect(create).toThrow('云端地址配置无效')
})

describe('the account of a request', () => {
  test('a JSON 401 refreshes the token once and sends the same request again', async () => {
    const { client, sent } = setUp([json({}, 401), json({ id })])
    const order = { method: 'POST', path: '/v1/jobs', body: { kind: 'video' }, idempotencyKey: 'key-12345' }
    expect(await client.request(order)).toEqual({ id })
    expect(sent.map(({ token }) => token)).toEqual(['Bearer token-1', 'Bearer token-2'])
    for (const { headers, init } of sent) {
      expect(headers.get('idempotency-key')).toBe('key-12345')
      expect(init).toMatchObject({ method: 'POST', body: '{"kind":"video"}', redirect: 'error' })
    }
  })

  test('a second JSON 401 ends the session', async () => {
    const { client, account } = setUp([json({}, 401), json({}, 401)])
    expect(await client.request(jobs)).toEqual(expired)
    expect(account.snapshot()).toMatchObject({ user: null, reason: 'expired' })
  })

  // A body that isn't JSON turns the 401 into a 502 while it is read, so neither the refresh nor
  // the end of the session is reached.
  test("a gateway's 401 page leaves the session alone", async () => {
    const { client, account, sent } = setUp([page(401)])
    expect(await client.request(jobs)).toMatchObject({ cloudError: { status: 502 } })
    expect(sent).toHaveLength(1)
    expect(account.snapshot().generation).toBe(1)
  })

  test('an answer is never handed to the next account', async () => {
    // The account changes while the request is under way, so the check on arrival rejects the
    // answer before its body is read.
    const late = setUp([
      () => {
        late.signIn(otherId)
        return json({ id })
      },
    ])
    expect(await late.client.request(jobs)).toEqual(changed)

    const refused = setUp([
      () => {
        // Here the change comes after the body is read. The URL is refused as well, but the check
        // in `finally` replaces that error, so the caller learns of the account change. Signing in
        // `id` again suffices, as a session is told apart by its generation and not only by its
        // user.
        const answer = json({ url: 'https://elsewhere.example' })
        const read = answer.json.bind(answer)
        return Object.assign(answer, { json: () => read().finally(() => refused.signIn(id)) })
      },
    ])
    expect(await refused.client.request(jobs)).toEqual(changed)
  })

  test('work of an earlier session is not sent', async () => {
    const { client, sent } = setUp()
    // The current session is `id` with generation 1: the first call differs in the owner alone,
    // the second in the generation alone.
    expect(await client.request(jobs, { ownerId: otherId, generation: 1 })).toEqual(changed)
    expect(await client.request(jobs, { ownerId: id, generation: 0 })).toEqual(changed)
    expect(sent).toEqual([])
  })

  test('a sign-in that cannot be confirmed is an envelope, a broken credential store a failure', async () => {
    const { client, account } = setUp()
    // The status 409 leaves as `Math.max(502, 409)`, which is 502. The storage code below isn't in
    // the `unconfirmed` list, so that failure is rethrown.
    account.credentials = async () => {
      throw new Failure('…', { code: 'AUTH_STATE_CHANGING', status: 409 })
    }
    expect(await client.request(jobs)).toEqual({
      cloudError: { status: 502, code: 'AUTH_STATE_CHANGING', message: '暂时无法确认登录状态，请重试' },
    })
    account.credentials = async () => {
      throw new Failure('无法保存登录状态', { code: 'AUTH_STORAGE_UNAVAILABLE', status: 503 })
    }
    await expect(client.request(jobs)).rejects.toThrow('无法保存登录状态')
  })

  test('before the account session exists, only a development run has a token', async () => {
    const tokens: (string | null)[] = []
    const fetcher: typeof fetch = async (_, init) => {
      tokens.push(new Headers(init?.headers).get('authorization'))
      return json({ id })
    }
    const environment = { DOVREL_API_TOKEN: 'secret' }
    // Refused before any send: `tokens` holds one entry at the end, from the development client.
    expect(await createCloudClient({ environment, fetcher }).request(jobs)).toEqual(expired)
    const development = { ...environment, DOVREL_DEVELOPMENT: '1' }
    expect(await createCloudClient({ environment: development, fetcher }).request(jobs)).toEqual({ id })
    expect(tokens).toEqual(['Bearer secret'])
  })
})

const usual = '请求失败，请检查输入后重试'
// What decides is the body: a JSON `detail` lets the cloud's own status through, as in the two 404
// rows with a text or a `TEXT_REQUEST_` code, while a 404 without one becomes 502 with
// `NO_SUCH_SERVICE`. `PORTRAIT_PREP_REQUIRED` keeps its code with 422 but not with 400, and
// `AUTH_SESSION_CHANGED` loses it, so that a 403 can't pass for a change of account.
test.each([
  [page(503), 503, '云端服务维护中，请稍后重试'],
  [page(404), 502, '请求接口尚未发布，请稍后重试', NO_SUCH_SERVICE],
  [page(500), 500, '云端服务暂不可用，请核对原请求结果'],
  [page(200), 502, '云端返回格式无效，请核对原请求结果'],
  [new Error('connection lost'), 503, '云端连接中断，请核对原请求结果'],
  [json({ message: 'no Route matched' }, 404), 502, usual, NO_SUCH_SERVICE],
  [json({ message: 'Forbidden' }, 403), 502, usual],
  [json({ detail: '会员已到期' }, 403), 403, '会员已到期'],
  [json({ detail: '任务不存在' }, 404), 404, '任务不存在'],
  [json({ detail: '余额不足' }, 402), 402, '余额不足'],
  [json({ detail: [{ msg: 'field required' }] }, 422), 422, usual],
  [json({ detail: { code: 'PORTRAIT_PREP_REQUIRED' } }, 422), 422, '请先完成本地人像美化', 'PORTRAIT_PREP_REQUIRED'],
  [json({ detail: { code: 'PORTRAIT_PREP_REQUIRED' } }, 400), 400, '请先完成本地人像美化'],
  [json({ detail: { code: 'TEXT_REQUEST_NOT_FOUND', message: 'gone' } }, 404), 404, usual, 'TEXT_REQUEST_NOT_FOUND'],
  [json({ detail: { code: 'AUTH_SESSION_CHANGED' } }, 403), 403, usual],
])('failed answer %#', async (answer, status, message, code?: string) => {
  const { client } = setUp([answer])
  expect(await client.request(jobs)).toEqual({ cloudError: code ? { status, message, code } : { status, message } })
})

test('each send has the whole time of its path, and that of its body on a slow line', async () => {
  const limit = vi.spyOn(AbortSignal, 'timeout')
  const { client, sent } = setUp([json({}, 401), json({ id })])
  const body = { brief: 'x'.repeat(64_000) }
  await client.request({ method: 'POST', path: '/v1/posters/plans', body, idempotencyKey: 'key-12345' })
  // The second send gets the full 300,500 ms again, not what the first one left.
  expect(limit.mock.calls).toEqual([[300_500], [300_500]])
  expect(sent.map(({ init }) => init.signal)).toEqual(limit.mock.results.map(({ value }) => value))
  limit.mockRestore()
})

test('the program’s end waits for the last changes, but neither for long work nor for ever', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let arrive = () => {}
  const arrival = new Promise<Response>(resolve => {
    arrive = () => resolve(json({ id }))
  })
  const never = () => new Promise<Response>(() => {})
  // Answered in order: the read and the copy generation never finish, the first rename waits for
  // `arrive`, the second never finishes.
  const { client } = setUp([never, never, () => arrival, never])
  void client.request(jobs)
  void client.request({ method: 'POST', path: '/v1/copy/generate', body: {}, idempotencyKey: 'key-12345' })
  // Resolves with both requests still open and the fake clock standing still, so it can't rest on
  // a timer.
  await client.whenIdle()

  const name = '周末'.repeat(100)
  const rename = { method: 'PUT', path: `/v1/creation/projects/${id}`, body: { expected_version: 1, name } }
  void client.request(rename)
  const idle = vi.fn()
  const resting = client.whenIdle().then(idle)
  // The rename is waited for: at 2,900 ms `whenIdle` is still pending, and then the answer ends
  // the wait.
  await vi.advanceTimersByTimeAsync(2900)
  expect(idle).not.toHaveBeenCalled()
  arrive()
  await resting

  // What hangs longer than that already isn't waited for again.
  void client.request(rename)
  await vi.advanceTimersByTimeAsync(3000)
  await client.whenIdle()
})

test('the template catalogue is asked in its present form; 204 has no value', async () => {
  // The body must be null, as `Response` refuses one with status 204.
  const { client, sent } = setUp([new Response(null, { status: 204 })])
  expect(await client.request({ method: 'GET', path: '/v1/packaging-templates' })).toBeUndefined()
  expect(sent[0]?.headers.get('x-morvia-template-standard')).toBe('1')
})

describe('addresses in answers', () => {
  const media = 'https://media.morvia.example'
  const signature = 'c'.repeat(64)
  const transcription = { method: 'GET', path: `/v1/copy/transcriptions/${id}` }
  const authorization = { method: 'POST', path: '/v1/wechat-platform/authorizations' }
  const sharing = { method: 'GET', path: `/v1/private-customer/customers/${id}/shares/requests/request-1` }
  // Varies only the host of the callback inside `redirect_uri`, so the accepted and the refused
  // case differ in nothing else.
  const authorized = (host: string) => {
    const back = encodeURIComponent(`https://${host}/v1/wechat-platform/callback?state=${'s'.repeat(20)}`)
    const query = `component_appid=wx${'1'.repeat(16)}&pre_auth_code=code&auth_type=1&redirect_uri=${back}`
    const url = `https://mp.weixin.qq.com/cgi-bin/componentloginpage?${query}`
    return { id, status: 'pending', expiresAt: 1, url }
  }

  // Which rule applies depends on the request path. Media URLs may carry a query, since only
  // origin and path are compared; a null or absent `url` passes; and a share link passes although
  // it lies on no media origin.
  test.each([
    [jobs, { url: `${media}/assets/${id}.mp3?any=1` }],
    [jobs, { url: `https://morvia-store.objects.example/artifacts/voice-sources/${id}` }],
    [jobs, { url: null }],
    [transcription, { url: 'https://v.douyin.com/abcd_1/' }],
    [transcription, { url: `https://www.douyin.com/video/${'1'.repeat(10)}` }],
    [transcription, { text: '…' }],
    [authorization, authorized('api.morvia.example')],
    [sharing, { url: 'https://api.morvia.example/chat-history/token' }],
  ])('%o may answer %o', async (request, answer) => {
    expect(await setUp([json(answer)]).client.request(request)).toEqual(answer)
  })

  test('a signed path becomes an address on the API origin', async () => {
    const path = `/media/${id}?until=1&signature=${signature}`
    const { client } = setUp([json({ path, url: 'https://elsewhere.example' })])
    expect(await client.request(jobs)).toEqual({ path, url: `https://api.morvia.example${path}` })
  })

  // The signed form must match to its end, so one more parameter or an upper-case signature fails.
  // The third row shows that a bad `/media/` path isn't rescued by a good `url`. Extensions depend
  // on the folder: `.mp3` is accepted under `/assets/` but not under `/artifacts/`.
  test.each([
    [jobs, { path: `/media/${id}?until=1&signature=${signature}&more=1` }, '下载地址无效'],
    [jobs, { path: `/media/${id}?until=1&signature=${signature.toUpperCase()}` }, '下载地址无效'],
    [jobs, { path: `/media/${id}?until=1`, url: `${media}/assets/${id}` }, '下载地址无效'],
    [jobs, { url: `https://api.morvia.example/assets/${id}` }, '下载地址无效'],
    [jobs, { url: `https://user@media.morvia.example/assets/${id}` }, '下载地址无效'],
    [jobs, { url: `${media}/assets/${id}.gif` }, '下载地址无效'],
    [jobs, { url: `${media}/artifacts/${id}.mp3` }, '下载地址无效'],
    [jobs, { url: 'nowhere' }, '下载地址无效'],
    [transcription, { url: 'https://v.douyin.com/abcd_1' }, '作品链接无效'],
    [transcription, { url: `${media}/assets/${id}` }, '作品链接无效'],
    [authorization, authorized('elsewhere.example'), '微信授权地址无效'],
  ])('%o may not answer %o', async (request, answer, refusal) => {
    await expect(setUp([json(answer)]).client.request(request)).rejects.toThrow(refusal)
  })
})
