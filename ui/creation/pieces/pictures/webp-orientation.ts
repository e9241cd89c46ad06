const HEADER = 12
const CHUNK_HEADER = 8
const ORIENTATION = 0x0112
const UNSIGNED_SHORT = 3
const EXIF_FLAG = 8

export const unreadableWebp = 'WEBP照片无法读取，请更换图片'

const nameAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))
const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) => new DataView(buffer, byteOffset, byteLength)

/** The chunks of the container, each with its header and its padding. */
function chunksOf(bytes: Uint8Array): { name: string; chunk: Uint8Array; payload: Uint8Array }[] {
  if (bytes.length < HEADER || nameAt(bytes, 0) !== 'RIFF' || nameAt(bytes, 8) !== 'WEBP')
    throw new Error(unreadableWebp)
  const view = viewOf(bytes)
  const chunks = []
  let at = HEADER
  while (at + CHUNK_HEADER <= bytes.length) {
    const start = at + CHUNK_HEADER
    const size = view.getUint32(at + 4, true)
    const next = start + size + (size % 2)
    if (next > bytes.length) throw new Error(unreadableWebp)
    const payload = bytes.subarray(start, start + size)
    chunks.push({ name: nameAt(bytes, at), chunk: bytes.subarray(at, next), payload })
    at = next
  }
  return chunks
}

/** The last valid orientation that the first directory of an EXIF chunk gives. Whatever is wrong with the data, the picture is fine. */
function orientationIn(payload: Uint8Array): number | undefined {
  const tiff = viewOf(payload.subarray(payload.length >= 6 && nameAt(payload, 0) === 'Exif' ? 6 : 0))
  if (tiff.byteLength < 8) return undefined
  const order = tiff.getUint16(0)
  const little = order === 0x4949
  if ((!little && order !== 0x4d4d) || tiff.getUint16(2, little) !== 42) return undefined
  const directory = tiff.getUint32(4, little)
  if (directory < 8 || directory + 2 > tiff.byteLength) return undefined
  const count = tiff.getUint16(directory, little)
  let orientation: number | undefined
  for (let index = 0, entry = directory + 2; index < count && entry + 12 <= tiff.byteLength; index++, entry += 12) {
    const isOrientation =
      tiff.getUint16(entry, little) === ORIENTATION &&
      tiff.getUint16(entry + 2, little) === UNSIGNED_SHORT &&
      tiff.getUint32(entry + 4, little) === 1
    const value = isOrientation ? tiff.getUint16(entry + 8, little) : 0
    if (value >= 1 && value <= 8) orientation = value
  }
  return orientation
}

/** How a WebP picture was held when it was taken, and the picture without that note, so that no decoder turns it by itself. */
export function readWebpOrientation(bytes: Uint8Array): { orientation: number; decoded: Blob } {
  let orientation = 1
  const kept: Uint8Array[] = []
  for (const { name, chunk, payload } of chunksOf(bytes)) {
    if (name === 'EXIF') {
      orientation = orientationIn(payload) ?? orientation
      continue
    }
    const copy = chunk.slice()
    if (name === 'VP8X' && payload.length >= 10) copy[CHUNK_HEADER] = (payload[0] ?? 0) & ~EXIF_FLAG
    kept.push(copy)
  }
  const header = bytes.slice(0, HEADER)
  viewOf(header).setUint32(
    4,
    kept.reduce((size, chunk) => size + chunk.length, 4),
    true,
  )
  return { orientation, decoded: new Blob([header, ...kept] as BlobPart[], { type: 'image/webp' }) }
}
