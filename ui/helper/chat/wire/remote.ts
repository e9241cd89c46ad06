import type { RemoteAnswer, RemoteMethods } from '#common/agent/wire.ts'
import { Failure } from '#common/failure.ts'
import { backOff, pause } from '#common/waiting.ts'
import type { Result } from '../contract.ts'

export type Method = keyof RemoteMethods
export type Remote = ReturnType<typeof createRemote>

/** Error code for a lost answer, which leaves open whether the host has carried out the request. */
export const unreachable = 'page/unreachable'

const sentences: Record<number, string> = {
  401: '登录已失效，请重新打开生意帮手',
  413: '内容太大，请减少后再试',
}

const argsOf = (method: Method, request: unknown) => {
  if (method === 'session/list') return { _request: request }
  return method === 'workspace/initializeDefault' ? {} : { request }
}

/** The client of the host that serves this page. URLs are relative, as the phone opens the page under a longer path. */
export function createRemote(send: typeof fetch = (...input) => fetch(...input)) {
  async function call<Name extends Method>(
    method: Name,
    request: RemoteMethods[Name][0],
    options: { signal?: AbortSignal; keepalive?: boolean } = {},
  ): Promise<Result<RemoteMethods[Name][1]>> {
    const body = { type: 'client-request', rpcId: randomId(), method, payload: { args: argsOf(method, request) } }
    const failed = (message: string, code = unreachable) => ({ ok: false as const, error: { code, message } })
    const silent = '生意帮手暂时没有响应，请重试'
    try {
      const response = await send(`api/${method}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        ...options,
      })
      if (!response.ok) {
        const known = sentences[response.status]
        return failed(known ?? silent, known ? `http/${response.status}` : unreachable)
      }
      const { result } = (await response.json()) as Partial<RemoteAnswer>
      // A gateway on the way to the phone may answer in the host's place, with 200 and a JSON of its own.
      if (typeof result?.ok !== 'boolean') return failed(silent)
      return result as Result<RemoteMethods[Name][1]>
    } catch {
      return failed('连不上生意帮手，请稍后重试')
    }
  }

  return {
    call,
    /** Retries with back-off while no answer arrives and the request is wanted. Only for idempotent requests. */
    async callWithRetry<Name extends Method>(
      method: Name,
      request: RemoteMethods[Name][0],
      { signal, isWanted = () => true }: { signal?: AbortSignal; isWanted?(): boolean } = {},
    ): Promise<Result<RemoteMethods[Name][1]>> {
      for (let attempts = 1; ; attempts++) {
        const result = await call(method, request, { signal })
        if (result.ok || result.error.code !== unreachable || attempts === 20) return result
        await pause(backOff(attempts))
        if (!isWanted()) return result
      }
    },
    /** Resolves to the answer; throws a refusal with its message and code. */
    async ask<Name extends Method>(method: Name, request: RemoteMethods[Name][0]): Promise<RemoteMethods[Name][1]> {
      const result = await call(method, request)
      if (result.ok) return result.value
      throw new Failure(result.error.message, { code: result.error.code })
    },
  }
}

/** A random UUID. `crypto.randomUUID` requires a secure origin, which the phone's may not be. */
export function randomId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80
  const digits = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
