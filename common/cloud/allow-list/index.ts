/*
 * Decides whether a request may be sent, how large its body may be and how long one attempt may
 * take. The families' rows and limits are compiled once, when the module loads; each request is
 * then matched against them, with separate policies for default settings and the console.
 */
import { isId, isKey, isRecord } from '../../checks.ts'
import { BODY_TOO_LARGE, USUAL_BODY_LIMIT } from '../exchange.ts'
import { validRequest as validDefaultSettings } from '../policies/default-settings-policy.ts'
import { validRequest as validConsoleRequest } from '../policies/private-customer-policy.ts'
import { type Family, type PathLimits, pathPattern, rowFinder, rowsOf } from '../request-rows.ts'
import { families } from './families/index.ts'
import { uncalled } from './families/uncalled.ts'

const allowed = [...families, uncalled]
/**
 * A request without a row isn't refused at once, because later checks choose the message.
 */
const findRow = rowFinder(allowed.flatMap(rowsOf))

const limits = allowed.flatMap((family: Family) =>
  Object.entries<PathLimits>(family.limits ?? {}).map(([path, limit]) => ({ pattern: pathPattern(path), ...limit })),
)
/**
 * Kept apart from the times, so that a pattern with only a size can't hide a time set elsewhere.
 * Within each list the first match wins.
 */
const sizes = limits.filter(({ size }) => size !== undefined)
const times = limits.filter(({ time }) => time !== undefined)

function sizeLimit(path: string, body: unknown): number {
  const size = sizes.find(({ pattern }) => pattern.test(path))?.size ?? USUAL_BODY_LIMIT
  // A function lets the limit depend on the body, such as on its kind.
  return typeof size === 'function' ? size(body) : size
}

/** The timeout of one attempt, in milliseconds. */
export const requestTimeLimit = (path: string): number =>
  times.find(({ pattern }) => pattern.test(path))?.time ?? 30_000

/**
 * Throws unless the request is allowed. The order of the checks matters: the first failing one determines the message.
 */
export function validateRequest(input: unknown): void {
  const request = isRecord(input) ? input : {}
  const { body, idempotencyKey, workspaceId } = request
  const path = typeof request.path === 'string' ? request.path : ''

  // No slash at the end, so that a query like `?x=1` also gets this sentence.
  if (path.startsWith('/v1/me/default-settings')) {
    if (!validDefaultSettings(request)) throw new Error('默认设置请求无效')
    return
  }

  const row = findRow(request)
  if (path.startsWith('/v1/ip-companion/')) {
    if (workspaceId !== undefined) throw new Error('账号诊断不接受其他工作区范围')
    if (!row) throw new Error('账号采集请求无效')
    return
  }
  if (path === '/v1/mentor/agent-config' && !row) throw new Error('导师规则请求无效')
  if (path === '/v1/mentor/knowledge/search' && !row) throw new Error('导师知识查询无效')

  const ofConsole = path.startsWith('/v1/private-customer/')
  // An empty workspace counts as given and is refused, even for the console.
  if (workspaceId !== undefined && !(ofConsole && isId(workspaceId))) throw new Error('企业范围无效')
  if (!row && !(ofConsole && validConsoleRequest(request))) throw new Error('不允许的云端请求')
  if (row?.refusesExtras && (body !== undefined || idempotencyKey !== undefined)) throw new Error(row.refusesExtras)
  if (body && JSON.stringify(body).length > sizeLimit(path, body)) throw new Error(BODY_TOO_LARGE)
  if (idempotencyKey && !isKey(idempotencyKey)) throw new Error('请求标识无效')
}
