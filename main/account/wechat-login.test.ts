/*
 * Drives the sign-in through its actions, against an account session whose cloud answers by path
 * and whose requests are recorded in `sent`. Where two calls must overlap, a held answer keeps the
 * first one waiting: `asked` tells that its request is out, and `give` lets it go on once the
 * second call has done its part. The checks then turn on the order of the paths, the tokens sent
 * along, and what session and disk hold afterwards.
 */
import { describe, expect, test } from 'vitest'
import { heldAnswer, idOf, receipt, setUp } from './fixture.ts'

const route = (step: string) => `/v1/public/wechat-login/${step}`
const waiting = { status: 'waiting', expires_in: 120, image: 'data:image/png;base64,AAAA' }
const stale = { code: 'AUTH_SESSION_CHANGED', message: '本次微信登录已变化，请重试' }
const bind = { action: 'bind', phone: '13800000000', challenge_id: idOf('a'), code: '123456' }

const bodyOf = (request?: { body: unknown }) => (request?.body ?? {}) as Record<string, string>

/**
 * Answers the steps of an attempt that is still waiting for its scan. The extra `secret` field
 * must not reach the page, which the exact comparisons with `waiting` prove. `bind` has no answer
 * here; its test adds one.
 */
function withAttempt() {
  const all = setUp()
  for (const step of ['start', 'status']) all.answers[route(step)] = () => ({ body: { ...waiting, secret: 1 } })
  for (const step of ['ack', 'cancel']) all.answers[route(step)] = () => ({})
  all.answers['/v1/auth/logout'] = () => ({})
  all.answers[route('exchange')] = () => ({ body: receipt('wechat') })
  const ask = (action: string) => all.auth.wechatLogin({ action })
  return {
    ...all,
    ask,
    // Changes the answer for later polls only; the attempt itself learns of it at the next
    // `status`.
    complete: () => (all.answers[route('status')] = () => ({ body: { ...waiting, status: 'complete' } })),
  }
}

