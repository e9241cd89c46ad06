/*
 * Checks a chosen photo and turns WebP into an upright PNG, while JPEG and PNG files are returned
 * untouched. For WebP, the container is split into chunks, the orientation is read from the EXIF
 * chunk, and the container is rebuilt without it. The browser then decodes the rebuilt picture,
 * and a canvas transform applies the orientation exactly once. Failures reach the caller as errors
 * with a message for the user.
 */
import { bytesOf } from '#ui/kit/file-bytes.ts'

/** The most bytes of a photo, before and after it is converted: 10 MiB. */
export const photoMaxBytes = 10 * 1024 * 1024

/**
 * `RIFF`, a four-byte size and `WEBP`.
 */
const HEADER = 12
/**
 * A four-letter name and a four-byte payload size.
 */
const CHUNK_HEADER = 8
const ORIENTATION = 0x0112
const UNSIGNED_SHORT = 3
const EXIF_FLAG = 8

const unreadableWebp = 'WEBP照片无法读取，请更换图片'

/**
 * `subarray` clamps at the end, so too few bytes give a shorter name that matches nothing.
 */
const nameAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))
/**
 * The offset must be passed on: a subarray shares its buffer, and a view without it would start at
 * the beginning of the file.
 */
const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) => new DataView(buffer, byteOffset, byteLength)

/** The chunks of the container, each with its header and its padding. */
function chunksOf(bytes: Uint8Array): { name: string; chunk: Uint8Array; payload: Uint8Array }[] {
  if (bytes.length < HEADER || nameAt(bytes, 0) !== 'RIFF' || nameAt(bytes, 8) !== 'WEBP')
    throw new Error(unreadableWebp)
  const view = viewOf(bytes)
  const chunks = []
  let at = HEADER
  // Fewer than eight bytes at the end can't hold a chunk header; they end the walk and don't get
  // into the rebuilt picture.
  while (at + CHUNK_HEADER <= bytes.length) {
    const start = at + CHUNK_HEADER
    const size = view.getUint32(at + 4, true)
    // Chunks are padded to an even length, which the size field leaves out: a first chunk with 3
    // payload bytes starts at 12, its payload at 20, and the next chunk at 24.
    const next = start + size + (size % 2)
    if (next > bytes.length) throw new Error(unreadableWebp)
    const payload = bytes.subarray(start, start + size)
    chunks.push({ name: nameAt(bytes, at), chunk: bytes.subarray(at, next), payload })
    at = next
  }
  return chunks
}

/** The last valid orientation in the first directory of an EXIF chunk. Malformed EXIF data is ignored. */
function orientationIn(payload: Uint8Array): number | undefined {
  // Offsets in the TIFF data count from its own start, so a leading `Exif` name with its two zero
  // bytes has to be cut off first.
  const tiff = viewOf(payload.subarray(payload.length >= 6 && nameAt(payload, 0) === 'Exif' ? 6 : 0))
  if (tiff.byteLength < 8) return undefined
  // Both bytes of the mark are equal (`II` or `MM`), so it reads the same before the byte order is
  // known.
  const order = tiff.getUint16(0)
  const little = order === 0x4949
  if ((!little && order !== 0x4d4d) || tiff.getUint16(2, little) !== 42) return undefined
  const directory = tiff.getUint32(4, little)
  if (directory < 8 || directory + 2 > tiff.byteLength) return undefined
  const count = tiff.getUint16(directory, little)
  let orientation: number | undefined
  // The count comes from the file and may promise more entries than there are bytes, so each
  // 12-byte entry must also fit.
  for (let index = 0, entry = directory + 2; index < count && entry + 12 <= tiff.byteLength; index++, entry += 12) {
    const isOrientation =
      tiff.getUint16(entry, little) === ORIENTATION &&
      tiff.getUint16(entry + 2, little) === UNSIGNED_SHORT &&
      tiff.getUint32(entry + 4, little) === 1
    // A short value fills the first two bytes of the four-byte value field. Zero is no
    // orientation, so other entries fall through the range check.
    const value = isOrientation ? tiff.getUint16(entry + 8, little) : 0
    if (value >= 1 && value <= 8) orientation = value
  }
  return orientation
}

