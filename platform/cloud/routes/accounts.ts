/*
 * Turns requests for codes, sign-in, refresh and sign-out into calls on the accounts service, and
 * phone numbers go through phoneNumber before they get there. Routes marked open work without a
 * signed-in user; only the last one reads the user.
 */
import { phoneNumber } from '../core/accounts.ts'
import { type Family, refusal, route } from '../core/route.ts'

/** Signing in by text message or test key, and what keeps a session alive. Answers are JSON throughout. */
export const accountRoutes: Family = ({ accounts, testLoginKey }) => [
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
      // The result isn't used, so only an error thrown here keeps a wrong code from signing in.
      accounts.spendCode(phone, body.challenge_id, body.code)
      return accounts.signIn(phone)
    },
  }),
  route({
    method: 'POST',
    path: '/v1/auth/test-login',
    open: true,
    handle({ body, headers }) {
      // Without a configured key (null), every test login is refused.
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
      // The route is open, so the handler itself has to answer 401 when the token ends no session.
      if (!accounts.signOut(bearer)) throw refusal(401, '登录已失效，请重新登录')
      return { ok: true }
    },
  }),
  route({ method: 'GET', path: '/v1/me', unlisted: true, handle: ({ user }) => user }),
]
