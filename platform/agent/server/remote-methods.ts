/*
 * Turns a POST body into a method call and the outcome into JSON. `handle` reads and parses the
 * body, `call` looks the method up in `opened` and catches whatever it throws, and the answer goes
 * out with status 200 even when the method failed. `opened` starts with the runtime's own methods;
 * plugins add theirs through `service` and lose them when their effect is undone.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { RemoteAnswer, RemoteMethods } from '#common/agent/wire.ts'
import { isRecord } from '#common/checks.ts'
import { codeOf, sentenceOf } from '#common/failure.ts'
import type { HostContext, HostServices } from '../contract.ts'
import { RemoteError } from '../remote.ts'
import { plain } from './web-server.ts'

/** Room for an attachment of 20 MB as Base64. */
const LONGEST_BODY = 32 * 1024 * 1024

/**
 * The `never` parameter lets methods with different request types share one table. Nothing checks
 * the fields of a request on the way, so each method has to do that itself.
 */
type Methods = Record<string, (request: never) => unknown>
export type OwnMethods = {
  [Name in keyof RemoteMethods]?: (
    request: RemoteMethods[Name][0],
  ) => Promise<RemoteMethods[Name][1]> | RemoteMethods[Name][1]
}

async function readBody(request: IncomingMessage): Promise<string | null> {
  const parts: Buffer[] = []
  let length = 0
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length
    // 20 MB become about 26.7 MB as Base64, which fits. Null means too long and differs from an
    // empty body, which gives an empty string.
    if (length > LONGEST_BODY) return null
    parts.push(part)
  }
  return Buffer.concat(parts).toString('utf8')
}

/** Answers POST api/<method>: the runtime's own methods, and those that plugins expose. */
export function createRemoteMethods(own: OwnMethods) {
  const opened = new Map<string, Methods[string]>(Object.entries(own as Methods))

  async function call(method: string, body: unknown): Promise<RemoteAnswer['result']> {
    try {
      // The expected shape is `{ payload: { args: { request: {…} } } }`. A missing `request`
      // counts as an empty one.
      const payload = isRecord(body) && isRecord(body.payload) ? body.payload : null
      if (!payload || !isRecord(payload.args)) throw new RemoteError('gateway/arguments-invalid', '请求内容无效')
      const found = opened.get(method)
      if (!found) throw new RemoteError('gateway/not-found', '没有这项操作')
      const { request = {} } = payload.args
      if (!isRecord(request)) throw new RemoteError('gateway/arguments-invalid', '请求内容无效')
      // JSON leaves out undefined, so a method without a result answers null.
      return { ok: true, value: (await found(request as never)) ?? null }
    } catch (error) {
      const code = codeOf(error)
      const details = isRecord(error) ? error.details : undefined
      // Codes with a slash, such as 'gateway/not-found', are ordinary refusals. Other errors are
      // logged, since the caller gets little more than a sentence.
      if (!code?.includes('/')) console.error(`${method} failed:`, error)
      const message = sentenceOf(error, '这一步没有完成，请重试')
      return { ok: false, error: { code: code ?? 'gateway/failed', message, details: details ?? {} } }
    }
  }

  return {
    service: (caller: HostContext): HostServices['typert'] => ({
      expose: (namespace, methods) =>
        caller.effect(() => {
          const names = Object.entries(methods).map(([name, method]) => [`${namespace}/${name}`, method] as const)
          for (const [name, method] of names) {
            // The runtime's own names are in the map from the start, so a plugin can't replace
            // them.
            if (opened.has(name)) throw new Error(`The remote method ${name} exists already`)
            opened.set(name, method as Methods[string])
          }
          return () => {
            for (const [name] of names) opened.delete(name)
          }
        }, `remote ${namespace}`),
    }),

    async handle(method: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
      const text = await readBody(request)
      if (text === null) {
        // The rest of the body was not read, so this connection can't carry another request.
        response.setHeader('Connection', 'close')
        return plain(response, 413)
      }
      let body: unknown = null
      try {
        body = JSON.parse(text)
      } catch {
        // `call` refuses it like any other body without arguments.
      }
      const answer: RemoteAnswer = { result: await call(method, body) }
      // The length header counts bytes, and Chinese text has more bytes than characters.
      const bytes = Buffer.from(JSON.stringify(answer))
      response.writeHead(200, {
        'Content-Type': 'application/json; charset=utf-8',
        'Content-Length': bytes.length,
        'Cache-Control': 'no-store',
      })
      response.end(bytes)
    },
  }
}
