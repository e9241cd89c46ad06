import { readFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { ifExists } from '#platform/node/index.ts'
import { plain } from './web-server.ts'

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

/** The page's own files: one flat folder beside the runtime. */
export async function servePage(folder: string, path: string, response: ServerResponse): Promise<void> {
  const name = path === '/' ? 'index.html' : path.slice(1)
  const type = types[extname(name)]
  const bytes = type && /^[\w-]+(\.[\w-]+)+$/.test(name) ? await ifExists(readFile(join(folder, name))) : null
  if (!bytes) return plain(response, 404)
  response.writeHead(200, { 'Content-Type': type, 'Content-Length': bytes.length, 'Cache-Control': 'no-cache' })
  response.end(bytes)
}
