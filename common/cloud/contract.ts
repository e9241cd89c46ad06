import { families } from './allow-list/families/index.ts'
import type { Reader } from './answers/shapes.ts'
import type { Passed } from './request-checks.ts'
import type { CloudMethod, RequestRule } from './request-rows.ts'

/**
 * The types of all requests, derived from their rows: paths, bodies and answers. Paths are compared segment by segment;
 * a segment with a variable part matches any string.
 */

type Places<Path extends string> = Path extends `${infer Place}/${infer Rest}`
  ? [AnyText<Place>, ...Places<Rest>]
  : [AnyText<Path>]
type AnyText<Place extends string> = Place extends `${string}<${string}` ? string : Place
type Address<Path extends string> = Path extends `${infer Start}?${string}` ? Start : Path
/** A row's path with `string` for its variable parts, as callers write it. */
type Written<Path extends string> = Path extends `${infer Start}<${string}>${infer Rest}`
  ? `${Start}${string}${Written<Rest>}`
  : Path

type RequestOf<Name, Rule> = Name extends `${infer Method} ${infer Path}`
  ? { method: Method; path: Written<Address<Path>>; places: Places<Address<Path>>; rule: Rule }
  : never

/** The requests of one or more tables of rows. */
export type RequestsOf<Rows> = Rows extends Rows
  ? { [Name in keyof Rows]: RequestOf<Name, Rows[Name]> }[keyof Rows]
  : never

type Known = { method: string; path: string; places: string[]; rule: unknown }

type Fitting<Requests extends Known, Method extends string, Asked extends string[]> = Requests extends {
  method: Method
}
  ? Asked extends Requests['places']
    ? Requests
    : never
  : never
/** Exact matches take precedence over rows with variable segments. */
type Closest<Requests extends Known, Asked extends string[]> = [Extract<Requests, { places: Asked }>] extends [never]
  ? Requests
  : Extract<Requests, { places: Asked }>

/** The request with this method and path, or `never`. */
export type RequestAt<Requests extends Known, Method extends string, Path extends string> = Path extends Path
  ? Closest<Fitting<Requests, Method, Places<Address<Path>>>, Places<Address<Path>>>
  : never

/** The path itself if a request has it, else all paths of the method, so that the compiler's error lists them. */
export type PathAt<Requests extends Known, Method extends string, Path extends string> = Path extends Path
  ? [RequestAt<Requests, Method, Path>] extends [never]
    ? Extract<Requests, { method: Method }>['path']
    : Path
  : never

/** The type of the request's body; `undefined` if it has none. */
export type BodyOf<Request extends Known> = Request['rule'] extends { body: infer Body }
  ? Body extends 'none'
    ? undefined
    : Passed<Body>
  : unknown

export type AnswerOf<Request extends Known> = Request['rule'] extends { answer: Reader<infer Answer> }
  ? Answer
  : unknown

/**
 * The arguments after the path: the body, and the idempotency key if the row requires one. For unknown paths anything
 * is accepted, so that the compiler reports the path alone.
 */
export type SentWith<Request extends Known> = [Request] extends [never]
  ? [body?: unknown, idempotencyKey?: string]
  : Request['rule'] extends { key: 'required' }
    ? [body: BodyOf<Request>, idempotencyKey: string]
    : undefined extends BodyOf<Request>
      ? [body?: BodyOf<Request>, idempotencyKey?: string]
      : [body: BodyOf<Request>, idempotencyKey?: string]

/** A function that sends these requests. */
export type CallerOf<Requests extends Known> = <Method extends CloudMethod, Path extends string>(
  method: Method,
  path: PathAt<Requests, Method, Path>,
  ...sent: SentWith<RequestAt<Requests, Method, Path>>
) => Promise<AnswerOf<RequestAt<Requests, Method, Path>>>

/** All requests except the console's. */
export type CloudRequests = RequestsOf<(typeof families)[number]['rows']>

/** The paths of one method, for tables of requests. */
export type CloudPath<Method extends CloudMethod> = Extract<CloudRequests, { method: Method }>['path']
export type CloudAnswer<Method extends CloudMethod, Path extends string> = AnswerOf<
  RequestAt<CloudRequests, Method, Path>
>
export type CloudBody<Method extends CloudMethod, Path extends string> = BodyOf<RequestAt<CloudRequests, Method, Path>>

const isVariable = (place: string) => place.includes('<')

/** Finds the reader of an answer at run time, by the same rules as the types above. */
function readerFinder(tables: readonly Readonly<Record<string, RequestRule>>[]) {
  const drawers = new Map<string, { places: string[]; read: Reader<unknown> | undefined }[]>()
  const drawerOf = (method: string, places: readonly string[]) => `${method} ${places.length}`
  const placesOf = (path: string) => (path.split('?')[0] ?? '').split('/')

  for (const [name, { answer: read }] of tables.flatMap(rows => Object.entries(rows))) {
    const [method = '', path = ''] = name.split(' ')
    const places = placesOf(path)
    const drawer = drawerOf(method, places)
    drawers.set(drawer, [...(drawers.get(drawer) ?? []), { places, read }])
  }

  return (method: string, path: string): Reader<unknown> | undefined => {
    const asked = placesOf(path)
    const fitting = (drawers.get(drawerOf(method, asked)) ?? []).filter(({ places }) =>
      places.every((place, index) => isVariable(place) || place === asked[index]),
    )
    return (fitting.find(({ places }) => !places.some(isVariable)) ?? fitting[0])?.read
  }
}

let findReader: ReturnType<typeof readerFinder> | undefined

/** Validates an answer with the reader of its row; throws if it is unusable. */
export function readAnswer(method: string, path: string, answer: unknown): unknown {
  findReader ??= readerFinder(families.map(({ rows }) => rows))
  const read = findReader(method, path)
  return read ? read(answer) : answer
}
