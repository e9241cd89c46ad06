/*
 * Runs a login in three calls: start hands out an attempt's id and polling token, status is polled
 * with both, and finish turns a confirmed attempt into a session. The attempts are kept in
 * `signIns`, and the last two calls find theirs through the same check before they do anything
 * else.
 */
import { webSiteOrigins } from '#common/product.ts'
import { type Family, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import type { Attempt } from '../core/sign-ins.ts'

/** Signing in by scanning a code with the phone app. */
export const scanLoginRoutes: Family = ({ accounts, signIns }) => {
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
        // The secret is one whole id followed by the first 16 characters of a second.
        const { id, secret, until } = signIns.start(newId(), newId() + newId().slice(0, 16))
        const qr_url = `${webSiteOrigins[0]}/v1/public/sales/registration/qr?login=${id}`
        // Divided by 1000 and rounded down: an `until` of 1700000000999 is sent as 1700000000.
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
