/*
 * Turns a texted code, a test key, a scanned code or a WeChat login into a session, each time by
 * ending in `accounts.signIn` with a phone number. Pending scan and WeChat attempts are kept in
 * `signIns` between calls. A WeChat attempt goes from start through polling to exchange or, if it
 * still needs a phone number, to bind. The client then acknowledges the tokens, and only that or a
 * cancellation ends the attempt here.
 */
import { isId } from '#common/checks.ts'
import { webSiteOrigins } from '#common/product.ts'
import { type Attempt, phoneNumber } from '../core/accounts.ts'
import { codePicture } from '../core/code-picture.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'

/** Signing in by text message or test key, refreshing tokens and signing out. */
export const accountRoutes: Routes = ({ accounts, testLoginKey }) => [
  route({
    method: 'POST',
    path: '/v1/auth/sms/send',
    open: true,
    handle: ({ body }) => accounts.sendCode(phoneNumber(body.phone)),
  }),
  route({
    method: 'POST',
    path: '/v1/auth/sms/login',
    open: true,
    handle({ body }) {
      const phone = phoneNumber(body.phone)
      // The result isn't looked at, so only an exception from this call keeps the sign-in below
      // from happening.
      accounts.spendCode(phone, body.challenge_id, body.code)
      return accounts.signIn(phone)
    },
  }),
  route({
    method: 'POST',
    path: '/v1/auth/test-login',
    open: true,
    handle({ body, headers }) {
      // With a null key every request is refused, whatever header it sends.
      if (testLoginKey === null || headers['x-morvia-test-key'] !== testLoginKey)
        throw refusal(403, '快捷登录暂不可用，请使用验证码登录')
      return accounts.signIn(phoneNumber(body.phone))
    },
  }),
  route({
    method: 'POST',
    path: '/v1/auth/refresh',
    open: true,
    handle: ({ body }) => accounts.refresh(body.refresh_token),
  }),
  route({
    method: 'POST',
    path: '/v1/auth/logout',
    open: true,
    handle({ bearer }) {
      if (!accounts.signOut(bearer)) throw refusal(401, '登录已失效，请重新登录')
      return { ok: true }
    },
  }),
  route({ method: 'GET', path: '/v1/me', unlisted: true, handle: ({ user }) => user }),
]

