/*
 * Lets the user sign in by scanning a code, by passing a random id and proof to the cloud at each
 * step until it hands over a session receipt. `start` creates the attempt, `status` polls it, and
 * either a confirmed poll or `bind` leads into `complete`, which stores the session through the
 * host. All steps share `active`; whatever waited for an answer must check afterwards that its
 * attempt is still the active one and that the session generation has not moved. A receipt that
 * arrives too late is revoked, while one whose commit failed is kept for the next call.
 */
import { randomBytes } from 'node:crypto'
import type { AccountSnapshot } from '#common/account.ts'
import { isId, isNumberWithin, isRecord } from '#common/checks.ts'
import type { WechatAttempt } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import { type HeldReceipt, holdReceipt, remaining } from './credentials.ts'
import { exclusively, isSmsCode, type SignInHost, signingIn } from './sign-in.ts'

/**
 * Counts the characters of the whole data URL, prefix included.
 */
const MAX_IMAGE_LENGTH = 300_000

const cloudStatuses = [
  'creating',
  'waiting',
  'scanned',
  'confirmed',
  'needs_phone',
  'complete',
  'unavailable',
  'consumed',
] as const

/** What the page sees of a running attempt; `expires_in` in seconds, `image` a data URL. */
export type WechatState = { status: (typeof cloudStatuses)[number]; expires_in: number; image?: string }
export type WechatSignedIn = { status: 'complete'; session: AccountSnapshot }
/**
 * `creating` means that the cancel came too late and the sign-in goes on.
 */
export type WechatCancelled = { status: 'cancelled' | 'creating' }

type Attempt = WechatAttempt & {
  /**
   * The session generation at the start; any other change of session since then makes the attempt
   * stale.
   */
  generation: number
  /** Stays after a failed commit, so that the next call needs no new scan. */
  held?: HeldReceipt
  committing?: boolean
}

/** An attempt as the cloud knows it. */
const named = ({ id, proof }: Attempt): WechatAttempt => ({ id, proof })

