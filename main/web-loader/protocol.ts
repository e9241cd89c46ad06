/** Serves revisions of the interface on the program's own scheme, and validates the handshake of their pages. */
import { lstat, realpath } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
import type { ResourceHandshake } from '#common/bridge/records.ts'
import { isRecord } from '#common/checks.ts'
import { product } from '#common/product.ts'
import { rangeAnswer } from '../media/byte-ranges.ts'
import { withoutFragment } from '../program/policy.ts'
import { type ReleaseFile, safePath } from '../web-resources/contract.ts'
import type { ResourceSource } from '../web-resources/records.ts'
import { nullIfDamaged, readListed } from '../web-resources/tree.ts'

const ORIGIN = `${product.scheme}://${product.schemeHost}`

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

const folderOf = ({ revision }: Pick<ResourceSource, 'revision'>) => `/r/${revision}/`

/** The URL of a revision's entry page. */
export const entryURL = (source: Pick<ResourceSource, 'revision'>) => `${ORIGIN}${folderOf(source)}index.html`

/** Compares a URL without its fragment. */
export const trustedURL = (value: string, expected: string) => withoutFragment(value) === expected

export function handshakeOf({ revision, payload }: ResourceSource): ResourceHandshake {
  const { epoch, bridge, api, data } = payload
  return { revision, epoch, bridge, api, data }
}

/** The handshake of the revision; fails unless the page has sent back the same values. */
export function confirmed(value: unknown, source: ResourceSource | null): ResourceHandshake {
  const expected = source && handshakeOf(source)
  const isSame = expected && isRecord(value) && Object.entries(expected).every(([name, own]) => value[name] === own)
  if (!isSame) throw new Error('RESOURCE_HANDSHAKE_FAILED')
  return expected
}

const notFound = () => new Response('Not found', { status: 404 })

/**
 * Serves one file of a revision. Its hash is verified at every request, so that a file changed on the disk is never
 * run; `onCorrupt` is called before the answer.
 */
export async function serve(
  request: Request,
  address: string,
  source: ResourceSource,
  onCorrupt: () => Promise<unknown> = async () => {},
): Promise<Response> {
  const path = pathOf(address, source)
  if (path === null) return notFound()
  if (request.method !== 'GET' && request.method !== 'HEAD') return new Response(null, { status: 405 })
  const row = source.payload.files.find(file => file.path === path)
  if (!row) return notFound()
  const bytes = await readSound(source.root, row).catch(nullIfDamaged)
  if (!bytes) {
    await onCorrupt()
    return new Response('Resource unavailable', { status: 503 })
  }

  const { status, headers, range } = rangeAnswer(request, bytes.length)
  if (!range) return new Response(null, { status, headers })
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

/** The decoded path of a file below the revision's folder; null for any other URL. */
function pathOf(address: string, source: ResourceSource): string | null {
  const url = URL.parse(address)
  const folder = folderOf(source)
  const isBelow = url && `${url.protocol}//${url.host}` === ORIGIN && url.pathname.startsWith(folder)
  if (!isBelow || url.username || url.password || url.search) return null
  try {
    const path = decodeURIComponent(url.pathname.slice(folder.length))
    return safePath(path) ? path : null
  } catch {
    return null
  }
}

/** The file's bytes; null unless it is a regular file inside the folder with the hash of the manifest. */
async function readSound(root: string, row: ReleaseFile): Promise<Buffer<ArrayBuffer> | null> {
  const file = join(root, row.path)
  const [status, target, folder] = await Promise.all([lstat(file), realpath(file), realpath(root)])
  return status.isFile() && target.startsWith(folder + sep) ? readListed(file, row) : null
}
