import { isKey, isRecord, type PlainRecord } from '../checks.ts'
import { recordKinds } from '../console/records.ts'
import type { Reader } from './answers/shapes.ts'
import type { Check } from './request-checks.ts'

export type CloudMethod = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** The rules for one request. Omitted members aren't checked. */
export type RequestRule = {
  /** `none`: no idempotency key, not even an empty one. */
  key?: 'none' | 'required'
  /** `none`: no body, not even an empty one. */
  body?: 'none' | Check
  /** Checks the decoded query as a record of strings. A missing query is an empty record. */
  query?: Check
  /** The error message if a request has a body or a key although neither is expected. */
  refusesExtras?: string
  /** Validates the cloud's answer for all callers; throws if it is unusable. */
  answer?: Reader<unknown>
}

/** Limits that differ from the defaults. */
export type PathLimits = {
  /** The longest JSON of a body. */
  size?: number | ((body: unknown) => number)
  /** The timeout of one attempt, in milliseconds. */
  time?: number
}

/**
 * The requests of one area of the cloud. `<name>` in a path stands for an entry of `pathForms`, and any other `<…>` for
 * a regular expression.
 */
export type Family = {
  /** "METHOD /path". The whole path must match: a query is either part of it or checked by the row's `query`. */
  rows: Readonly<Record<`${CloudMethod} /v1/${string}`, RequestRule>>
  /** By path, for all methods. A final `*` matches anything. The first matching path applies. */
  limits?: Readonly<Record<`/v1/${string}`, PathLimits>>
}

/** A row with its compiled pattern. The pattern's groups are the variable parts of the path. */
type RequestRow = RequestRule & { method: string; path: string; pattern: RegExp }

/** A request without body, key and query. */
export const bare = { key: 'none', body: 'none' } as const satisfies RequestRule
/** A request whose body and key are validated by the cloud. */
export const open = {} as const satisfies RequestRule

/** The common variable parts of paths, as regular expressions. */
export const pathForms: ReadonlyMap<string, string> = new Map([
  ['id', '[0-9a-f]{32}'],
  ['key', '[A-Za-z0-9-]{8,80}'],
  ['sha', '[0-9a-f]{64}'],
  ['slug', '[a-z][a-z0-9-]{0,127}'],
  ['record-kind', recordKinds.join('|')],
  // Documents are listed by a separate row, which requires their space.
  ['listed-record-kind', recordKinds.filter(kind => kind !== 'knowledge_document').join('|')],
  ['version-number', '[1-9][0-9]{0,8}'],
  ['official-account', 'wx[A-Za-z0-9]{16}(?::|%3A)wx[A-Za-z0-9]{16}'],
])

export function pathPattern(path: string): RegExp {
  const parts = path.split(/<([^>]+)>/)
  const source = parts.map((part, index) =>
    index % 2 === 1 ? `(${pathForms.get(part) ?? part})` : part.replace(/[.?]/g, '\\$&').replace('*', '[^]*'),
  )
  return new RegExp(`^${source.join('')}$`)
}

export const rowsOf = ({ rows }: Family): RequestRow[] =>
  Object.entries(rows).map(([name, rule]) => {
    const [method = '', path = ''] = name.split(' ')
    return { ...rule, method, path, pattern: pathPattern(path) }
  })

/** The parameters of a query, or null if one is repeated. */
export function parametersOf(query: URLSearchParams): PlainRecord | null {
  const parameters = Object.fromEntries(query)
  return Object.keys(parameters).length === query.size ? parameters : null
}

function startOf(path: string, segments: number): string {
  let end = 0
  for (let count = 0; count < segments; count++) {
    end = path.indexOf('/', end + 1)
    if (end < 0) return path
  }
  return path.slice(0, end)
}

/** Finds the row that accepts a request. Rows are indexed by the beginning of their path for speed. */
export function rowFinder(rows: readonly RequestRow[]): (request: unknown) => RequestRow | undefined {
  const drawers = new Map<string, RequestRow[]>()
  for (const row of rows) {
    const [path = ''] = row.path.split('?')
    const start = startOf(path, 3)
    const drawer = `${row.method} ${start.includes('<') ? startOf(path, 2) : start}`
    drawers.set(drawer, [...(drawers.get(drawer) ?? []), row])
  }

  return request => {
    if (!isRecord(request) || typeof request.method !== 'string' || typeof request.path !== 'string') return undefined
    const { method, path, idempotencyKey, body } = request
    if (path.includes('#')) return undefined
    const mark = path.indexOf('?')
    const address = mark < 0 ? path : path.slice(0, mark)

    const accepts = (row: RequestRow) =>
      row.pattern.test(row.query ? address : path) &&
      (row.key === undefined || (row.key === 'none' ? idempotencyKey === undefined : isKey(idempotencyKey))) &&
      (row.body === undefined || (row.body === 'none' ? body === undefined : row.body(body))) &&
      // Keeps the "?", because `URLSearchParams` removes one: a query that begins with a second "?" would lose it.
      (row.query === undefined || row.query(parametersOf(new URLSearchParams(mark < 0 ? '' : path.slice(mark)))))

    return (
      drawers.get(`${method} ${startOf(address, 3)}`)?.find(accepts) ??
      drawers.get(`${method} ${startOf(address, 2)}`)?.find(accepts)
    )
  }
}
