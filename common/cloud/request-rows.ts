import { isKey, isRecord, type PlainRecord } from '../checks.ts'
import { recordKinds } from '../console/records.ts'
import type { Reader } from './answers/shapes.ts'
import type { Check } from './request-checks.ts'

export type CloudMethod = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** What a row says of a request beyond its method and path. What it leaves out is not examined. */
export type RequestRule = {
  /** `none`: no idempotency key at all, not even an empty one. */
  key?: 'none' | 'required'
  /** `none`: no body at all, not even an empty one. */
  body?: 'none' | Check
  /** Judges the decoded query as a record of texts; a missing query is an empty record. */
  query?: Check
  /** The sentence for a request that adds a body or a key where neither belongs. */
  refusesExtras?: string
  /** Reads the cloud's answer for everybody who asks; fails where it makes no sense. */
  answer?: Reader<unknown>
}

/** Limits that differ from the usual ones. */
export type PathLimits = {
  /** The longest JSON text of a body. */
  size?: number | ((body: unknown) => number)
  /** How long one attempt may take, in milliseconds. */
  time?: number
}

/**
 * The requests of one area of the cloud.
 * In paths, the names in `pathForms` stand for the usual forms, and any other `<…>` for the pattern within.
 */
export type Family = {
  /** "METHOD /path", matched whole: a query is either written out in the path or judged by the row's `query`. */
  rows: Readonly<Record<`${CloudMethod} /v1/${string}`, RequestRule>>
  /** By path, whatever the method; a final `*` stands for anything. The first path that names a limit sets it. */
  limits?: Readonly<Record<`/v1/${string}`, PathLimits>>
}

/** A row as it is matched; the groups of `pattern` are the variable parts of the path. */
type RequestRow = RequestRule & { method: string; path: string; pattern: RegExp }

/** A request that is nothing but its address. */
export const bare = { key: 'none', body: 'none' } as const satisfies RequestRule
/** A request whose body and key are the cloud's to judge. */
export const open = {} as const satisfies RequestRule

/** The usual variable parts of a path, as patterns. */
export const pathForms: ReadonlyMap<string, string> = new Map([
  ['id', '[0-9a-f]{32}'],
  ['key', '[A-Za-z0-9-]{8,80}'],
  ['sha', '[0-9a-f]{64}'],
  ['slug', '[a-z][a-z0-9-]{0,127}'],
  ['record-kind', recordKinds.join('|')],
  // Its documents are listed by another row, which asks for their space.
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

/** The parameters of a query; null when one occurs twice. */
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

/** Answers with the row that accepts a request. Rows are filed by the start of their path, so that few are tried. */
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
      // The mark stays: without it, a query that begins with another one would lose that.
      (row.query === undefined || row.query(parametersOf(new URLSearchParams(mark < 0 ? '' : path.slice(mark)))))

    return (
      drawers.get(`${method} ${startOf(address, 3)}`)?.find(accepts) ??
      drawers.get(`${method} ${startOf(address, 2)}`)?.find(accepts)
    )
  }
}
