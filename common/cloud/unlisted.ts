/**
 * Requests that only the main process sends. They have no row in the allow-list, so the page can't send them. The local
 * cloud uses the same types.
 */

type Code = { phone: string; challenge_id: string; code: string }
type ScanKeys = { id: string; polling_token: string }
/** `proof` shows that the caller started this login attempt. */
export type WechatAttempt = { id: string; proof: string }

/** The bodies of the account session's requests, by path. */
export type SignInBodies = {
  '/v1/auth/sms/send': { phone: string }
  '/v1/auth/sms/login': Code & { device: string }
  '/v1/auth/test-login': { phone: string }
  '/v1/auth/refresh': { refresh_token: string }
  '/v1/auth/logout': Record<never, never>
  '/v1/auth/scan/start': { device: string }
  '/v1/auth/scan/status': ScanKeys
  '/v1/auth/scan/finish': ScanKeys
  '/v1/public/wechat-login/start': WechatAttempt & { device: string }
  '/v1/public/wechat-login/status': WechatAttempt
  '/v1/public/wechat-login/exchange': WechatAttempt
  '/v1/public/wechat-login/bind': WechatAttempt & Code
  '/v1/public/wechat-login/ack': WechatAttempt
  '/v1/public/wechat-login/cancel': WechatAttempt
}
export type SignInPath = keyof SignInBodies

/** Uploads as multipart forms. */
export type UploadPath = '/v1/assets' | '/v1/avatar/pairs'

/** Requests with a token of their own, or without one. */
export type TokenPath =
  | '/v1/me'
  | '/v1/assistant/messages'
  | '/v1/desktop-relay/connect-ticket'
  | '/v1/desktop-relay/connect'
  | '/v1/support/entries'
