import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { HostContext, HostServices } from '../contract.ts'

const COOKIE = 'helper'
/**
 * `timingSafeEqual` throws when the lengths differ. Digests are 32 bytes each, whatever was given.
 */
const digest = (text: string) => createHash('sha256').update(text).digest()

export type Handler = (request: IncomingMessage, response: ServerResponse, url: URL) => Promise<void> | void

export const plain = (response: ServerResponse, status: number, text = '') =>
  void response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(text)

/**
 * For `a=1; helper=abc` the second part is trimmed and its first 7 characters are cut off, which
 * leaves `abc`. Without the cookie the result is an empty string, which doesn't match the secret.
 */
function cookieOf({ headers }: IncomingMessage): string {
  const found = headers.cookie?.split(';').find(part => part.trim().startsWith(`${COOKIE}=`))
  return found?.trim().slice(COOKIE.length + 1) ?? ''
}

async function answer(response: ServerResponse, made: Response) {
  response.writeHead(made.status, Object.fromEntries(made.headers))
  if (made.body) await pipeline(Readable.fromWeb(made.body as never), response)
  else response.end()
}

/**
 * The loopback server of one account's page. Opening the URL with its token sets a session cookie. Requests without
 * the cookie, under another host name or from another origin are refused.
 */
export async function createWebServer({ port, handle }: { port: number; handle: Handler }) {
  const token = randomBytes(32).toString('hex')
  const secret = randomBytes(32).toString('hex')
  const routes = new Map<string, (request: Request) => Response | Promise<Response>>()
  let host = ''

  const same = (given: string, expected: string) => timingSafeEqual(digest(given), digest(expected))
  // Browsers usually leave the Origin header out of a plain GET to the same site, so `serve` asks
  // for it on methods other than GET and HEAD. Upgrades do send it and are checked too.
  const isOwn = (request: IncomingMessage, origin: boolean) =>
    request.headers.host === host &&
    same(cookieOf(request), secret) &&
    (!origin || request.headers.origin === `http://${host}`)

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const url = new URL(request.url ?? '/', `http://${host}`)
    response.setHeader('X-Content-Type-Options', 'nosniff')
    response.setHeader('Referrer-Policy', 'no-referrer')
    const given = url.searchParams.get('token')
    // This comes before the cookie check because a first visit has no cookie yet. The redirect
    // takes the token out of the address.
    if (request.method === 'GET' && url.pathname === '/' && given !== null) {
      if (request.headers.host !== host || !same(given, token)) return plain(response, 401)
      response.writeHead(302, {
        Location: '/',
        'Set-Cookie': `${COOKIE}=${secret}; Path=/; HttpOnly; SameSite=Strict`,
        'Cache-Control': 'no-store',
      })
      return void response.end()
    }
    if (!isOwn(request, request.method !== 'GET' && request.method !== 'HEAD')) return plain(response, 401)
    const route = routes.get(url.pathname)
    // A route gets the URL and the method, but neither the headers nor the body.
    if (route) return answer(response, await route(new Request(url, { method: request.method })))
    await handle(request, response, url)
  }

  const server = createServer((request, response) => {
    serve(request, response).catch(error => {
      console.error('A request of the page failed:', error)
      // Once the headers are out, the status can't change any more; breaking the connection shows
      // the browser that the answer is incomplete.
      if (response.headersSent) response.destroy()
      else plain(response, 500)
    })
  })
  // No keep-alive timeout: closing an idle connection could reset the request that the page is just sending on it.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  // Read back from the server, because with port 0 the system picks the port.
  const { port: listening } = server.address() as AddressInfo
  host = `127.0.0.1:${listening}`

  return {
    service: (caller: HostContext): HostServices['webServer'] => ({
      port: listening,
      register: ({ path, handler }) =>
        caller.effect(() => {
          routes.set(path, handler)
          return () => {
            // A later registration of the same path replaces the handler. Undoing the earlier one
            // must not remove its successor.
            if (routes.get(path) === handler) routes.delete(path)
          }
        }, `route ${path}`),
    }),
    connection: (): HostServices['connection'] => ({
      authenticatedUrl(base) {
        const url = new URL(base)
        url.searchParams.set('token', token)
        return url.href
      },
    }),
    /** Accepts WebSocket upgrades on this path. */
    onUpgrade(path: string, accept: (request: IncomingMessage, socket: Duplex, head: Buffer) => void) {
      // This listener ends every upgrade for another path, so call it for one path per server. The
      // URL is compared whole, so a query string makes it differ.
      server.on('upgrade', (request, socket, head) => {
        // An 'error' event without a listener would end the process.
        socket.on('error', () => socket.destroy())
        if (request.url === path && isOwn(request, true)) accept(request, socket, head)
        else socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n')
      })
    },
    async close() {
      // `close` stops new connections and waits for the open ones, which are then dropped.
      // Upgraded sockets aren't among those dropped and have to be closed by their owner.
      const closed = new Promise<void>(resolve => server.close(() => resolve()))
      server.closeAllConnections()
      await closed
    },
  }
}

export type WebServer = Awaited<ReturnType<typeof createWebServer>>