/** The EXIF orientation of a WebP picture, and the picture without its EXIF data, so that no decoder rotates it. */
export function readWebpOrientation(bytes: Uint8Array): { orientation: number; decoded: Blob } {
  let orientation = 1
  const kept: Uint8Array[] = []
  for (const { name, chunk, payload } of chunksOf(bytes)) {
    if (name === 'EXIF') {
      // A chunk without a valid orientation keeps the value found so far, at first 1, which means
      // upright.
      orientation = orientationIn(payload) ?? orientation
      continue
    }
    // Chunks are views of the caller's bytes; the copy keeps the flag change below out of them.
    const copy = chunk.slice()
    // The flags must agree with the removed chunk: 0x1c becomes 0x14.
    if (name === 'VP8X' && payload.length >= 10) copy[CHUNK_HEADER] = (payload[0] ?? 0) & ~EXIF_FLAG
    kept.push(copy)
  }
  const header = bytes.slice(0, HEADER)
  // The RIFF size counts what follows it: 4 bytes for `WEBP` plus the kept chunks, so 16 for a
  // single chunk of 12 bytes.
  viewOf(header).setUint32(
    4,
    kept.reduce((size, chunk) => size + chunk.length, 4),
    true,
  )
  return { orientation, decoded: new Blob([header, ...kept] as BlobPart[], { type: 'image/webp' }) }
}

const types = ['image/jpeg', 'image/png', 'image/webp']
const SMALLEST = 64
const LARGEST = 4096

/**
 * In the order of `setTransform`: x' = ax + cy + e and y' = bx + dy + f. Orientation 6 sends (x,
 * y) to (h − y, x), so the stored top left corner lands at the top right.
 */
type Turn = [a: number, b: number, c: number, d: number, e: number, f: number]

/** Canvas transforms that draw a picture upright, by its EXIF orientation. */
const turns = (w: number, h: number): readonly Turn[] => [
  [1, 0, 0, 1, 0, 0],
  [-1, 0, 0, 1, w, 0],
  [-1, 0, 0, -1, w, h],
  [1, 0, 0, -1, 0, h],
  [0, 1, 1, 0, 0, 0],
  [0, 1, -1, 0, h, 0],
  [0, -1, -1, 0, h, w],
  [0, -1, 1, 0, 0, w],
]

/** Converts a photo for the cloud: JPEG and PNG stay, WebP becomes an upright PNG. */
export async function normalizeAvatarPhoto(file: File): Promise<File> {
  if (!types.includes(file.type)) throw new Error('请选择JPG、PNG或WEBP照片')
  if (file.size === 0 || file.size > photoMaxBytes) throw new Error('照片须为10MB以内的非空图片')
  // These return before any decoding, so their pixel size isn't checked.
  if (file.type !== 'image/webp') return file

  const { orientation, decoded } = readWebpOrientation(await bytesOf(file))
  const picture = await createImageBitmap(decoded).catch(cause => {
    throw new Error(unreadableWebp, { cause })
  })
  let png: Blob | null
  try {
    png = await drawUpright(picture, orientation)
  } finally {
    picture.close()
  }
  if (!png) throw new Error('照片转换失败，请重试')
  // A PNG can be larger than the WebP it came from, so the limit is checked again.
  if (png.size > photoMaxBytes) throw new Error('照片转换后超过10MB，请缩小图片后上传')
  // Only the last ending is replaced: `a.b.webp` becomes `a.b.png`, and `photo` becomes
  // `photo.png`.
  const name = `${file.name.replace(/\.[^.]*$/, '')}.png`
  return new File([png], name, { type: 'image/png', lastModified: file.lastModified })
}

async function drawUpright(picture: ImageBitmap, orientation: number): Promise<Blob | null> {
  const { width, height } = picture
  if (Math.min(width, height) < SMALLEST || Math.max(width, height) > LARGEST)
    throw new Error('照片尺寸不适合上传，请使用清晰的正面照片')
  // Orientations 5 to 8 swap the sides: 4000 × 3000 needs a canvas of 3000 × 4000.
  const lies = orientation >= 5
  const canvas = document.createElement('canvas')
  canvas.width = lies ? height : width
  canvas.height = lies ? width : height
  const surface = canvas.getContext('2d')
  const turn = turns(width, height)[orientation - 1]
  if (!surface || !turn) return null
  surface.setTransform(...turn)
  surface.drawImage(picture, 0, 0)
  return new Promise(resolve => canvas.toBlob(resolve, 'image/png'))
}