describe('signing in with WeChat', () => {
  test('a confirmed code is exchanged, stored and acknowledged; the page sees no secret', async () => {
    const { auth, ask, complete, sent, disk } = withAttempt()
    expect(await ask('start')).toEqual(waiting)
    expect(await ask('status')).toEqual(waiting)
    complete()
    expect(await ask('status')).toEqual({ status: 'complete', session: auth.snapshot() })
    expect(auth.snapshot()).toMatchObject({ user: { id: 'ann' }, reason: 'login' })
    expect(disk.record).toMatchObject({ refresh_token: 'wechat-refresh' })
    expect(sent.map(({ path }) => path)).toEqual(['start', 'status', 'status', 'exchange', 'ack'].map(route))
    const { id, proof } = bodyOf(sent[0])
    // 16 random bytes make 32 hex digits; 32 bytes make 43 base64url characters without padding.
    expect([id, proof]).toEqual([expect.stringMatching(/^[0-9a-f]{32}$/), expect.stringMatching(/^[\w-]{43}$/)])
    expect(sent.at(-1)?.body).toEqual({ id, proof })
    expect(await ask('cancel')).toEqual({ status: 'cancelled' })
    // The finished attempt is no longer active, so the cancel sends no sixth request.
    expect(sent).toHaveLength(5)
  })

  test('a phone number is bound with its code', async () => {
    const { auth, ask, answers, sent } = withAttempt()
    await ask('start')
    // Refused before any request because the second digit must be 3 to 9; the attempt stays usable
    // for the next call.
    await expect(auth.wechatLogin({ ...bind, phone: '12800000000' })).rejects.toThrow('请输入手机号和六位验证码')
    answers[route('bind')] = () => ({ body: receipt('bound') })
    expect(await auth.wechatLogin(bind)).toMatchObject({ status: 'complete', session: { user: { id: 'ann' } } })
    const { action: _, ...fields } = bind
    expect(sent.find(({ path }) => path === route('bind'))?.body).toMatchObject(fields)
  })

  test('a new start cancels the attempt before it and makes its late answers void', async () => {
    const { ask, answers, sent } = withAttempt()
    await ask('start')
    const late = heldAnswer()
    answers[route('status')] = late.answer
    const poll = ask('status')
    // The poll must be on its way before the second start, or it would be refused without having
    // sent anything.
    await late.asked
    await ask('start')
    late.give({ body: { ...waiting, status: 'complete' } })
    await expect(poll).rejects.toMatchObject(stale)
    expect(sent.map(({ path }) => path)).toEqual(['start', 'status', 'cancel', 'start'].map(route))
    // The cancel names the first attempt, although the second one is already active by then.
    expect(sent[2]?.body).toMatchObject({ id: bodyOf(sent[0]).id })
  })

  test('another sign-in makes the attempt stale', async () => {
    const { ask, signIn, count } = withAttempt()
    await ask('start')
    await signIn()
    await expect(ask('status')).rejects.toMatchObject(stale)
    // The session generation is compared before the request, so the cloud is not even asked.
    expect(count(route('status'))).toBe(0)
  })

  test('a session that arrives for a cancelled attempt is revoked', async () => {
    const { auth, ask, complete, answers, sent } = withAttempt()
    await ask('start')
    complete()
    const late = heldAnswer()
    answers[route('exchange')] = late.answer
    const poll = ask('status')
    await late.asked
    // The receipt has not arrived yet, so this cancel has nothing to revoke; the waiting exchange
    // must do it when its answer comes.
    expect(await ask('cancel')).toEqual({ status: 'cancelled' })
    late.give({ body: receipt('wechat') })
    await expect(poll).rejects.toMatchObject(stale)
    expect(sent.at(-1)).toMatchObject({ path: '/v1/auth/logout', token: 'wechat-refresh' })
    expect(auth.snapshot().user).toBeNull()
  })

  test('a commit that failed is repeated with the same receipt; cancelling instead revokes it', async () => {
    const { ask, complete, disk, count, sent } = withAttempt()
    await ask('start')
    complete()
    disk.broken = true
    await expect(ask('status')).rejects.toMatchObject({ code: 'AUTH_STORAGE_UNAVAILABLE' })
    disk.broken = false
    expect(await ask('status')).toMatchObject({ status: 'complete' })
    // The second `status` found the held receipt and went straight to the commit, without another
    // exchange.
    expect(count(route('exchange'))).toBe(1)

    await ask('start')
    disk.broken = true
    await ask('status').catch(() => {})
    await ask('cancel')
    // The receipt is revoked first, then the attempt is cancelled.
    expect(sent.slice(-2).map(({ path }) => path)).toEqual(['/v1/auth/logout', route('cancel')])
  })

  test('a cancel during the commit changes nothing', async () => {
    const { auth, ask, complete, vault } = withAttempt()
    await ask('start')
    complete()
    const { save } = vault
    let cancelled: Promise<unknown> | undefined
    vault.save = async record => {
      cancelled = ask('cancel')
      // Waiting here proves that the cancel does not itself wait for the commit; otherwise both
      // would hang.
      await cancelled
      await save(record)
    }
    expect(await ask('status')).toMatchObject({ status: 'complete' })
    expect(await cancelled).toEqual({ status: 'creating' })
    expect(await auth.token()).toBe('wechat-access')
  })

  test('tokens flow while the acknowledgement is still on its way', async () => {
    const { auth, ask, complete, answers } = withAttempt()
    await ask('start')
    complete()
    // This answer is never given, so a sign-in that waited for it would not end.
    answers[route('ack')] = heldAnswer().answer
    await ask('status')
    expect(await auth.token()).toBe('wechat-access')
  })

  // One fault each: an unknown status, a negative lifetime, a wrong picture type, and a picture
  // one character too long. The prefix has 22 characters, so the last URL comes to 300,001.
  test.each([
    { ...waiting, status: 'done' },
    { ...waiting, expires_in: -1 },
    { ...waiting, image: 'data:image/jpeg;base64,AAAA' },
    { ...waiting, image: `data:image/png;base64,${'A'.repeat(300_001 - 22)}` },
  ])('a strange state is refused', async body => {
    const { ask, answers } = withAttempt()
    answers[route('start')] = () => ({ body })
    await expect(ask('start')).rejects.toThrow('微信登录响应异常，请重试')
  })
})
