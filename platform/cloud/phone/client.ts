import type { PublicUser } from '#common/account.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { LaunchHistory, LaunchReceipt, Persona, RemoteCall } from '#common/phone/calls.ts'

/** The phone's client for its owner's computer. A `Failure` without a status means that no answer came. */
export function createPhoneClient({
  origin = '',
  token,
  send = (...input) => fetch(...input),
}: {
  /** The cloud's origin; not needed by a page that it serves. */
  origin?: string
  /** An access token; the page has a cookie instead. */
  token?: string
  send?: typeof fetch
} = {}) {
  async function ask(method: 'GET' | 'POST', path: string, body?: unknown): Promise<unknown> {
    const response = await send(origin + path, {
      method,
      headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
      body: body === undefined ? undefined : JSON.stringify(body),
    }).catch(cause => {
      throw new Failure('网络连接中断，请稍后重试', { cause })
    })
    const answer: unknown = await response.json().catch(() => null)
    if (response.ok) return answer
    const detail = isRecord(answer) && typeof answer.detail === 'string' ? answer.detail : '服务暂不可用，请稍后重试'
    throw new Failure(detail, { status: response.status })
  }

  /** Calls an operation under an idempotency key, by default a new one. */
  const call = (operation: string, args: RemoteCall['args'], key: string = newKey()) =>
    ask('POST', '/v1/desktop-relay/rpc', { operation, args, key } satisfies RemoteCall)

  return {
    ask,
    call,
    /** Looks up the result of a call whose answer was lost. */
    lookUp: (key: string) => ask('GET', `/v1/desktop-relay/rpc/by-key/${key}`),
    launch: (task: Task) => {
      const { key, ...args } = task
      return call('helper.launch', args, key) as Promise<LaunchReceipt>
    },
    status: (key: string) => call('helper.status', { key }) as Promise<LaunchReceipt>,
    history: () => call('helper.history', {}) as Promise<LaunchHistory>,
    /** One of the services beside the helper's page. */
    async serve(method: string, request: Record<string, unknown>): Promise<unknown> {
      const sent = { type: 'client-request', rpcId: newKey(), method, payload: { args: { request } } }
      const answer = await ask('POST', `/v1/desktop-relay/helper/api/${method}`, sent)
      const result = isRecord(answer) && isRecord(answer.result) ? answer.result : {}
      if (result.ok === true) return result.value
      const { message } = isRecord(result.error) ? result.error : {}
      throw new Failure(typeof message === 'string' ? message : '操作未完成，请重试', { status: 422 })
    },
  }
}

export type PhoneClient = ReturnType<typeof createPhoneClient>
export type Task = { key: string; persona: Persona; text: string; sessionId?: string }

/** The state of the phone's page. */
export type PhoneState = {
  user: PublicUser | null
  /** Null while the computer is offline. */
  desktop: { name: string } | null
}
export type PhoneVideo = { id: string; name: string; still?: string }

/** `crypto.randomUUID` is for secure origins only. */
export const newKey = () => Array.from(crypto.getRandomValues(new Uint32Array(4)), part => part.toString(16)).join('-')

/** The cloud's answer for a computer that is offline. */
export const offlineSentence = '电脑不在线，请在电脑上打开 Morvia AI 并登录'

/**
 * Whether a failed call was certainly not carried out. After any other failure only a look-up by its key can tell.
 */
export const wasRefused = (error: unknown) =>
  error instanceof Failure &&
  ((error.status !== undefined && error.status >= 400 && error.status < 500) || error.message === offlineSentence)
