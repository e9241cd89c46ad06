/*
 * Signs a user in with a phone number, proved by a code from a text message or by a test key in a
 * header. Both ways check the input, then work inside `exclusively`: prepare the storage, ask the
 * cloud, hand the receipt to `host.accept`. The receipt of a text message code stays in memory
 * until it is accepted, so a retry with the same input skips the request. A test key has no such
 * memory and asks the cloud each time.
 */
import type { PublicUser } from '#common/account.ts'
import { isId, isNumberWithin, isRecord, type PlainRecord } from '#common/checks.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { sha256 } from '../sha256.ts'
import { type HeldReceipt, holdReceipt, isPositive, loginReceipt, remaining } from './credentials.ts'
import { exclusively, isSmsCode, type SignInHost, signingIn } from './sign-in.ts'
import { isTestLoginKey } from './test-login-key.ts'

/** The cloud's answer when a code is on its way; both times in seconds. */
export type SmsChallenge = { challenge_id: string; expires_in: number; retry_after: number }

/** Signing in with a phone number: by text message, or by the key of a test package. */
export function createPhoneLogin(host: SignInHost) {
  /** The receipt of a code that was used up: kept for a retry when storing the session has failed. */
  let pending: (HeldReceipt & { binding: string }) | null = null

  async function receiptFor(phone: string, challenge_id: string, code: string) {
    // Ties the receipt to this exact input without keeping the code itself. The JSON array keeps
    // the three parts apart, so different inputs can't run together into one string.
    const binding = sha256(JSON.stringify([phone, challenge_id, code]))
    if (pending?.binding !== binding) {
      // Cleared before the request, so that a failure leaves no receipt of an earlier code behind.
      pending = null
      const answer = await host.post('/v1/auth/sms/login', { phone, challenge_id, code, device: process.platform })
      pending = { binding, ...holdReceipt(answer, host.clock()) }
    } else if (pending.expiresAt <= host.clock()) {
      // The code is used up and its receipt has run out, so only a new code helps.
      throw new Failure('登录未完成，请重新获取验证码。', { code: 'AUTH_STORAGE_UNAVAILABLE', status: 503 })
    }
    // Computed anew on each try: a receipt of 3600 seconds that waited 10 goes out with 3590.
    return remaining(pending, host.clock())
  }

  return {
    async sendSms(input: unknown): Promise<SmsChallenge> {
      const { phone } = phoneInput(input)
      const answer = await host.post('/v1/auth/sms/send', { phone })
      if (!isChallenge(answer))
        throw new Failure('验证码发送服务响应异常，请稍后重试', { code: 'AUTH_INVALID_RESPONSE', status: 502 })
      return answer
    },

    async login(input: unknown): Promise<PublicUser | null> {
      const { phone, challenge_id, code } = phoneInput(input)
      if (!isId(challenge_id) || !isSmsCode(code)) throw new Failure('请输入收到的六位验证码')
      return exclusively(host, signingIn, async () => {
        await host.prepareStorage()
        await host.accept(await receiptFor(phone, challenge_id, code))
        // Reached only if `accept` didn't throw; otherwise the receipt stays for the next try.
        pending = null
        return host.snapshot().user
      })
    },

    async testLogin(input: unknown, key: unknown): Promise<PublicUser | null> {
      const { phone } = phoneInput(input)
      if (!isTestLoginKey(key)) throw testLoginUnavailable(403)
      return exclusively(host, signingIn, async () => {
        await host.prepareStorage()
        const answer = await host
          .post('/v1/auth/test-login', { phone }, undefined, { 'X-Morvia-Test-Key': key })
          .catch(error => {
            throw isRefusal(error) ? testLoginUnavailable(error.status) : error
          })
        await host.accept(loginReceipt(answer))
        return host.snapshot().user
      })
    },
  }
}

const testLoginUnavailable = (status = 403) =>
  new Failure('快捷登录暂不可用，请使用验证码登录', { code: 'AUTH_TEST_LOGIN_UNAVAILABLE', status })

/** A definite refusal of this key and number, neither overload nor an outage. */
const isRefusal = (error: Failure) =>
  codeOf(error) === 'AUTH_REQUEST_FAILED' && error.status !== 429 && Number(error.status) < 500

function phoneInput(input: unknown): PlainRecord & { phone: string } {
  // An optional plus and a digit, then 9 to 28 digits, spaces or hyphens: '138 0000-0000' fits, a
  // leading space doesn't.
  if (!isRecord(input) || typeof input.phone !== 'string' || !/^\+?\d[\d -]{9,28}$/.test(input.phone))
    throw new Failure('请输入有效的手机号')
  // The other fields are carried along unchecked, so `login` still has to test them.
  return { ...input, phone: input.phone }
}

function isChallenge(value: unknown): value is SmsChallenge {
  return (
    isRecord(value) &&
    isId(value.challenge_id) &&
    isPositive(value.expires_in) &&
    isNumberWithin(value.retry_after, 0, Number.MAX_VALUE)
  )
}
