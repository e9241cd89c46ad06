import { pictureType } from '#common/pictures.ts'

/** Random access to a picture's bytes. `bytes` returns fewer at the end of the file. */
type PictureBytes = { size: number; bytes(at: number, length: number): Promise<Buffer> }

type PictureSize = { width: number; height: number }

/**
 * Reads width and height from a picture's header; null for an unsupported format. A truncated header throws a
 * RangeError.
 */
export async function pictureSize(reader: PictureBytes): Promise<PictureSize | null> {
  const head = await reader.bytes(0, 30)
  if (head.toString('latin1', 0, 4) === 'GIF8') return { width: head.readUInt16LE(6), height: head.readUInt16LE(8) }
  const type = pictureType(head)
  if (type === null) return null
  if (type === 'jpg') return jpegSize(reader)
  if (type === 'png') return { width: head.readUInt32BE(16), height: head.readUInt32BE(20) }
  switch (head.toString('latin1', 12, 16)) {
    case 'VP8X':
      return { width: head.readUIntLE(24, 3) + 1, height: head.readUIntLE(27, 3) + 1 }
    case 'VP8L': {
      const bits = head.readUInt32LE(21)
      return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 }
    }
    case 'VP8 ':
      return { width: head.readUInt16LE(26) & 0x3fff, height: head.readUInt16LE(28) & 0x3fff }
    default:
      return null
  }
}

/** Finds the frame header of a JPEG behind any number of other segments, embedded previews among them. */
async function jpegSize(reader: PictureBytes): Promise<PictureSize | null> {
  for (let at = 2; at + 9 < reader.size; ) {
    const segment = await reader.bytes(at, 9)
    const marker = segment.readUInt8(1)
    if (segment.readUInt8(0) !== 0xff) return null
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { width: segment.readUInt16BE(7), height: segment.readUInt16BE(5) }
    // 0xff bytes may fill the space before a marker.
    at += marker === 0xff ? 1 : 2 + segment.readUInt16BE(2)
  }
  return null
}
