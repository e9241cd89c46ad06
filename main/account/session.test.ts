/*
 * Drives an account session against scripted cloud answers, a movable clock and a vault, and
 * compares four traces of each step: the result of the call, the stored record, the announced
 * changes and the requests sent. Answers are set per request path, and one can be held back so
 * that two operations overlap at a chosen point. The generation in the expectations counts
 * announcements: a sign-in, a stored session whose user becomes known and the end of a session
 * each add one, while renewing the tokens of a known user adds none.
 */
import { describe, expect, test } from 'vitest'
import { heldAnswer, receipt, setUp } from './fixture.ts'

const refresh = '/v1/auth/refresh'
const me = '/v1/me'
const ann = { id: 'ann', phone_masked: '138****0000' }
/**
 * Already at its end when a test starts: the clock begins at 1_000_000, as a fresh receipt of 3600
 * seconds is stored with 4_600_000. The first call for credentials therefore has to refresh.
 */
const old = { refresh_token: 'old-refresh', access_token: 'old-access', expires_at: 1_000_000 }
/**
 * Has 8000 seconds left at the start, far above the 30 that force a renewal, so its access token
 * is handed out as it is.
 */
const lasting = { ...old, expires_at: 9_000_000 }
const changed = { code: 'AUTH_SESSION_CHANGED', status: 401, message: '登录账号已变化，请在当前账号重新操作' }

