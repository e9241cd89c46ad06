import { isRecord } from '#common/checks.ts'
import { type CloudErrorEnvelope, cloudError, isCloudError, NO_SUCH_SERVICE } from '#common/cloud/exchange.ts'
import { codeOf, Failure } from '#common/failure.ts'
import type { CredentialReceipt, CredentialSource } from '../account/credentials.ts'
import { withSafeAddress } from './addresses.ts'

/** Undefined for a body that is truncated or isn't JSON. */
const parsed = (response: Response): Promise<unknown> => response.json().catch(() => undefined)

/** The value of a successful answer, or an envelope with a sentence for the user. */
export async function responseJSON(response: Response, requestPath: string, apiOrigin: string): Promise<unknown> {
  if (response.status === 204) return undefined
  const answer = await parsed(response)
  if (!response.ok || answer === undefined) return failureOf(response.status, answer)
  return withSafeAddress(answer, requestPath, apiOrigin)
}

/** The envelope of an answer that is known to have failed. */
export const readFailure = async (response: Response) => failureOf(response.status, await parsed(response))

/** A gateway's 404 says nothing about what was asked for, so it leaves as 502: callers end work on a 404. */
const notFromCloud = (message: string) => cloudError(502, message, NO_SUCH_SERVICE)

function failureOf(status: number, answer: unknown): CloudErrorEnvelope {
  if (answer === undefined) {
    if (status === 503) return cloudError(status, '云端服务维护中，请稍后重试')
    if (status === 404) return notFromCloud('请求接口尚未发布，请稍后重试')
    if (status >= 500) return cloudError(status, '云端服务暂不可用，请核对原请求结果')
    return cloudError(502, '云端返回格式无效，请核对原请求结果')
  }
  const detail = isRecord(answer) ? answer.detail : undefined
  if (status === 404 && detail === undefined) return notFromCloud('请求失败，请检查输入后重试')
  // A gateway's refusal passes, and says nothing about what was asked for either.
  if (status === 403 && detail === undefined) return cloudError(502, '请求失败，请检查输入后重试')
  if (typeof detail === 'string') return cloudError(status, detail)
  const code = isRecord(detail) && typeof detail.code === 'string' ? detail.code : ''
  if (code === 'PORTRAIT_PREP_REQUIRED')
    return cloudError(status, '请先完成本地人像美化', status === 422 ? code : undefined)
  // Other codes are dropped, because pages take some of them for a change of account.
  return cloudError(status, '请求失败，请检查输入后重试', code.startsWith('TEXT_REQUEST_') ? code : undefined)
}

/** The session that a call belongs to. Without an `ownerId`, no user was signed in when it started. */
export type ExpectedSession = { ownerId: string | undefined; generation: number }

export type ExchangeOptions = {
  method: string
  headers?: Record<string, string>
  /** A function is called for every send, so that a second one streams from the start. */
  body?: string | (() => ReadableStream<Uint8Array>)
  /** Milliseconds that each send may take, or the caller's own signal. */
  limit: number | AbortSignal
}

export type Exchange = (path: string, options: ExchangeOptions, expectedSession?: ExpectedSession) => Promise<unknown>

export function sessionNow(manager: CredentialSource): ExpectedSession {
  const { user, generation } = manager.snapshot()
  return { ownerId: user?.id, generation }
}

const sessionChanged = () => new Failure('登录账号已变化', { code: 'AUTH_SESSION_CHANGED', status: 401 })
const sessionExpired = () => new Failure('登录已失效', { code: 'AUTH_SESSION_EXPIRED', status: 401 })

/** Fails once the session that the receipt belongs to has ended. */
export function checkIdentity(manager: CredentialSource, receipt: CredentialReceipt): void {
  if (manager.snapshot().generation !== receipt.generation) throw sessionChanged()
}

/** Cancels the body of an unused answer, which frees its connection. */
export async function discard(response: Response): Promise<void> {
  await response.body?.cancel().catch(() => {})
}

/** Runs a check when the headers have arrived, and cancels the body when it fails. */
export async function checkArrival(response: Response, check: () => void): Promise<void> {
  try {
    check()
  } catch (error) {
    await discard(response)
    throw error
  }
}

/**
 * Sends a request as the signed-in account, and once more with a refreshed token after a 401. An answer is never handed
 * to another session.
 */
export function createExchange({
  apiOrigin,
  account,
  fetcher,
}: {
  apiOrigin: string
  account: () => CredentialSource
  fetcher: typeof fetch
}): Exchange {
  async function send(
    path: string,
    { method, headers, body, limit }: ExchangeOptions,
    manager: CredentialSource,
    receipt: CredentialReceipt,
  ): Promise<unknown> {
    const check = () => checkIdentity(manager, receipt)
    check()
    if (!receipt.token) throw sessionExpired()
    let response: Response
    try {
      response = await fetcher(apiOrigin + path, {
        method,
        headers: { ...headers, Authorization: `Bearer ${receipt.token}` },
        redirect: 'error',
        signal: typeof limit === 'number' ? AbortSignal.timeout(limit) : limit,
        ...(typeof body === 'function' ? { body: body(), duplex: 'half' } : { body }),
      })
    } catch {
      check()
      return cloudError(503, '云端连接中断，请核对原请求结果')
    }
    await checkArrival(response, check)
    try {
      return await responseJSON(response, path, apiOrigin)
    } finally {
      // In `finally`, because a change of account takes precedence over an unreadable answer.
      check()
    }
  }

  return async (path, options, expectedSession) => {
    const manager = account()
    try {
      const now = sessionNow(manager)
      if (expectedSession && (expectedSession.ownerId !== now.ownerId || expectedSession.generation !== now.generation))
        throw sessionChanged()
      let receipt = await manager.credentials(false, expectedSession?.generation)
      const first = await send(path, options, manager, receipt)
      if (!isUnauthorized(first)) return first
      receipt = await manager.credentials(true, receipt.generation)
      const second = await send(path, options, manager, receipt)
      if (!isUnauthorized(second)) return second
      await manager.invalidate(receipt.generation)
      throw sessionExpired()
    } catch (error) {
      return accountEnvelope(error)
    }
  }
}

/**
 * Only JSON answers count: a gateway's own 401 page says nothing about the token, and the reader gives it another
 * status.
 */
const isUnauthorized = (answer: unknown) => isCloudError(answer) && answer.cloudError.status === 401

const unconfirmed = ['AUTH_UNAVAILABLE', 'AUTH_INVALID_RESPONSE', 'AUTH_REQUEST_FAILED', 'AUTH_STATE_CHANGING']

/** Converts failures of the account session into error envelopes; all others are rethrown. */
function accountEnvelope(error: unknown): CloudErrorEnvelope {
  const code = codeOf(error)
  if (code === 'AUTH_SESSION_CHANGED') return cloudError(401, '登录账号已变化，请在当前账号重新操作', code)
  if (code === 'AUTH_SESSION_EXPIRED') return cloudError(401, '登录已失效，请重新登录', code)
  if (code === undefined || !unconfirmed.includes(code)) throw error
  // Never a client error: it would count as the answer to the request, which wasn't sent or has no answer.
  return cloudError(Math.max(502, (error as Failure).status ?? 503), '暂时无法确认登录状态，请重试', code)
}
