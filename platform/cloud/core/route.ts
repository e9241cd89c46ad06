import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { PublicUser } from '#common/account.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudAnswer, CloudBody, CloudRequests, RequestAt } from '#common/cloud/contract.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { pathForms } from '#common/cloud/request-rows.ts'
import type { SignInBodies, SignInPath, TokenPath, UploadPath } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import type { Core } from './core.ts'
import type { Form } from './multipart.ts'

/** The parameter names of a path pattern. */
export type NamesIn<Path extends string> = Path extends `${string}<${infer Name}>${infer Rest}`
  ? Name | NamesIn<Rest>
  : never

/**
 * Compiles a path pattern like `/v1/assets/<id>/media` to an expression with one group per parameter.
 * `<id>`, `<sha>`, `<key>` and `<slug>` have their own forms, any other name is one path segment; `*` is any rest.
 */
export function pathPattern(path: string): RegExp {
  const parts = path.split(/(<\w+>|\*)/).map(part => {
    if (part === '*') return '.*'
    const name = /^<(\w+)>$/.exec(part)?.[1]
    return name ? `(?<${name}>${pathForms.get(name) ?? '[^/]+'})` : part.replace(/[.~+?()[\]{}|^$\\]/g, '\\$&')
  })
  return new RegExp(`^${parts.join('')}$`)
}

/** One request as its route sees it. */
export type Call<Path extends string = string> = {
  /** The signed-in user. On an open route without a valid token, reading it fails with 401. */
  readonly user: PublicUser
  /** The bearer token as it came. */
  bearer: string | null
  params: { [Name in NamesIn<Path>]: string }
  query: URLSearchParams
  headers: IncomingHttpHeaders
  /** The JSON body; empty where none was sent. */
  body: PlainRecord
  /** The multipart form of a `form` route. Files that the route doesn't move away are removed after the answer. */
  form: Form
  key: string | null
  /** The request itself, for `raw` routes. */
  request: IncomingMessage
}

/** An answer that is more than a JSON value with status 200. */
export class Reply {
  readonly status: number
  readonly headers: Record<string, string | number>
  readonly body: () => Iterable<Uint8Array | string> | AsyncIterable<Uint8Array | string>

  constructor(status: number, headers: Record<string, string | number>, body: Reply['body']) {
    this.status = status
    this.headers = headers
    this.body = body
  }
}

export type Route = {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  path: string
  /** Works without signing in. */
  open?: boolean
  /** Not checked against the allow-list: the main process sends it by itself, like open routes and forms. */
  unlisted?: boolean
  /** Creates something or costs money: the same user and idempotency key get the first answer again. */
  create?: boolean
  /** The body is a multipart form whose files may have this many bytes each. */
  form?: { maxFileBytes: number }
  /** The route reads the body itself, as a stream. */
  raw?: boolean
  /** A JSON value, nothing (204) or a `Reply`; a `Failure` becomes the refusal with its status. */
  handle(call: Call): unknown
}

/** The path itself, if the contract has it. */
type RoutePath<Method extends string, Path extends string> = [RequestAt<CloudRequests, Method, Path>] extends [never]
  ? Extract<CloudRequests, { method: Method }>['path']
  : Path

/** What a handler may return: the answer type of the contract, or a whole reply. */
export type HandlerResult<Answer> = unknown extends Answer
  ? unknown
  : WithPath<Answer> | Reply | Promise<WithPath<Answer> | Reply>
/** A route may return a `path` on the cloud instead of a `url`; the client completes it. */
type WithPath<Answer> = Answer extends { url: string } ? Answer | (Omit<Answer, 'url'> & { path: string }) : Answer

/** The body's known members, still unchecked. */
export type UncheckedBody<Body> = unknown extends Body ? PlainRecord : { readonly [Name in MemberOf<Body>]?: unknown }
type MemberOf<Body> = Body extends Body ? keyof Body : never

type Handler<Path extends string, Body, Answer> = {
  handle(call: Omit<Call<Path>, 'body'> & { body: UncheckedBody<Body> }): HandlerResult<Answer>
}
/** A request without a row in the contract, because the client sends it past the allow-list. */
type UnlistedPath<Path extends string> =
  | { open: true; path: Path extends `/v1/auth/${string}` | `/v1/public/wechat-login/${string}` ? SignInPath : Path }
  | { unlisted: true; path: TokenPath }
  | { form: NonNullable<Route['form']>; path: UploadPath }
type UnlistedBody<Path extends string> = Path extends SignInPath ? SignInBodies[Path] : unknown

/** Defines a route. The types of its parameters, body and answer follow from the path and the contract. */
export function route<Path extends string>(
  row: Omit<Route, 'path' | 'handle'> & { path: Path } & UnlistedPath<Path> &
    Handler<Path, UnlistedBody<Path>, unknown>,
): Route
export function route<Method extends CloudMethod, Path extends string>(
  row: Omit<Route, 'method' | 'path' | 'handle'> & { method: Method; path: RoutePath<Method, Path> } & Handler<
      Path,
      CloudBody<Method, Path>,
      CloudAnswer<Method, Path>
    >,
): Route
export function route(row: Route): Route {
  return row
}

/**
 * Handles a WebSocket upgrade. A `Failure` refuses it with its status, as long as nothing was written.
 */
export type Upgrade = (request: IncomingMessage, connection: Duplex, head: Buffer) => Promise<void>

/** Everything under one part of the cloud's paths: one file in `routes/`. */
export type Routes = (core: Core) => Route[]

export const refusal = (status: number, message: string, code?: string) => new Failure(message, { status, code })

export function json(status: number, value: unknown): Reply {
  const bytes = Buffer.from(JSON.stringify(value))
  const headers = { 'Content-Type': 'application/json; charset=utf-8', 'Content-Length': bytes.length }
  return new Reply(status, headers, () => [bytes])
}

export const file = (type: string, bytes: Uint8Array) =>
  new Reply(200, { 'Content-Type': type, 'Content-Length': bytes.length }, () => [bytes])

/** The records of a list that was sent; none where it is no list. */
export const recordsIn = (value: unknown): PlainRecord[] => (Array.isArray(value) ? value.filter(isRecord) : [])

/** Optimistic lock: fails when the record has changed since the caller read it. */
export function checkVersion(expected: unknown, current: number) {
  if (expected !== current) throw refusal(409, '内容已在别处更新，请重新打开后再修改')
}

/** The cloud's origin as the caller reaches it, for URLs in answers. */
export const originOf = ({ headers }: Pick<Call, 'headers'>) => `http://${headers.host}`