describe('access tokens', () => {
  test('are renewed when at most 30 seconds are left', async () => {
    const { auth, answers, clock, signIn } = setUp()
    await signIn()
    answers[refresh] = () => ({ body: receipt('second') })
    // Leaves 30_001 ms, which is still more than the limit of 30_000. One millisecond later
    // exactly 30_000 are left, and the comparison is a strict "greater than", so the token is
    // renewed.
    clock.now += 3_600_000 - 30_001
    expect(await auth.token()).toBe('first-access')
    clock.now += 1
    expect(await auth.token()).toBe('second-access')
  })

  test('many callers, forced ones too, share one refresh, which is announced once', async () => {
    const { auth, answers, disk, changes, sent } = setUp({ stored: old })
    answers[refresh] = () => ({ body: receipt('new') })
    // The first caller to get past loading puts its promise into `refreshing`, and the others join
    // it whether forced or not. The commit announces "restored" before it builds the receipt, so
    // all three already carry generation 1.
    const all = await Promise.all([auth.credentials(), auth.credentials(true), auth.credentials()])
    expect(all).toEqual(Array(3).fill({ token: 'new-access', generation: 1 }))
    expect(sent.map(({ body }) => body)).toEqual([{ refresh_token: 'old-refresh' }])
    expect(disk.record).toEqual({ refresh_token: 'new-refresh', access_token: 'new-access', expires_at: 4_600_000 })
    // This refresh renews a session whose user is known by now, so it commits without an
    // announcement and the list of changes stays at one.
    await auth.credentials(true)
    expect(changes).toEqual([{ generation: 1, user: ann, reason: 'restored' }])
  })

  test('a refused refresh ends the session; any other failure keeps it', async () => {
    const { auth, answers, disk } = setUp({ stored: old })
    // None of these may count as a refusal: a 401 without a proper answer body can come from
    // something in between, and a receipt with no lifetime is rejected before the commit reaches
    // the vault.
    const failures = [
      [{ status: 503 }, 'AUTH_REQUEST_FAILED', '登录恢复失败：服务暂不可用，请稍后重试'],
      [{ status: 401, text: '<html>' }, 'AUTH_INVALID_RESPONSE', '登录恢复服务响应异常，请稍后重试'],
      [{ body: { ...receipt('x'), expires_in: 0 } }, 'AUTH_INVALID_RESPONSE', '登录响应无效，请重试'],
    ] as const
    for (const [answer, code, message] of failures) {
      // Each round starts a new request, since a failed refresh removes its promise from the held
      // session.
      answers[refresh] = () => answer
      await expect(auth.credentials()).rejects.toMatchObject({ code, message })
      expect(disk.record).toEqual(old)
    }
    // Has to come last: a refusal clears the vault and the held session, and nothing would be left
    // for the other cases to refresh.
    answers[refresh] = () => ({ status: 401 })
    expect(await auth.credentials()).toEqual({ token: null, generation: 1 })
    expect(auth.snapshot()).toEqual({ generation: 1, user: null, reason: 'expired' })
    expect(disk.record).toBeNull()
  })

  test("another user's tokens are neither stored nor handed out", async () => {
    const { auth, answers, disk, signIn } = setUp()
    await signIn()
    const before = disk.record
    // The commit compares the user ids before it keeps or saves anything. That is why the record
    // is still the same object and the first access token, which has not run out, is handed out
    // again.
    answers[refresh] = () => ({ body: receipt('foreign', 'bob') })
    await expect(auth.credentials(true)).rejects.toMatchObject({ code: 'AUTH_INVALID_RESPONSE' })
    expect(disk.record).toBe(before)
    expect(await auth.token()).toBe('first-access')
  })

  test('renewed tokens that could not be stored are stored by the next call, without another refresh', async () => {
    const { auth, answers, disk, count, signIn } = setUp()
    await signIn()
    // The commit notes the new tokens in `unsaved` before it calls the vault, so a failing save
    // does not lose them. The next call sees `unsaved`, skips the request and goes straight to the
    // commit.
    disk.broken = true
    answers[refresh] = () => ({ body: receipt('second') })
    await expect(auth.credentials(true)).rejects.toMatchObject({ code: 'AUTH_STORAGE_UNAVAILABLE' })
    disk.broken = false
    expect(await auth.token()).toBe('second-access')
    expect(disk.record).toMatchObject({ refresh_token: 'second-refresh' })
    expect(count(refresh)).toBe(1)
  })

  test('a refresh that ends while another account is being stored changes nothing', async () => {
    const { auth, answers, disk, vault, signIn } = setUp({ stored: old })
    const late = heldAnswer()
    answers[refresh] = late.answer
    // The expectation is attached before the refresh can fail, so the rejection is handled
    // whenever it arrives.
    const waiting = expect(auth.credentials()).rejects.toMatchObject(changed)
    await late.asked
    const { save } = vault
    // Releases the late refresh in the middle of the other sign-in's save. The pause lets that
    // refresh queue its own commit behind the running one; when its turn comes, the held session
    // is no longer the one it started from and it is rejected.
    vault.save = async record => {
      late.give({ body: receipt('late') })
      await new Promise(setImmediate)
      await save(record)
    }
    await signIn('other', 'bob')
    await waiting
    // A caller that still expects generation 0 is turned away, because the sign-in has moved it to
    // 1. The stored session was never announced, so it added nothing to the count.
    await expect(auth.credentials(false, 0)).rejects.toMatchObject(changed)
    expect(disk.record).toMatchObject({ refresh_token: 'other-refresh' })
    expect(auth.snapshot()).toMatchObject({ generation: 1, user: { id: 'bob' }, reason: 'login' })
  })
})

