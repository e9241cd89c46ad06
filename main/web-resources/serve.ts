/*
 * Maps addresses on the program's scheme to files in a revision's folder and answers them in whole
 * or in part. An address must carry the revision's prefix and no query; its path is then decoded
 * and checked before it is joined to the root. Bad paths and unreadable files give a 404 rather
 * than an exception.
 */
import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { product } from '#common/product.ts'
import { rangeAnswer } from '../media/byte-ranges.ts'

export type ResourceSource = { revision: string; root: string }

/**
 * Keys are in lower case, as the lookup lowers the extension. With `nosniff` the browser doesn't
 * guess, so a script whose type is absent here wouldn't run.
 */
const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.m4a': 'audio/mp4',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain; charset=utf-8',
  '.md': 'text/plain; charset=utf-8',
}

const notFound = () => new Response('Not found', { status: 404 })

/**
 * The closing slash keeps revision `r1` from matching addresses of `r10`.
 */
const folderURL = ({ revision }: ResourceSource) => `${product.scheme}://${product.schemeHost}/r/${revision}/`

/** The page with which a revision starts. */
export const entryURL = (source: ResourceSource) => `${folderURL(source)}index.html`

/** Answers one request for a file of the interface, below the folder of its revision. */
export async function serveResource(request: Request, address: string, source: ResourceSource): Promise<Response> {
  const prefix = folderURL(source)
  if (!address.startsWith(prefix) || address.includes('?')) return notFound()
  // The fragment is cut before decoding, so an encoded `%23` stays part of the name.
  const path = safePath(address.slice(prefix.length).split('#', 1)[0] ?? '')
  if (path === null) return notFound()
  if (request.method !== 'GET' && request.method !== 'HEAD') return new Response(null, { status: 405 })
  const bytes = await readFile(join(source.root, ...path.split('/'))).catch(() => null)
  if (!bytes) return notFound()
  const { status, headers, range } = rangeAnswer(request, bytes.length)
  if (!range) return new Response(null, { status, headers })
  // `range.end` is inclusive: bytes 7 to 9 of ten need `subarray(7, 10)`.
  return new Response(request.method === 'HEAD' ? null : bytes.subarray(range.start, range.end + 1), {
    status,
    headers: {
      'Content-Type': types[extname(path).toLowerCase()] ?? 'application/octet-stream',
      ...headers,
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
    },
  })
}

/** The decoded path when each of its segments is an ordinary name; else null. */
function safePath(encoded: string): string | null {
  let path: string
  try {
    path = decodeURIComponent(encoded)
  } catch {
    return null
  }
  // Applied after decoding, so `..%2Fa.js` is split into `..` and `a.js` and refused for its
  // leading dot. Backslash and colon are refused because Windows reads them as a separator and a
  // drive mark. An empty path, which would name the folder itself, fails too.
  const ordinary = (segment: string) => segment !== '' && !segment.startsWith('.') && !/[\\:\0-\x1f]/.test(segment)
  return path.split('/').every(ordinary) ? path : null
}
