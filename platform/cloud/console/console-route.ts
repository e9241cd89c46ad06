import type { PlainRecord } from '#common/checks.ts'
import type { AnswerOf, BodyOf, PathAt, RequestAt } from '#common/cloud/contract.ts'
import type { ConsoleRequests } from '#common/cloud/policies/private-customer-policy.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { consoleRoot } from '#common/console/access.ts'
import type { Core } from '../core/core.ts'
import { type Call, type Given, type NamesIn, type Route, refusal, type Sent } from '../core/route.ts'
import type { PlatformWork } from './platform-work.ts'
import type { Access } from './store/access.ts'
import type { Desks } from './store/desk.ts'
import type { Desk } from './store/records.ts'
import { isAllowed, menusOf } from './team/permissions.ts'

type Options = Pick<Route, 'create'> & {
  /** Also answers whoever has just closed the team. */
  evenClosed?: boolean
}
type Request<Method extends string, Path extends string> = RequestAt<ConsoleRequests, Method, Path>
/** One row of the console: a path below its root, and what it does at the caller's desk. */
export type On = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<ConsoleRequests, Method, Path>,
  handle: (
    desk: Desk,
    call: Omit<Call, 'params' | 'body'> & {
      params: { [Name in NamesIn<Path>]: string }
      body: Sent<BodyOf<Request<Method, Path>>>
    },
  ) => Given<AnswerOf<Request<Method, Path>>>,
  options?: Options,
) => Route

/** A row that needs no desk. */
export const besideDesks = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<ConsoleRequests, Method, Path>,
  handle: (call: Call) => Given<AnswerOf<Request<Method, Path>>>,
): Route => ({ method, path: `${consoleRoot}${path}`, handle })

export const consoleRows =
  (desks: Desks, { settle }: Pick<PlatformWork, 'settle'>, access: Access): On =>
  (method, path, handle, { evenClosed, ...options } = {}): Route => ({
    method,
    path: `${consoleRoot}${path}`,
    ...options,
    handle(call) {
      const desk = desks.enter(call, evenClosed)
      settle(desk)
      // What a role may do with records depends on their kind.
      const { kind = '' } = call.params as { kind?: string }
      if (!isAllowed(menusOf(desk, access), method, path.replace('<kind>', kind)))
        throw refusal(403, '你的角色没有这项权限')
      return handle(desk, call as never)
    },
  })

/** One page of a list that is already in its order. */
export function pageOf<Item>(items: readonly Item[], query: URLSearchParams | PlainRecord, most = 100) {
  const read = (name: string) => (query instanceof URLSearchParams ? query.get(name) : query[name])
  const offset = Number(read('offset') ?? 0)
  const end = offset + Number(read('limit') ?? most)
  return { items: items.slice(offset, end), total: items.length, has_more: end < items.length }
}

/** What was made at a path, by the key under which it was sent. */
export const storedUnder = (on: On, { find }: Core['ledger'], path: `/${string}`, look = `${path}/<key>`): Route =>
  on('GET', look as '/outreach/media/uploads/<key>', ({ userId }, { params }) => {
    const found = find(userId, params.key, `POST ${consoleRoot}${path}`)
    if (found.state === 'found') return found.value as { id: string }
    // Whoever hears that nothing was stored sends it again.
    throw found.state === 'none' ? refusal(404, '原请求尚未保存') : refusal(503, '原请求仍在处理，请稍后查询')
  })