describe('checking the session', () => {
  test('names the owner of a stored session, once', async () => {
    const { auth, answers, changes, disk } = setUp({ stored: lasting })
    // Answers with more than a public user, the full phone number and the token included. The
    // result must equal `ann` exactly, so the extra fields have to be dropped.
    answers[me] = ({ token }) => ({ body: { ...ann, phone: '13800000000', token } })
    expect(await auth.session()).toEqual(ann)
    expect(await auth.session()).toEqual(ann)
    expect(changes).toEqual([{ generation: 1, user: ann, reason: 'restored' }])
    // The same object as before: confirming the user changes the held session in memory and writes
    // nothing to the vault.
    expect(disk.record).toBe(lasting)
    answers[me] = () => ({ body: { ...ann, id: 'bob' } })
    await expect(auth.session()).rejects.toMatchObject({ code: 'AUTH_INVALID_RESPONSE' })
  })

  test('while a refresh runs, neither loses the renewed tokens nor starts a second refresh', async () => {
    const { auth, answers, changes, disk, count } = setUp({ stored: lasting })
    const owner = heldAnswer()
    const renewed = heldAnswer()
    answers[me] = owner.answer
    answers[refresh] = renewed.answer
    const session = auth.session()
    // Waiting for each request to arrive fixes the order: the user check is out first, then the
    // refresh starts from the same held session.
    await owner.asked
    const forced = auth.credentials(true)
    await renewed.asked
    // Confirming the user changes the held object in place instead of replacing it. The running
    // refresh compares object identity, so its commit still goes through although the generation
    // has gone from 0 to 1.
    owner.give({ body: ann })
    await session
    // Not forced, and the old access token would last, yet this call must wait for the running
    // refresh.
    const joined = auth.credentials()
    renewed.give({ body: receipt('new') })
    expect(await Promise.all([forced, joined])).toEqual(Array(2).fill({ token: 'new-access', generation: 1 }))
    expect(disk.record).toMatchObject({ refresh_token: 'new-refresh' })
    expect(count(refresh)).toBe(1)
    expect(changes).toHaveLength(1)
  })

  test('renews a refused token once and ends the session when that is refused, too', async () => {
    const { auth, answers, sent } = setUp({ stored: lasting })
    answers[refresh] = () => ({ body: receipt('new') })
    // Refuses the stored token and accepts the renewed one, so the first check takes three
    // requests: user, refresh, user.
    answers[me] = ({ token }) => (token === 'new-access' ? { body: ann } : { status: 401 })
    expect(await auth.session()).toEqual(ann)
    // A 401 with a foreign body is an invalid response, not a refusal: it triggers no refresh and
    // the user stays signed in.
    answers[me] = () => ({ status: 401, text: 'gateway' })
    await expect(auth.session()).rejects.toMatchObject({ code: 'AUTH_INVALID_RESPONSE' })
    expect(auth.snapshot().user).toEqual(ann)
    answers[me] = () => ({ status: 401 })
    expect(await auth.session()).toBeNull()
    expect(auth.snapshot()).toMatchObject({ generation: 2, user: null, reason: 'expired' })
    // Three requests for the successful check, one for the foreign 401, and three for the check
    // that is refused before and after its refresh.
    expect(sent.map(({ path }) => path)).toEqual([me, refresh, me, me, me, refresh, me])
  })

  test('says so when the service is away', async () => {
    const { auth, answers } = setUp({ stored: lasting })
    const message = '暂时无法连接账号服务，请重试'
    // No answer is set for the user request yet, which stands for a service that can't be reached.
    // The code and status differ from the 500 below, the sentence for the user does not.
    await expect(auth.session()).rejects.toMatchObject({ code: 'AUTH_UNAVAILABLE', status: 503, message })
    answers[me] = () => ({ status: 500 })
    await expect(auth.session()).rejects.toMatchObject({ code: 'AUTH_REQUEST_FAILED', status: 500, message })
  })
})

