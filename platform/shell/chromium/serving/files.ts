/*
 * Answers a request for a file with its bytes, whole or in part. The URL becomes a path, `stat`
 * checks it, and a `Range` header narrows what is streamed, with all refusals returned before the
 * file is opened.
 */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import type { Handler } from './server.ts'

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/**
 * Serves `file:///` URLs. Pages can embed and run files, but `fetch` is refused: all files share one origin here, so a
 * script could read every file of the user.
 */
export const serveFile: Handler = async (request, url) => {
  // Browsers send `empty` for `fetch`, while images, media and scripts name their own destination.
  // A request without the header passes.
  const reads = request.headers.get('sec-fetch-dest') === 'empty'
  const path = fileURLToPath(url.replace(/[?#].*$/, ''))
  const status = reads ? null : await stat(path).catch(() => null)
  if (!status?.isFile()) return new Response(null, { status: reads ? 403 : 404 })

  const { size } = status
  const headers = {
    'accept-ranges': 'bytes',
    'cache-control': 'no-cache',
    'content-type': TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream',
  }
  // Other forms, such as `bytes=-500` or several ranges, don't match and get the whole file with
  // status 200.
  const [range, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get('range') ?? '') ?? []
  const start = Number(first ?? 0)
  // Ends are inclusive: for 100 bytes, `bytes=90-200` gives 90 to 99 and a length of 10.
  const end = last ? Math.min(Number(last), size - 1) : size - 1
  if (range && start > end) {
    return new Response(null, { status: 416, headers: { ...headers, 'content-range': `bytes */${size}` } })
  }
  // An empty file has `end` -1, which `createReadStream` would reject; its length still comes out
  // as 0.
  const body = size ? (Readable.toWeb(createReadStream(path, { start, end })) as ReadableStream) : null
  return new Response(body, {
    status: range ? 206 : 200,
    headers: {
      ...headers,
      'content-length': String(end - start + 1),
      ...(range && { 'content-range': `bytes ${start}-${end}/${size}` }),
    },
  })
}
