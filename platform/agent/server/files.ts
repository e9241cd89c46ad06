import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { readFile, realpath, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { markOnly } from '#common/agent/wire.ts'
import { ifExists, markOf } from '#platform/node/index.ts'
import type { LiveSession } from '../sessions/store.ts'
import { isInside } from '../tools/access/paths.ts'
import { plain } from './web-server.ts'

const pageTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.gz': 'application/gzip',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

/** Sends a file of the page, or 304 when the browser has it in its cache. */
export function sendPart(request: IncomingMessage, response: ServerResponse, type: string, content: string | Buffer) {
  const tag = `"${createHash('sha256').update(content).digest('base64url')}"`
  const headers = { ETag: tag, 'Cache-Control': 'no-cache' }
  if (request.headers['if-none-match'] === tag) return void response.writeHead(304, headers).end()
  response.writeHead(200, { ...headers, 'Content-Type': type, 'Content-Length': Buffer.byteLength(content) })
  response.end(content)
}

/** Serves the page's own files from one flat folder. */
export async function servePage(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const name = path === '/' ? 'index.html' : path.slice(1)
  const type = pageTypes[extname(name)]
  const bytes = type && /^[\w-]+(\.[\w-]+)+$/.test(name) ? await ifExists(readFile(join(folder, name))) : null
  if (!type || !bytes) return plain(response, 404)
  sendPart(request, response, type, bytes)
}

/** Only types that can't run scripts are sent as such; everything else goes as plain text or bytes. */
const types: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
}
const text = /^\.(txt|md|markdown|csv|tsv|json|html?|svg|xml|ya?ml|log|js|ts|css|py|sh)$/

const typeOf = (path: string) => {
  const ending = extname(path).toLowerCase()
  return types[ending] ?? (text.test(ending) ? 'text/plain; charset=utf-8' : 'application/octet-stream')
}

/** The real path of a file that the conversation may show: one in its workspace, or one that a tool has granted. */
async function allowed(session: LiveSession, path: string): Promise<string | null> {
  const root = await realpath(session.workspace).catch(() => null)
  const real = await realpath(resolve(session.workspace, path)).catch(() => null)
  if (!real) return null
  if (root && isInside(root, real)) return real
  for (const event of session.events)
    if (event.type === 'file/granted') {
      const granted = resolve(session.workspace, event.data.path)
      if ((await realpath(granted).catch(() => null)) === real) return real
    }
  return null
}

/** Parses a Range header. Undefined: the whole file; null: outside the file. */
function rangeOf(header: string | undefined, size: number): { start: number; end: number } | null | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (from === undefined || to === undefined || (!from && !to)) return undefined
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start <= end && start < size ? { start, end } : null
}

export async function serveFile(
  session: LiveSession,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const file = await allowed(session, path)
  const status = file ? await stat(file) : null
  if (!file || !status?.isFile()) return plain(response, 404, '文件不存在，或不属于这段对话')
  if (request.url?.endsWith(markOnly)) {
    const mark = await markOf(file)
    response.setHeader('Cache-Control', 'no-store')
    return plain(response, mark ? 200 : 404, mark ?? '')
  }
  const range = rangeOf(request.headers.range, status.size)
  if (range === null) {
    response.setHeader('Content-Range', `bytes */${status.size}`)
    return plain(response, 416)
  }
  const { start, end } = range ?? { start: 0, end: status.size - 1 }
  response.writeHead(range ? 206 : 200, {
    'Content-Type': typeOf(file),
    'Content-Length': end - start + 1,
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'no-cache',
    'Content-Security-Policy': "sandbox; default-src 'none'",
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${status.size}` }),
  })
  if (request.method === 'HEAD' || status.size === 0) return void response.end()
  const content = createReadStream(file, { start, end })
  // The browser may close the connection before the end, as for a video that is stopped. If it has done so already,
  // `pipeline` leaves the file open.
  await pipeline(content, response).catch(() => response.destroy())
  content.destroy()
}
