import { createHash } from 'node:crypto'
import { crc32, deflateSync } from 'node:zlib'

const MODULES = 33
const MARGIN = 4
const PIXELS = 8

/** Whether a module of a corner mark (a ring around a square) is black; `x` and `y` count from its middle. */
const cornerMark = (x: number, y: number) => Math.max(Math.abs(x), Math.abs(y)) !== 2

/** Whether a module is black. The data area is filled from a digest of the text, so each text has its own picture. */
function isDark(x: number, y: number, noise: Buffer): boolean {
  const far = MODULES - 4
  for (const [cx, cy] of [
    [3, 3],
    [far, 3],
    [3, far],
  ] as const)
    if (Math.abs(x - cx) <= 4 && Math.abs(y - cy) <= 4)
      return Math.abs(x - cx) <= 3 && Math.abs(y - cy) <= 3 && cornerMark(x - cx, y - cy)
  if (x === 6 || y === 6) return (x + y) % 2 === 0
  const bit = y * MODULES + x
  return (((noise[bit >> 3] ?? 0) >> (bit & 7)) & 1) === 1
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length, 0)
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}

/** A PNG that looks like a QR code but encodes nothing. */
export function codePicture(text: string): Buffer {
  const noise = createHash('shake256', { outputLength: Math.ceil((MODULES * MODULES) / 8) })
    .update(text)
    .digest()
  const side = (MODULES + 2 * MARGIN) * PIXELS
  const rows = Buffer.alloc(side * (side + 1), 0xff)
  for (let row = 0; row < side; row++) {
    const start = row * (side + 1)
    rows[start] = 0
    const y = Math.floor(row / PIXELS) - MARGIN
    for (let x = 0; x < MODULES; x++) {
      const left = start + 1 + (x + MARGIN) * PIXELS
      if (y >= 0 && y < MODULES && isDark(x, y, noise)) rows.fill(0, left, left + PIXELS)
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(side, 0)
  header.writeUInt32BE(side, 4)
  header[8] = 8
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