/** Signing in by a code that the user scans with WeChat. One attempt at a time; the newest start wins. */
export function createWechatLogin(host: SignInHost) {
  let active: Attempt | null = null

  // Compares by identity, so a newer attempt or a cancel is enough to fail it. Its result holds
  // only until the next `await`.
  const isCurrent = (attempt: Attempt | null): attempt is Attempt =>
    attempt !== null && active === attempt && attempt.generation === host.generation()
  const changed = () => new Failure('本次微信登录已变化，请重试', { code: 'AUTH_SESSION_CHANGED' })

  /** Best effort: the cloud expires abandoned attempts by itself. */
  const tell = (message: Promise<unknown>) => message.catch(() => {})
  const revoke = ({ receipt }: HeldReceipt) => tell(host.post('/v1/auth/logout', {}, receipt.refresh_token))

  // Revokes before cancelling, since a held receipt is a session that the cloud has already
  // issued. Failures of either request are swallowed.
  async function abandon(attempt: Attempt) {
    if (attempt.held) await revoke(attempt.held)
    await tell(host.post('/v1/public/wechat-login/cancel', named(attempt)))
  }

  async function start(): Promise<WechatState> {
    if (host.changing()) throw signingIn()
    const previous = active
    const attempt: Attempt = {
      id: randomBytes(16).toString('hex'),
      proof: randomBytes(32).toString('base64url'),
      generation: host.generation(),
    }
    // Set before the first wait, so that answers still due for the previous attempt are void at
    // once. If a third start comes while the second is abandoning the first, the second stops at
    // the check below and never asks the cloud for a code.
    active = attempt
    if (previous) {
      await abandon(previous)
      if (!isCurrent(attempt)) throw changed()
    }
    const answer = await host.post('/v1/public/wechat-login/start', { ...named(attempt), device: process.platform })
    if (!isCurrent(attempt)) throw changed()
    return publicState(answer)
  }

  async function status(): Promise<WechatState | WechatSignedIn> {
    const attempt = active
    if (!isCurrent(attempt)) throw changed()
    // The cloud has already confirmed this attempt, so polling again is needless; only the commit
    // is repeated.
    if (attempt.held) return complete(attempt, exchange)
    const answer = await host.post('/v1/public/wechat-login/status', named(attempt))
    if (!isCurrent(attempt)) throw changed()
    const state = publicState(answer)
    return state.status === 'confirmed' || state.status === 'complete' ? complete(attempt, exchange) : state
  }

  async function bind(input: Record<string, unknown>): Promise<WechatSignedIn> {
    const { phone, challenge_id, code } = input
    // Eleven digits: 13800000000 passes, 12800000000 fails at its second digit.
    if (typeof phone !== 'string' || !/^1[3-9]\d{9}$/.test(phone) || !isId(challenge_id) || !isSmsCode(code))
      throw new Failure('请输入手机号和六位验证码')
    // With a receipt still held from a failed commit, the callback is not run and the code is not
    // sent a second time.
    return complete(active, attempt =>
      host.post('/v1/public/wechat-login/bind', { ...attempt, phone, challenge_id, code }),
    )
  }

  const exchange = (attempt: WechatAttempt) => host.post('/v1/public/wechat-login/exchange', attempt)

  /** Signs in with the receipt that `ask` returns, or with the one from an earlier call. */
  async function complete(
    attempt: Attempt | null,
    ask: (attempt: WechatAttempt) => Promise<unknown>,
  ): Promise<WechatSignedIn> {
    if (!isCurrent(attempt)) throw changed()
    return exclusively(host, signingIn, async () => {
      // Storage is tried out before the receipt is asked for; a disk that refuses should fail
      // while the attempt is still unspent.
      await host.prepareStorage()
      if (!isCurrent(attempt)) throw changed()
      // A held receipt is used again until it expires. With `expiresAt` equal to the clock it
      // already counts as expired and a new one is requested.
      if (!attempt.held || attempt.held.expiresAt <= host.clock()) {
        // The clock is read after the answer has arrived, so the lifetime counts from then.
        const held = holdReceipt(await ask(named(attempt)), host.clock())
        if (!isCurrent(attempt)) {
          revoke(held)
          throw changed()
        }
        // Kept before the commit: if `accept` throws, the attempt stays active and the next
        // `status` finds the receipt here.
        attempt.held = held
      }
      // From here to the end of `accept` a cancel leaves the attempt alone; otherwise it could
      // revoke the very session being stored.
      attempt.committing = true
      try {
        await host.accept(remaining(attempt.held, host.clock()))
      } finally {
        attempt.committing = false
      }
      // Reached only after a successful commit, so a later cancel finds nothing to revoke.
      active = null
      // Not waited for: the new session gets no token before this commit has ended.
      tell(host.post('/v1/public/wechat-login/ack', named(attempt)))
      return { status: 'complete', session: host.snapshot() }
    })
  }

  async function cancel(): Promise<WechatCancelled> {
    const attempt = active
    // Too late to cancel: the session is just being stored.
    if (attempt?.committing) return { status: 'creating' }
    // Cleared before the requests go out, so a poll or exchange still waiting fails its check even
    // if the cancel is slow.
    active = null
    if (attempt) await abandon(attempt)
    return { status: 'cancelled' }
  }

  return async function wechatLogin(input: unknown): Promise<WechatState | WechatSignedIn | WechatCancelled> {
    // Anything but a record becomes an empty request and ends in the default case.
    const request = isRecord(input) ? input : {}
    switch (request.action) {
      case 'start':
        return start()
      case 'status':
        return status()
      case 'bind':
        return bind(request)
      case 'cancel':
        return cancel()
      default:
        throw new Failure('微信登录操作无效')
    }
  }
}

/**
 * Copies just the three checked fields, so whatever else the cloud sends stays here. An answer
 * that is no record has no status and is refused; a missing `image` is allowed and leaves the key
 * out.
 */
function publicState(answer: unknown): WechatState {
  const { status, expires_in, image } = isRecord(answer) ? answer : {}
  const known = cloudStatuses.find(entry => entry === status)
  if (!known || !isNumberWithin(expires_in, 0, Number.MAX_VALUE) || !(image === undefined || isPicture(image)))
    throw new Failure('微信登录响应异常，请重试')
  return { status: known, expires_in, ...(image !== undefined && { image }) }
}

/**
 * The length is checked first, so the pattern never runs over an oversized string.
 */
function isPicture(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value.length <= MAX_IMAGE_LENGTH &&
    /^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/.test(value)
  )
}
