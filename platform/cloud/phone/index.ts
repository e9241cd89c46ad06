import type { IncomingMessage } from 'node:http'
import { type WebSocket, WebSocketServer } from 'ws'
import { HELPER_PATH } from '#common/phone/calls.ts'
import { CHANNEL_PATH, MAX_BODY, MAX_FRAME, validRequest } from '#common/phone/frames.ts'
import { type Call, Reply, type Route, type Routes, refusal, route } from '../core/route.ts'
import { type Answer, BrokenOff, createDesktops, socketOptions } from './desktops.ts'
import { createVisitors, pageRoutes } from './page-routes.ts'

const methods: readonly Route['method'][] = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE']

/** Injected into the helper's page, as an app's web view would: lets it save files to the phone. */
const webViewScript = '<script type="module" src="/~phone/web-view.js"></script>'

/** Cuts the phone's connection when the answer breaks off, so that a part can't be taken for the whole. */
async function* streamed({ body }: Answer, { socket }: IncomingMessage) {
  try {
    yield* body
  } catch (error) {
    socket.destroy()
    throw error
  }
}

async function withWebView(answer: Answer, request: IncomingMessage): Promise<Buffer> {
  const parts: Uint8Array[] = []
  for await (const part of streamed(answer, request)) parts.push(part)
  return Buffer.from(
    Buffer.concat(parts)
      .toString('utf8')
      .replace('<head>', () => `<head>${webViewScript}`),
  )
}

/**
 * The relay between phones and their owner's computer. Requests become frames on the socket that the computer opened.
 */
export const phoneRoutes: Routes = core => {
  const desktops = createDesktops(core)
  const visitors = createVisitors(core)
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME, ...socketOptions })

  async function relay({ request, headers }: Call, path: string): Promise<Reply> {
    const user = visitors.userOf(headers)
    const desktop = desktops.get(user.id)
    const { method = '' } = request
    const size = Number(headers['content-length'] ?? 0)
    const contentType = headers['content-type'] ?? ''
    // The desktop would close its connection over a request of unknown length.
    if (headers['transfer-encoding'] !== undefined) throw refusal(411, '请求缺少长度')
    if (size > MAX_BODY) throw refusal(413, '内容太大，请减少后再试')
    if (!validRequest({ method, path, size, contentType })) throw refusal(422, '请求无效')

    const hungUp = new AbortController()
    request.socket.once('close', () => hungUp.abort())
    const body = request.iterator({ destroyOnReturn: false })
    const answer = await desktop
      .request({ method, path, size, contentType, body, signal: hungUp.signal })
      .catch(error => {
        if (error instanceof BrokenOff) request.socket.destroy()
        throw error
      })
    const isEntry = /^\/helper\/(\?|$)/.test(path) && answer.contentType.startsWith('text/html')
    const page = isEntry && visitors.byCookie(headers) ? await withWebView(answer, request) : null
    const length = page?.length ?? answer.contentLength
    const head = {
      'Content-Type': answer.contentType,
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'no-store',
      ...(length !== undefined && { 'Content-Length': length }),
    }
    return new Reply(answer.status, head, () => (page ? [page] : streamed(answer, request)))
  }

  /** A browser that navigates to the helper would show a refusal as JSON: it is redirected to the phone's page. */
  async function open(call: Call, path: string): Promise<Reply> {
    return relay(call, path).catch(error => {
      if (call.headers['sec-fetch-dest'] !== 'document' || call.request.socket.destroyed) throw error
      return new Reply(302, { Location: '/~phone', 'Content-Length': 0 }, () => [])
    })
  }

  core.upgrades.set('/v1/desktop-relay/connect', desktops.connect)
  core.upgrades.set(HELPER_PATH.slice(0, -1) + CHANNEL_PATH, async (request, connection, head) => {
    const { headers } = request
    const desktop = desktops.get(visitors.userOf(headers).id)
    const isVisitor = visitors.byCookie(headers) !== undefined
    let phone: WebSocket | null = null
    const channel = await desktop.openChannel({
      message(bytes, text) {
        // The user may have signed out on the phone meanwhile.
        if (isVisitor && !visitors.byCookie(headers)) phone?.close(1008)
        else phone?.send(bytes, { binary: !text })
      },
      close: code => phone?.close(code),
    })
    if (connection.destroyed) return channel.close(1001)
    // The phone's end opens last and synchronously, so that no message of either side is lost.
    sockets.handleUpgrade(request, connection, head, socket => {
      phone = socket
      socket.on('error', () => socket.terminate())
      socket.on('close', code => channel.close(code))
      socket.on('message', (data: Buffer, binary) => {
        socket.pause()
        channel.send(data, !binary).then(
          () => socket.resume(),
          () => socket.close(1001),
        )
      })
    })
  })

  return [
    route({
      method: 'POST',
      path: '/v1/desktop-relay/connect-ticket',
      unlisted: true,
      handle: ({ user }) => desktops.ticket(user.id),
    }),
    route({
      method: 'POST',
      path: '/v1/desktop-relay/rpc',
      open: true,
      raw: true,
      handle: call => relay(call, '/rpc'),
    }),
    route({
      method: 'GET',
      path: '/v1/desktop-relay/rpc/by-key/<key>',
      open: true,
      raw: true,
      handle: call => relay(call, `/rpc/by-key/${call.params.key}`),
    }),
    ...methods.map(method =>
      route({
        method,
        path: `${HELPER_PATH}*`,
        open: true,
        raw: true,
        handle(call) {
          const { pathname, search } = new URL(call.request.url ?? '', 'http://127.0.0.1')
          return open(call, pathname.slice('/v1/desktop-relay'.length) + search)
        },
      }),
    ),
    ...pageRoutes({ core, desktops, visitors }),
  ]
}
