/*
 * Checks the rules of the sign-in form without rendering it: phone and code go in through the
 * controller's setters, and requests end in a scripted bridge. `withCode` brings a form to the
 * point where a text message has been sent. Time is faked, because resending and expiry depend on
 * the clock and on the controller's one-second interval.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { noticeVersion } from '../../agreement/agreement-gate.ts'
import { canEnterCode, canSendCode, canSubmit, createSignIn, secondsToResend } from './sign-in-controller.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const phone = '13857126027'
const session = { generation: 1, user: { id: 'ann', phone_masked: '' }, reason: 'login' } as const
/**
 * The code is valid for 300 seconds and another may be requested after 60; the waiting times in
 * the tests follow from these two.
 */
const challenge = { challenge_id: 'a'.repeat(32), expires_in: 300, retry_after: 60 }

function setUp({ testLogin = false } = {}) {
  const bridge = {
    sendSms: vi.fn(async (_: object) => challenge),
    login: vi.fn(async (_: object) => session),
    testLogin: vi.fn(async (_: object) => session),
    wechatLogin: vi.fn(async (_: object) => ({ status: 'complete', session })),
  }
  const adopted = vi.fn()
  const signIn = createSignIn({
    // Every key reads as the current notice version; with that, requests get past the agreement
    // check unless a test withdraws the agreement.
    bridge: () => bridge,
    storage: { getItem: () => noticeVersion, setItem() {}, removeItem() {} },
    adoption: () => adopted,
    testLogin: () => testLogin,
    firstTab: 'sms',
  })
  // Without the interval the stored `now` would stand still, and with it the countdown.
  signIn.start()
  return { signIn, bridge, adopted, now: signIn.store.read }
}

async function withCode(options?: { testLogin: boolean }) {
  const all = setUp(options)
  all.signIn.setPhone(phone)
  await all.signIn.sendCode()
  return all
}

// The fourth number has one digit too many, which is cut off. The last is too short: it is kept as
// typed, but no code can be sent to it.
test.each([
  ['+86 138-5712-6027', phone],
  ['电话：0086 13857126027', phone],
  ['１３８５７１２６０２７', phone],
  ['138571260279', phone],
  ['2385712', '2385712'],
])('a phone number is taken as people paste it: %s', (text, expected) => {
  const { signIn, now } = setUp()
  signIn.setPhone(text)
  expect([now().phone, canSendCode(now())]).toEqual([expected, expected === phone])
})

test('the sixth digit signs in, once', async () => {
  const { signIn, bridge, adopted, now } = await withCode()
  signIn.setCode('12345')
  expect(bridge.login).not.toHaveBeenCalled()
  signIn.setCode('123456')
  // The sixth digit has already started the login, so this second call finds the form busy and
  // sends nothing.
  signIn.submit()
  await vi.advanceTimersByTimeAsync(0)
  expect(bridge.login.mock.calls).toEqual([[{ phone, challenge_id: challenge.challenge_id, code: '123456' }]])
  expect(adopted).toHaveBeenCalledWith(session)
  expect(now().busy).toBe(false)
})

test('a refusal is told in its own words and leaves phone and code as they are', async () => {
  const { signIn, bridge, now } = await withCode()
  // Electron wraps an error of the main process in this way; only the text after the last prefix
  // may reach the user.
  bridge.login.mockRejectedValueOnce(
    new Error("Error invoking remote method 'dovrel:auth-login': Error: 登录正在进行中"),
  )
  signIn.setCode('123456')
  await vi.advanceTimersByTimeAsync(0)
  expect(now()).toMatchObject({ message: '登录正在进行中', phone, code: '123456', busy: false })
  expect(canSubmit(now(), false)).toBe(true)
})

test('another phone number voids the code, but the countdown goes on', async () => {
  const { signIn, now } = await withCode()
  await vi.advanceTimersByTimeAsync(10_000)
  // The extra letter is dropped, so the number is unchanged and the code stays valid.
  signIn.setPhone(`${phone}x`)
  expect(canEnterCode(now())).toBe(true)
  signIn.setPhone('13900000000')
  // Ten of the 60 seconds have passed. The new number is valid, so only the remaining 50 prevent
  // sending.
  expect([canEnterCode(now()), canSendCode(now()), secondsToResend(now())]).toEqual([false, false, 50])
  await vi.advanceTimersByTimeAsync(50_000)
  expect([secondsToResend(now()), canSendCode(now())]).toEqual([0, true])
})

test('after a look at the QR code the code that has arrived can be typed', async () => {
  const { signIn, bridge, now } = await withCode()
  signIn.setCode('12')
  // Switching tabs empties the typed code but keeps the challenge, so the message already received
  // can still be used.
  signIn.showTab('wechat')
  signIn.showTab('sms')
  expect(now().code).toBe('')
  signIn.setCode('123456')
  expect(bridge.login).toHaveBeenCalledWith({ phone, challenge_id: challenge.challenge_id, code: '123456' })
})

test('the number a code is being sent to can not be changed meanwhile', async () => {
  const { signIn, now } = setUp()
  signIn.setPhone(phone)
  // Not awaited yet: the form is busy until the answer arrives, and ignores the other number.
  const sending = signIn.sendCode()
  signIn.setPhone('13900000000')
  await sending
  expect([now().phone, canEnterCode(now())]).toEqual([phone, true])
})

test('a code that is too late is not sent', async () => {
  const { signIn, bridge, now } = await withCode()
  signIn.setCode('12345')
  await vi.advanceTimersByTimeAsync(299_000)
  // Moves the clock to 300 seconds without firing the interval. The stored `now` is still 299
  // seconds in, so the digits are accepted, and `submit` must read the clock again to notice the
  // expiry.
  vi.setSystemTime(Date.now() + 1000)
  signIn.setCode('123456')
  expect(now().message).toBe('验证码已过期，请重新获取。')
  expect([bridge.login.mock.calls.length, canEnterCode(now())]).toEqual([0, false])
})

test('a tester needs no code until one is typed, and never while a number is bound', async () => {
  const { signIn, bridge, now } = await withCode({ testLogin: true })
  expect(canSubmit(now(), true)).toBe(true)
  signIn.setCode('1')
  // One typed digit turns this into an ordinary sign-in, which needs all six.
  expect(canSubmit(now(), true)).toBe(false)
  signIn.setCode('')
  await signIn.submit()
  expect(bridge.testLogin).toHaveBeenCalledWith({ phone })

  // Keeps the phone number but drops the challenge. While binding, the tester's shortcut does not
  // apply, so a new code is needed.
  signIn.askForPhone()
  expect([now().phone, canSubmit(now(), true)]).toEqual([phone, false])
  // The countdown of the first code outlives the change to binding and must run out before another
  // can be sent.
  await vi.advanceTimersByTimeAsync(60_000)
  await signIn.sendCode()
  signIn.setCode('123456')
  await vi.advanceTimersByTimeAsync(0)
  expect(bridge.wechatLogin).toHaveBeenCalledWith({
    action: 'bind',
    phone,
    challenge_id: challenge.challenge_id,
    code: '123456',
  })
})

test('without the agreement nothing is sent', async () => {
  const { signIn, bridge, now } = setUp()
  signIn.setPhone(phone)
  signIn.agreement.setAgreed(false)
  await signIn.sendCode()
  expect(now().message).toBe('请先阅读并同意《用户协议》后登录。')
  expect(bridge.sendSms).not.toHaveBeenCalled()
})