/** Signing in by scanning a code with the phone app. */
export const scanLoginRoutes: Routes = ({ accounts, signIns }) => {
  function attemptOf({ id, polling_token }: Record<string, unknown>): Attempt {
    const attempt = signIns.find(id, polling_token)
    if (!attempt) throw refusal(404, '登录二维码不存在')
    if (signIns.secondsLeft(attempt) === 0) throw refusal(410, '登录二维码已过期，请刷新')
    return attempt
  }
  return [
    route({
      method: 'POST',
      path: '/v1/auth/scan/start',
      open: true,
      handle() {
        const { id, secret, until } = signIns.start(newId(), newId() + newId().slice(0, 16))
        const qr_url = `${webSiteOrigins[0]}/v1/public/sales/registration/qr?login=${id}`
        return { id, polling_token: secret, qr_url, expires_at: Math.floor(until / 1000) }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/auth/scan/status',
      open: true,
      handle: ({ body }) => ({ status: attemptOf(body).status }),
    }),
    route({
      method: 'POST',
      path: '/v1/auth/scan/finish',
      open: true,
      handle({ body }) {
        const { id, status, phone } = attemptOf(body)
        if (status !== 'confirmed') throw refusal(409, '请在微信确认登录，已使用的二维码请刷新')
        signIns.end(id)
        return accounts.signIn(phone)
      },
    }),
  ]
}

/** Signing in with WeChat. `proof` is the client's own secret for the attempt. */
export const wechatLoginRoutes: Routes = ({ accounts, signIns }) => {
  /** Refresh tokens whose receipt the client hasn't acknowledged yet, by attempt. */
  const unconfirmed = new Map<string, string>()

  // Start is the one WeChat route that doesn't go through here. The lookup comes first because the
  // remaining time can only be asked of an attempt that was found.
  function attemptOf({ id, proof }: Record<string, unknown>): Attempt {
    const attempt = signIns.find(id, proof)
    if (!attempt) throw refusal(404, '本次微信登录已失效，请刷新二维码')
    if (signIns.secondsLeft(attempt) === 0) throw refusal(410, '二维码已过期，请刷新')
    return attempt
  }

  // The picture is made from the attempt's id alone, so start and each poll can return it without
  // keeping it anywhere.
  const stateOf = (attempt: Attempt) => ({
    status: attempt.status,
    expires_in: signIns.secondsLeft(attempt),
    image: `data:image/png;base64,${codePicture(attempt.id).toString('base64')}`,
  })

  /** Creates the session. A retry after a lost answer replaces the session of the first. */
  function complete(attempt: Attempt) {
    // Has to run before the new token replaces the old one in the map, or the earlier session
    // could no longer be found. On the first exchange the map has no entry and `undefined` is
    // passed; the result is ignored for that reason, unlike in the logout route.
    accounts.signOut(unconfirmed.get(attempt.id))
    const receipt = accounts.signIn(attempt.phone)
    unconfirmed.set(attempt.id, receipt.refresh_token)
    // The attempt isn't ended yet: exchange and bind both accept this status again, which is what
    // lets a client retry until it acknowledges or cancels.
    attempt.status = 'complete'
    return receipt
  }

  return [
    route({
      method: 'POST',
      path: '/v1/public/wechat-login/start',
      open: true,
      handle({ body: { id, proof } }) {
        // The client chooses both values, so their form is checked before an attempt is started
        // with them. A proof of 42 characters is refused, one of 43 is accepted.
        if (!isId(id) || typeof proof !== 'string' || proof.length < 43)
          throw refusal(422, '二维码暂不可用，请刷新重试')
        // Start can be repeated: a pair that is already known gets the state of its existing
        // attempt, not a second one.
        return stateOf(signIns.find(id, proof) ?? signIns.start(id, proof))
      },
    }),
    route({
      method: 'POST',
      path: '/v1/public/wechat-login/status',
      open: true,
      handle: ({ body }) => stateOf(attemptOf(body)),
    }),
    route({
      method: 'POST',
      path: '/v1/public/wechat-login/exchange',
      open: true,
      handle({ body }) {
        const attempt = attemptOf(body)
        if (attempt.status === 'confirmed' || attempt.status === 'complete') return complete(attempt)
        throw refusal(409, '请先在微信确认登录')
      },
    }),
    route({
      method: 'POST',
      path: '/v1/public/wechat-login/bind',
      open: true,
      handle({ body }) {
        const attempt = attemptOf(body)
        // A retry must be caught before the code is looked at, since the first request has already
        // spent it.
        if (attempt.status === 'complete') return complete(attempt)
        if (attempt.status !== 'needs_phone') throw refusal(409, '本次登录状态已变化，请重试')
        const phone = phoneNumber(body.phone)
        accounts.spendCode(phone, body.challenge_id, body.code)
        // Set only once the code has been accepted, because `complete` signs in whatever number
        // the attempt holds.
        attempt.phone = phone
        return complete(attempt)
      },
    }),
    route({
      method: 'POST',
      path: '/v1/public/wechat-login/ack',
      open: true,
      handle({ body }) {
        const { id } = attemptOf(body)
        // Forgets the token without signing it out, so the session lives on. Cancelling signs it
        // out first.
        unconfirmed.delete(id)
        signIns.end(id)
        return { ok: true }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/public/wechat-login/cancel',
      open: true,
      handle({ body }) {
        const { id } = attemptOf(body)
        // Takes back a session that was created but never acknowledged. Before an exchange there
        // is none, and `undefined` is passed.
        accounts.signOut(unconfirmed.get(id))
        unconfirmed.delete(id)
        signIns.end(id)
        return { ok: true }
      },
    }),
  ]
}
