/*
 * Tests signing in by text message and by test key against a fake cloud, vault and clock. The
 * central rule is that a one-time code is spent once: the number of requests to the login route
 * tells whether a retry used the receipt in memory or asked the cloud again. Other cases pin down
 * the sentence that the user reads for each kind of bad answer, and that faulty input leads to no
 * request.
 */
import { describe, expect, test } from 'vitest'
import { idOf, receipt, setUp } from './fixture.ts'

const smsLogin = '/v1/auth/sms/login'
const input = { phone: '138 0000-0000', challenge_id: idOf('a'), code: '123456' }

describe('signing in by text message', () => {
  test('a commit that failed is repeated without spending the code again', async () => {
    const { auth, answers, disk, clock, count } = setUp()
    answers[smsLogin] = () => ({ body: receipt('first') })
    disk.broken = true
    await expect(auth.login(input)).rejects.toMatchObject({ code: 'AUTH_STORAGE_UNAVAILABLE' })
    // The failed commit has left the session as it began, without a new generation.
    expect(auth.snapshot()).toEqual({ generation: 0, user: null, reason: 'initial' })

    disk.broken = false
    clock.now += 10_000
    expect(await auth.login(input)).toEqual({ id: 'ann', phone_masked: '138****0000' })
    // The end counts from the cloud's answer, not from the retry: 1_000_000 + 3_600_000. Ten
    // seconds later 3590 seconds are left, and 1_010_000 + 3_590_000 gives the same end.
    expect(disk.record).toMatchObject({ refresh_token: 'first-refresh', expires_at: 4_600_000 })
    expect(count(smsLogin)).toBe(1)
    // Success has dropped the kept receipt, so the same input now counts as a new login and is
    // sent.
    await auth.login(input)
    expect(count(smsLogin)).toBe(2)
  })

  test('another code is another login, and a receipt does not outlive its time', async () => {
    const { auth, answers, disk, clock, count } = setUp()
    answers[smsLogin] = () => ({ body: receipt('first') })
    disk.broken = true
    await auth.login(input).catch(() => {})
    // Another code gives another binding, so the receipt of the first code is discarded.
    await auth.login({ ...input, code: '654321' }).catch(() => {})
    expect(count(smsLogin)).toBe(2)
    disk.broken = false
    // Exactly the lifetime of the receipt: the last moment itself already counts as expired.
    clock.now += 3_600_000
    await expect(auth.login({ ...input, code: '654321' })).rejects.toMatchObject({
      code: 'AUTH_STORAGE_UNAVAILABLE',
      message: '登录未完成，请重新获取验证码。',
    })
    expect(count(smsLogin)).toBe(2)
  })

  test('nothing is spent while the vault cannot store', async () => {
    const { auth, answers, vault, sent } = setUp()
    answers[smsLogin] = () => ({ body: receipt('first') })
    vault.prepare = async () => {
      throw new Error('locked')
    }
    await expect(auth.login(input)).rejects.toMatchObject({ code: 'AUTH_UNAVAILABLE', status: 503 })
    // Storage is prepared before the code is sent, so the code can still be used later.
    expect(sent).toEqual([])
  })

  test.each([
    [{ status: 400, body: { detail: '登录已失效，请重新登录' } }, '登录验证失败：登录已失效，请重新登录'],
    [{ status: 422, body: { detail: [{ loc: 'phone' }] } }, '登录验证失败：输入信息有误，请检查后重试'],
    [{ status: 400, body: { detail: 'Traceback' } }, '登录验证失败：服务暂不可用，请稍后重试'],
    [{ status: 429, text: 'slow down' }, '登录验证失败：请求过于频繁，请稍后再试'],
    [{ status: 502, text: '<html>' }, '登录验证失败：服务暂不可用，请稍后重试'],
    [{ status: 200, text: '<html>' }, '登录验证服务响应异常，请稍后重试'],
    [{ status: 200, body: { ...receipt('x'), user: { id: 'ann' } } }, '登录响应无效，请重试'],
  ])('%j reads "%s"', async (answer, message) => {
    const { auth, answers } = setUp()
    // Only listed sentences of the service reach the user, which is why 'Traceback' is replaced. A
    // 429 or 502 is read by its status even when its text isn't JSON.
    answers[smsLogin] = () => answer
    await expect(auth.login(input)).rejects.toThrow(message)
  })

  test('input is checked before anything is sent', async () => {
    const { auth, sent } = setUp()
    for (const phone of [undefined, '12345', '+', '1380000000a', ' 13800000000'])
      await expect(auth.sendSms({ phone })).rejects.toThrow('请输入有效的手机号')
    // The second code consists of full-width digits, which look right but aren't ASCII.
    for (const wrong of [{ code: '12345' }, { code: '１２３４５６' }, { challenge_id: 'A'.repeat(32) }])
      await expect(auth.login({ ...input, ...wrong })).rejects.toThrow('请输入收到的六位验证码')
    expect(sent).toEqual([])
  })

  test('a challenge goes back whole, a broken one fails', async () => {
    const { auth, answers } = setUp()
    // `more` is a field that the check doesn't know: the answer is passed on as it came. A
    // `retry_after` of 0 is still valid.
    const challenge = { challenge_id: idOf('b'), expires_in: 300, retry_after: 0, more: 1 }
    answers['/v1/auth/sms/send'] = () => ({ body: challenge })
    expect(await auth.sendSms(input)).toEqual(challenge)
    answers['/v1/auth/sms/send'] = () => ({ body: { ...challenge, retry_after: -1 } })
    await expect(auth.sendSms(input)).rejects.toThrow('验证码发送服务响应异常，请稍后重试')
  })
})

test('signing in with a test key: the key goes in a header, a refusal reads as unavailable', async () => {
  const { auth, answers, sent } = setUp()
  const key = 'k'.repeat(43)
  const refusal = { code: 'AUTH_TEST_LOGIN_UNAVAILABLE', message: '快捷登录暂不可用，请使用验证码登录' }
  // With 44 characters the key is refused locally. The route has no answer yet, so a request would
  // have failed with 503 instead of 403.
  await expect(auth.testLogin(input, `${key}k`)).rejects.toMatchObject({ ...refusal, status: 403 })
  answers['/v1/auth/test-login'] = () => ({ status: 404 })
  await expect(auth.testLogin(input, key)).rejects.toMatchObject({ ...refusal, status: 404 })
  // Overload says nothing about the key, so 429 keeps its general code.
  answers['/v1/auth/test-login'] = () => ({ status: 429 })
  await expect(auth.testLogin(input, key)).rejects.toMatchObject({ code: 'AUTH_REQUEST_FAILED', status: 429 })
  answers['/v1/auth/test-login'] = () => ({ body: receipt('test') })
  expect(await auth.testLogin(input, key)).toMatchObject({ id: 'ann' })
  expect(sent.at(-1)).toMatchObject({ body: { phone: input.phone }, token: null })
  expect(sent.at(-1)?.headers.get('X-Morvia-Test-Key')).toBe(key)
})
