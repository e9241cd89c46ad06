import { mkdirSync, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse, STATUS_CODES } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { Failure, messageOf } from '#common/failure.ts'
import type { Core, LoggedRequest } from './core.ts'
import { deleteFiles, type Form, readForm } from './multipart.ts'
import type { RequestFaults } from './orders.ts'
import { type Call, json, pathPattern, Reply, type Route, refusal } from './route.ts'

const MAX_JSON = 48 * 1024 * 1024
const MAX_SEEN = 5000

type Found = { route: Route; params: Record<string, string> }

/** Serves the routes over plain HTTP, on this machine only. */
export async function listen({
  core,
  routes,
  incoming,
  port,
}: {
  core: Core
  routes: readonly Route[]
  /** The folder for unfinished uploads; those of an earlier run are removed. */
  incoming: string
  port: number
}) {
  rmSync(incoming, { recursive: true, force: true })
  mkdirSync(incoming, { recursive: true })
  const table = routes.map(route => ({ route, pattern: pathPattern(route.path) }))

  function find(method: string, path: string): Found | null {
    for (const { route, pattern } of table) {
      const match = route.method === (method === 'HEAD' ? 'GET' : method) && pattern.exec(path)
      if (match) return { route, params: { ...match.groups } }
    }
    return null
  }

  async function work(request: IncomingMessage, url: URL, seen: LoggedRequest): Promise<Reply> {
    const method = request.method ?? ''
    const found = find(method, url.pathname)
    if (!found) throw refusal(404, '请求接口尚未发布，请稍后重试')
    const { route, params } = found
    const { headers } = request
    const bearer = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? null
    const user = route.open ? null : core.accounts.userOf(bearer)
    const key = headers['idempotency-key']?.toString() || null
    if (key !== null && !isKey(key)) throw refusal(422, '请求标识无效')

    const form: Form = route.form
      ? await readForm(request, incoming, route.form.maxFileBytes)
      : { fields: {}, files: {} }
    try {
      const sent = route.form || route.raw ? undefined : await readJson(request)
      if (!route.open && !route.form && !route.raw && !route.unlisted) checkListed(route, request, sent, key)
      // Bodies of open routes contain codes and tokens, so they aren't logged.
      if (!route.open) seen.body = sent && redacted(sent)
      const body = sent ?? {}
      const call: Call = {
        get user() {
          return user ?? core.accounts.userOf(bearer)
        },
        bearer,
        params,
        query: url.searchParams,
        headers,
        body,
        form,
        key,
        request,
      }
      const handle = () => route.handle(call)
      const compared = route.form ? { ...form.fields, ...fileDigests(form) } : body
      const row = `${route.method} ${route.path}`
      const answer =
        route.create && user && key
          ? await core.ledger.once({ owner: user.id, key, route: row, path: url.pathname, body: compared }, handle)
          : await handle()
      if (answer instanceof Reply) return answer
      return answer === undefined ? new Reply(204, {}, () => []) : json(200, answer)
    } finally {
      await deleteFiles(form)
    }
  }

  /** Logs a request and returns the faults that were ordered for it. */
  function receive({ method = '', headers }: IncomingMessage, url: URL) {
    const byHand = url.pathname.startsWith('/~')
    const path = (url.pathname + url.search).replace(/(signature=)[^&]+/, '$1…')
    const key = headers['idempotency-key']?.toString() ?? null
    const seen: LoggedRequest = { at: core.clock(), method, path, key, range: headers.range ?? null }
    if (!byHand) {
      core.seen.push(seen)
      core.seen.splice(0, core.seen.length - MAX_SEEN)
    }
    const faults: RequestFaults = byHand ? { waits: [] } : core.orders.meet(method, url.pathname)
    return { seen, faults }
  }

  const urlOf = ({ url }: IncomingMessage) => new URL(url ?? '/', 'http://127.0.0.1')

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const method = request.method ?? ''
    const url = urlOf(request)
    const { seen, faults } = receive(request, url)
    await Promise.all(faults.waits)
    if (faults.ignoreRange) delete request.headers.range

    core.jobs.settle()
    const failed = (error: unknown) => {
      if (request.socket.destroyed) throw error
      return refused(error)
    }
    const done = faults.before ?? (await work(request, url, seen).catch(failed))
    const reply = faults.after ?? done
    if (reply === 'lose') return request.socket.destroy()
    // A client that is still sending would see a broken connection in place of the answer.
    if (!request.readableEnded) for await (const _ of request);
    await send(response, reply, method === 'HEAD', faults.cut)
  }

  async function upgrade(request: IncomingMessage, connection: Duplex, head: Buffer) {
    const url = urlOf(request)
    const { waits, before, after } = receive(request, url).faults
    await Promise.all(waits)
    const fault = before ?? after
    if (fault === 'lose') return connection.destroy()
    if (fault) return refuseSocket(connection, fault.status)
    const take = core.upgrades.get(url.pathname)
    if (!take) return refuseSocket(connection, 404)
    await take(request, connection, head).catch(error => refuseSocket(connection, refused(error).status))
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(error => {
      if (!request.socket.destroyed) console.error('Local cloud:', error)
      request.socket.destroy()
    })
  })
  const sockets = new Set<Duplex>()
  server.on('upgrade', (request, connection, head) => {
    sockets.add(connection)
    connection.on('error', () => connection.destroy())
    connection.once('close', () => sockets.delete(connection))
    upgrade(request, connection, head).catch(() => connection.destroy())
  })
  // No time limit: an upload may take an hour.
  server.requestTimeout = 0
  // Closing an idle connection would reset a request that is just being sent over it.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const { port: bound } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${bound}`,
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
        for (const connection of sockets) connection.destroy()
      }),
  }
}

