import type { PlainRecord } from '#common/checks.ts'
import type { AnswerOf, BodyOf, PathAt, RequestAt } from '#common/cloud/contract.ts'
import type { ConsoleRequests } from '#common/cloud/policies/private-customer-policy.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { consoleRoot } from '#common/console/access.ts'
import type { Core } from '../core/core.ts'
import { type Call, type HandlerResult, type NamesIn, type Route, refusal, type UncheckedBody } from '../core/route.ts'
import { type Access, isAllowed, menusOf } from './permissions.ts'
import type { PlatformWork } from './platform-work.ts'
import type { Session } from './records.ts'
import type { Workspaces } from './workspaces.ts'

type Options = Pick<Route, 'create'> & {
  /** The request also works in a workspace that has been closed. */
  evenClosed?: boolean
}
type Request<Method extends string, Path extends string> = RequestAt<ConsoleRequests, Method, Path>
/** Defines a route of the console: a path below its root, handled in the caller's session. */
export type OnRequest = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<ConsoleRequests, Method, Path>,
  handle: (
    session: Session,
    call: Omit<Call, 'params' | 'body'> & {
      params: { [Name in NamesIn<Path>]: string }
      body: UncheckedBody<BodyOf<Request<Method, Path>>>
    },
  ) => HandlerResult<AnswerOf<Request<Method, Path>>>,
  options?: Options,
) => Route

/** A route that needs no workspace. */
export const withoutSession = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<ConsoleRequests, Method, Path>,
  handle: (call: Call) => HandlerResult<AnswerOf<Request<Method, Path>>>,
): Route => ({ method, path: `${consoleRoot}${path}`, handle })

export const onConsoleRequest =
  (workspaces: Workspaces, { settle }: Pick<PlatformWork, 'settle'>, access: Access): OnRequest =>
  (method, path, handle, { evenClosed, ...options } = {}): Route => ({
    method,
    path: `${consoleRoot}${path}`,
    ...options,
    handle(call) {
      const session = workspaces.enter(call, evenClosed)
      settle(session)
      // The permission for records depends on their kind.
      const { kind = '' } = call.params as { kind?: string }
      if (!isAllowed(menusOf(session, access), method, path.replace('<kind>', kind)))
        throw refusal(403, '你的角色没有这项权限')
      return handle(session, call as never)
    },
  })

/** One page of a sorted list. */
export function pageOf<Item>(items: readonly Item[], query: URLSearchParams | PlainRecord, most = 100) {
  const read = (name: string) => (query instanceof URLSearchParams ? query.get(name) : query[name])
  const offset = Number(read('offset') ?? 0)
  const end = offset + Number(read('limit') ?? most)
  return { items: items.slice(offset, end), total: items.length, has_more: end < items.length }
}

/** A route that looks up, by idempotency key, what a POST to `path` has created. */
export const storedUnder = (
  on: OnRequest,
  { find }: Core['ledger'],
  path: `/${string}`,
  look = `${path}/<key>`,
): Route =>
  on('GET', look as '/outreach/media/uploads/<key>', ({ userId }, { params }) => {
    const found = find(userId, params.key, `POST ${consoleRoot}${path}`)
    if (found.state === 'found') return found.value as { id: string }
    // A 404 has the client send the request again, so one that is still running gets a 503.
    throw found.state === 'none' ? refusal(404, '原请求尚未保存') : refusal(503, '原请求仍在处理，请稍后查询')
  })
