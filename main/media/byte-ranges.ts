export type ByteRange = { start: number; end: number }

/** The first and last byte that a `Range` header asks for, or null when a file of `size` bytes can't satisfy it. */
function byteRange(header: string, size: number): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (!first && !last) return null
  const fromEnd = Number.isSafeInteger(Number(last)) ? Math.max(0, size - Number(last)) : size
  const start = first ? Number(first) : fromEnd
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start <= end ? { start, end } : null
}

/** How to answer a request for a file of `size` bytes: whole, in part, or with 416 and no `range`. */
export function rangeAnswer(
  request: Request,
  size: number,
): { status: number; headers: Record<string, string>; range: ByteRange | null } {
  const wanted = request.headers.get('range')
  if (wanted === null)
    return { status: 200, headers: { 'Content-Length': String(size) }, range: { start: 0, end: size - 1 } }
  const range = byteRange(wanted, size)
  if (!range) return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, range }
  const { start, end } = range
  const headers = { 'Content-Length': String(end - start + 1), 'Content-Range': `bytes ${start}-${end}/${size}` }
  return { status: 206, headers, range }
}