describe('signing out', () => {
  test('happens only when the cloud confirms it or no longer knows the session', async () => {
    const { auth, answers, disk, signIn, sent } = setUp()
    await signIn()
    await expect(auth.logout()).rejects.toMatchObject({ message: '退出登录暂不可用，请检查网络后重试' })
    answers['/v1/auth/logout'] = () => ({ status: 500 })
    await expect(auth.logout()).rejects.toMatchObject({ message: '退出登录失败：服务暂不可用，请稍后重试' })
    answers['/v1/auth/logout'] = () => ({ status: 401, text: 'gateway' })
    await expect(auth.logout()).rejects.toMatchObject({ code: 'AUTH_INVALID_RESPONSE' })
    // After three failed attempts the session is untouched, because the vault is cleared only once
    // the request has succeeded or been properly refused.
    expect(await auth.token()).toBe('first-access')
    answers['/v1/auth/logout'] = () => ({ status: 401 })
    await auth.logout()
    // Signing out is authorised with the refresh token, not the access token.
    expect(sent.at(-1)?.token).toBe('first-refresh')
    expect(disk.record).toBeNull()
    expect(auth.snapshot()).toEqual({ generation: 2, user: null, reason: 'logout' })
    // With nobody signed in, no token is there to send, but the end is still announced and raises
    // the generation to 3.
    await auth.logout()
    expect(auth.snapshot().generation).toBe(3)
  })

  test('holds off tokens, sign-ins and a second sign-out meanwhile', async () => {
    const { auth, answers, signIn } = setUp()
    await signIn()
    const confirmed = heldAnswer()
    answers['/v1/auth/logout'] = confirmed.answer
    // The flag that blocks the calls below is set as soon as the logout starts and is released
    // when it settles, whatever its outcome.
    const leaving = auth.logout()
    await confirmed.asked
    await expect(auth.credentials()).rejects.toMatchObject({ code: 'AUTH_STATE_CHANGING', status: 409 })
    await expect(auth.exportForUpdate()).rejects.toMatchObject({ code: 'AUTH_STATE_CHANGING' })
    await expect(signIn()).rejects.toThrow('登录正在进行中')
    await expect(auth.logout()).rejects.toThrow('登录状态正在更新')
    confirmed.give({})
    await leaving
    expect(await auth.credentials()).toEqual({ token: null, generation: 2 })
  })

  test('waits for a refresh and signs the renewed session out', async () => {
    const { auth, answers, sent, signIn } = setUp()
    await signIn()
    const renewed = heldAnswer()
    answers[refresh] = renewed.answer
    answers['/v1/auth/logout'] = () => ({})
    const token = auth.token(true)
    await renewed.asked
    // The logout waits for the running refresh before it picks a token. Taking "first-refresh" at
    // once would send a token that the refresh has replaced.
    const leaving = auth.logout()
    renewed.give({ body: receipt('second') })
    await Promise.all([token, leaving])
    expect(sent.at(-1)).toMatchObject({ path: '/v1/auth/logout', token: 'second-refresh' })
  })

  test('ends the session here even when the stored one cannot be removed', async () => {
    const { auth, answers, vault, signIn } = setUp()
    await signIn()
    answers['/v1/auth/logout'] = () => ({})
    // The failure is reported after the session has been dropped from memory. The session also
    // counts as loaded, so a later call does not read the leftover record back in.
    vault.clear = async () => {
      throw new Error('EPERM')
    }
    await expect(auth.logout()).rejects.toMatchObject({ code: 'AUTH_UNAVAILABLE', status: 503 })
    expect(auth.snapshot()).toMatchObject({ user: null, reason: 'logout' })
    expect(await auth.token()).toBeNull()
  })
})

test('a listener gets the new token at once, and its failure undoes nothing', async () => {
  const { auth, listener, signIn } = setUp()
  let token: Promise<string | null> | undefined
  listener.heard = () => {
    // Called from inside the commit that announces the sign-in. The call first waits for the queue
    // to be idle, so it must not be awaited in the listener; by then the new session is in place.
    token = auth.token()
    throw new Error('listener')
  }
  expect(await signIn()).toEqual(ann)
  expect(await token).toBe('first-access')
})

test('an update gets the whole session; a stored one is confirmed before', async () => {
  const { auth, answers, signIn } = setUp({ stored: lasting })
  // A session from the vault has no user yet, and an export without one is refused while the cloud
  // can't name it.
  await expect(auth.exportForUpdate()).rejects.toMatchObject({ code: 'AUTH_UNAVAILABLE' })
  answers[me] = () => ({ body: ann })
  expect(await auth.exportForUpdate()).toEqual({ user: ann, ...lasting })
  await signIn()
  expect(await auth.exportForUpdate()).toEqual({
    user: ann,
    refresh_token: 'first-refresh',
    access_token: 'first-access',
    expires_at: 4_600_000,
  })
  // Confirming the stored session made generation 1 and the sign-in made 2.
  expect(await auth.downloadIdentity()).toEqual({ phone: null, generation: 2 })
})
