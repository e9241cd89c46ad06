import { isRecord } from '#common/checks.ts'
import type { SignInBodies, SignInPath, TokenPath } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import { invalidAnswer, unavailable } from './credentials.ts'

/** The account service's own sentences that may be shown to the user; every other detail is replaced. */
const publicTexts: readonly unknown[] = [
  '登录二维码已过期，请刷新',
  '登录二维码不存在',
  '请在微信确认登录，已使用的二维码请刷新',
  '手机号登录服务尚未配置，请稍后重试',
  '短信服务尚未配置，请稍后重试',
  '短信发送暂不可用，请稍后重试',
  '验证码发送频繁，请稍后再试',
  '请求过于频繁，请稍后再试',
  '请在 60 秒后重新获取验证码',
  '该账号未开通或已停用，请联系管理员',
  '验证码错误、已失效或账号不可用，请重新获取或联系管理员',
  '登录已失效，请重新登录',
  '微信登录暂不可用，请使用验证码登录',
  '二维码已过期，请刷新',
  '二维码暂不可用，请刷新重试',
  '本次微信登录已失效，请刷新二维码',
  '本次登录已完成',
  '登录未完成，请重新扫码',
  '手机号与微信绑定不一致，请使用原账号登录',
  '请先在微信确认登录',
  '本次登录状态已变化，请重试',
]

const POST_LIMIT_MS = 25_000
const CHECK_LIMIT_MS = 15_000

/** The name of the user's action in the failure sentences of each route. */
const actions: Partial<Record<SignInPath, string>> = {
  '/v1/auth/sms/send': '验证码发送',
  '/v1/auth/refresh': '登录恢复',
  '/v1/auth/logout': '退出登录',
}

export type AuthRequests = ReturnType<typeof createAuthRequests>

/** The requests that only the account session may send, with the sentences for all their failures. */
export function createAuthRequests({ origin, fetcher }: { origin: string; fetcher: typeof fetch }) {
  /** Fails when the connection breaks; `body` is undefined when the answer isn't JSON. */
  async function ask(route: SignInPath | TokenPath, init: RequestInit, limitMs: number) {
    const response = await fetcher(new URL(route, origin).href, {
      ...init,
      redirect: 'error',
      signal: AbortSignal.timeout(limitMs),
    })
    return { ok: response.ok, status: response.status, body: parseJSON(await response.text()) }
  }

  return {
    async post<Path extends SignInPath>(
      route: Path,
      body: SignInBodies[Path],
      token?: string,
      extraHeaders?: Record<string, string>,
    ): Promise<unknown> {
      const action = actions[route] ?? '登录验证'
      const headers = {
        'Content-Type': 'application/json',
        ...(token !== undefined && { Authorization: `Bearer ${token}` }),
        ...extraHeaders,
      }
      const answer = await ask(route, { method: 'POST', headers, body: JSON.stringify(body) }, POST_LIMIT_MS).catch(
        cause => {
          throw new Failure(`${action}暂不可用，请检查网络后重试`, { code: 'AUTH_UNAVAILABLE', status: 503, cause })
        },
      )
      const { status } = answer
      // Gateways answer overload and outages with HTML pages of their own; any other page leaves the account's state
      // open.
      if (answer.body === undefined && status !== 429 && status < 500)
        throw new Failure(`${action}服务响应异常，请稍后重试`, { code: 'AUTH_INVALID_RESPONSE', status: 502 })
      if (answer.ok) return answer.body
      throw new Failure(`${action}失败：${detailOf(answer.body, status)}`, { code: 'AUTH_REQUEST_FAILED', status })
    },

    /** Asks the cloud for the token's user; the caller judges the status. */
    async me(token: string) {
      const headers = { Authorization: `Bearer ${token}` }
      const answer = await ask('/v1/me', { headers }, CHECK_LIMIT_MS).catch(cause => {
        throw unavailable({ cause })
      })
      if (answer.body === undefined) throw invalidAnswer()
      return answer
    },
  }
}

function parseJSON(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function detailOf(body: unknown, status: number): string {
  if (isRecord(body) && publicTexts.includes(body.detail)) return String(body.detail)
  if (status === 429) return '请求过于频繁，请稍后再试'
  if (status === 422) return '输入信息有误，请检查后重试'
  return '服务暂不可用，请稍后重试'
}
