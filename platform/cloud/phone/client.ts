import type { PublicUser } from '#common/account.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { LaunchHistory, LaunchReceipt, Persona, RemoteCall } from '#common/phone/calls.ts'

/** What the phone asks of its owner's computer. A failure has the answer's status, or none when no answer came. */
export function createPhoneClient({
  origin = '',
  token,
  send = (...input) => fetch(...input),
}: {
  /** Where the cloud is; a page of its own needs none. */
  origin?: string
  /** Who asks; the page has its cookie. */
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

  /** A call under a key of its own, unless it is one that was made before. */
  const call = (operation: string, args: RemoteCall['args'], key: string = newKey()) =>
    ask('POST', '/v1/desktop-relay/rpc', { operation, args, key } satisfies RemoteCall)

  return {
    ask,
    call,
    /** What became of a call that may have been lost on its way. */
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

/** What the phone's page shows of its user and the computer. */
export type PhoneState = {
  user: PublicUser | null
  /** Null while the computer can't be reached. */
  desktop: { name: string } | null
}
export type PhoneVideo = { id: string; name: string; still?: string }

/** `crypto.randomUUID` is for secure origins only. */
export const newKey = () => Array.from(crypto.getRandomValues(new Uint32Array(4)), part => part.toString(16)).join('-')

/** What the cloud answers in place of a computer that it can't reach. */
export const offlineSentence = '电脑不在线，请在电脑上打开 Morvia AI 并登录'

/**
 * Whether a failed call was certainly not carried out. Of everything else the computer may have done all or nothing:
 * only asking by the key tells.
 */
export const wasRefused = (error: unknown) =>
  error instanceof Failure &&
  ((error.status !== undefined && error.status >= 400 && error.status < 500) || error.message === offlineSentence)
