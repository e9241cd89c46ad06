/*
 * Serves the static files of the page with revalidation by content. `servePage` turns the URL path
 * into a file name, checks it and reads the bytes; `sendPart` hashes them and sends either the
 * content or an empty 304. Nothing is cached here, so a changed file shows at the next request.
 */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { ifExists } from '#platform/node/index.ts'
import { plain } from './web-server.ts'

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.gz': 'application/gzip',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

/** Sends a part of the page, unless the browser has the same from its last visit. */
export function sendPart(request: IncomingMessage, response: ServerResponse, type: string, content: string | Buffer) {
  // The tag depends on the bytes alone. 'no-cache' lets the browser keep its copy but makes it ask
  // each time.
  const tag = `"${createHash('sha256').update(content).digest('base64url')}"`
  const headers = { ETag: tag, 'Cache-Control': 'no-cache' }
  if (request.headers['if-none-match'] === tag) return void response.writeHead(304, headers).end()
  response.writeHead(200, { ...headers, 'Content-Type': type, 'Content-Length': Buffer.byteLength(content) })
  response.end(content)
}

/** The page's own files: one flat folder beside the runtime. */
export async function servePage(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const name = path === '/' ? 'index.html' : path.slice(1)
  const type = types[extname(name)]
  // The name is checked before the disk is read: `app.js` passes, while `a/app.js` fails on the
  // slash and `../app.js` on its first character.
  const bytes = type && /^[\w-]+(\.[\w-]+)+$/.test(name) ? await ifExists(readFile(join(folder, name))) : null
  if (!type || !bytes) return plain(response, 404)
  sendPart(request, response, type, bytes)
}
