import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { VIEW_ORIGIN } from '../browser/blank.ts'
import { acceptSocket, type Socket } from './sockets.ts'

/** Handles a request; `url` has the program's form. */
export type Handler = (request: Request, url: string) => Promise<Response>

/** What the server needs for a request's host. */
export type Site = {
  /** The URL prefix in the program's form, such as `morvia-app://ui`. */
  prefix: string
  /** The host isn't secret, so it gets no socket. */
  isPublic?: boolean
  handler: Handler | null
  /** The partition's headers for a response with the headers `own`; the names are lower-case. */
  headers(url: string, own: Record<string, string>): Record<string, string>
  toBrowser(text: string): string
}

/** The path of the bridge's WebSocket. */
const SOCKET_PATH = '/~shell/'
/** A request header, added when requests are intercepted: the document may use fullscreen. */
export const FULLSCREEN_HEADER = 'x-shell-fullscreen'

/** Allows everything but popups, which the program handles itself. */
const SANDBOX = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock'

/**
 * Media are served in ranges of this size: a paused element would keep its connection, and the browser allows only six.
 */
const MEDIA_PIECE = 1024 * 1024

/** The headers of a document. The sandbox is a second policy header, since the browser enforces all of them. */
export function documentHeaders(
  headers: Record<string, string>,
  mayFillScreen: boolean,
): Record<string, string | string[]> {
  // The page's own policy can't know where views begin.
  const policy = headers['content-security-policy']?.replace('frame-src', `frame-src ${VIEW_ORIGIN}`)
  return {
    ...headers,
    'content-security-policy': policy ? [policy, SANDBOX] : SANDBOX,
    ...(!mayFillScreen && { 'permissions-policy': 'fullscreen=()' }),
  }
}

/** Serves the program's schemes to its own browsers, on the loopback interface. */
export async function startServer(options: {
  site(host: string): Site | null
  onSocket(key: string, socket: Socket): void
}) {
  const server = createServer((request, response) => {
    answer(request, response).catch(() => {
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    })
  })
  // No keep-alive timeout: the browser reuses its idle connections.
  server.keepAliveTimeout = 0

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const site = options.site(request.headers.host ?? '')
    if (!site?.handler) return void response.writeHead(site ? 404 : 421).end()
    const url = site.prefix + request.url
    const stop = new AbortController()
    response.once('close', () => stop.abort())

    const { headers, method = 'GET' } = request
    const destination = headers['sec-fetch-dest']
    const range = /^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1]
    if (range && (destination === 'video' || destination === 'audio')) {
      headers.range = `bytes=${range}-${Number(range) + MEDIA_PIECE - 1}`
    }
    const body = method === 'GET' || method === 'HEAD' ? null : (Readable.toWeb(request) as ReadableStream)
    const asked = { method, headers: webHeaders(headers), body, signal: stop.signal, duplex: 'half' } as const
    const result = await site.handler(new Request(url, asked), url)

    const own = Object.fromEntries(result.headers)
    if (own.location) own.location = site.toBrowser(own.location)
    // The referrer would reveal the secret label in the page's URL.
    const written = { ...own, ...site.headers(url, own), 'referrer-policy': 'no-referrer' }
    const isDocument = destination === 'document' || destination === 'iframe'
    const mayFillScreen = headers[FULLSCREEN_HEADER] !== undefined
    response.writeHead(result.status, isDocument ? documentHeaders(written, mayFillScreen) : written)
    if (!result.body || method === 'HEAD') return void response.end()
    const content = Readable.fromWeb(result.body as never)
    // `pipeline` itself leaves it open if the browser has closed the connection before.
    await pipeline(content, response).finally(() => content.destroy())
  }

  server.on('upgrade', (request, stream, head) => {
    const { host = '', origin } = request.headers
    const path = request.url ?? ''
    const site = options.site(host)
    if (!site || site.isPublic || origin !== `http://${host}` || !path.startsWith(SOCKET_PATH)) stream.destroy()
    else {
      const accepted = acceptSocket(request, stream, head, socket =>
        options.onSocket(path.slice(SOCKET_PATH.length), socket),
      )
      accepted.catch(() => stream.destroy())
    }
  })

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function webHeaders(headers: IncomingHttpHeaders): Headers {
  const result = new Headers()
  for (const [name, value] of Object.entries(headers)) if (typeof value === 'string') result.set(name, value)
  return result
}