/** Members with credentials of the shop's accounts and other systems; a proxy's URL may contain some. */
const secretNames = /secret|password|^token$|_token$|encoding_aes_key|^proxy$/

/** A body for the log: without secrets, and with the length of a file in place of its content. */
function redacted(body: PlainRecord): PlainRecord {
  const look = (name: string, value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(each => look('', each))
    if (isRecord(value)) return redacted(value)
    if (typeof value !== 'string' || value === '') return value
    return name === 'content_base64' ? `(${value.length})` : secretNames.test(name) ? '…' : value
  }
  return Object.fromEntries(Object.entries(body).map(([name, value]) => [name, look(name, value)]))
}

const fileDigests = ({ files }: Form) =>
  Object.fromEntries(Object.entries(files).map(([name, { sha256 }]) => [`file ${name}`, sha256]))

/** Refuses requests that the program's allow-list would block, so that no test relies on them. */
function checkListed({ method }: Route, { url, headers }: IncomingMessage, body: unknown, key: string | null) {
  const workspaceId = headers['x-private-customer-workspace']
  try {
    validateRequest({ method, path: url, body, idempotencyKey: key ?? undefined, workspaceId })
  } catch (error) {
    throw refusal(422, messageOf(error))
  }
}

async function readJson(request: IncomingMessage): Promise<PlainRecord | undefined> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    size += piece.length
    if (size > MAX_JSON) throw refusal(413, '请求内容过大')
    pieces.push(piece)
  }
  if (size === 0) return undefined
  try {
    const value: unknown = JSON.parse(Buffer.concat(pieces).toString('utf8'))
    if (isRecord(value)) return value
  } catch {}
  throw refusal(422, '请求内容无效')
}

function refused(error: unknown): Reply {
  if (!(error instanceof Failure)) {
    console.error('Local cloud:', error)
    return json(500, { detail: '服务内部错误，请稍后重试' })
  }
  const { message, code, status = 500 } = error
  return json(status, { detail: code === undefined ? message : { code, message } })
}

const refuseSocket = (connection: Duplex, status: number) =>
  void connection.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`)

async function send(response: ServerResponse, reply: Reply, headOnly: boolean, cut = Number.POSITIVE_INFINITY) {
  // Connections aren't reused, because clients silently repeat a request when a reused one breaks. A reply that may be
  // cut still announces keep-alive: with an announced close, clients would take the part for the whole. The time limit
  // keeps them from sending the next request just before the connection ends, which would lose it.
  const { socket } = response
  const promisesMore = cut !== Number.POSITIVE_INFINITY || !('Content-Length' in reply.headers)
  response.shouldKeepAlive = promisesMore
  response.writeHead(reply.status, { ...reply.headers, ...(promisesMore && { 'Keep-Alive': 'timeout=0' }) })
  let left = cut
  if (!headOnly) {
    for await (const chunk of reply.body()) {
      const piece = Buffer.from(chunk).subarray(0, left)
      left -= piece.length
      await new Promise<void>((resolve, reject) => response.write(piece, error => (error ? reject(error) : resolve())))
      if (left === 0) break
    }
  }
  if (left === 0) socket?.destroySoon()
  else response.end(() => promisesMore && socket?.destroySoon())
}
