export type Format = 'png' | 'jpg'

/** Makes a label safe for file names: replaces forbidden characters and limits the length. */
const named = (label: string) => [...label.replace(/[\\/<>:"|?*\u0000-\u001f]/g, '-')].slice(0, 60).join('')

/** The suggested names of saved files. */
export const fileNames = {
  current: (label: string, format: Format, hasLayers: boolean) =>
    `海报获客-${named(label)}-${hasLayers ? '合成' : '原图'}.${format}`,
  /** A poster inside the archive; `index` counts the finished ones. */
  entry: (label: string, format: Format, index: number) =>
    `${String(index + 1).padStart(2, '0')}-${named(label)}.${format}`,
  archive: '海报获客-图组.zip',
  long: (format: Format) => `海报获客-详情长图.${format}`,
}

/** Writes ZIP archives without compression, with file names in UTF-8. */

export type ArchiveEntry = { name: string; bytes: Uint8Array<ArrayBuffer> }

const crcTable = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

/** The CRC-32 checksum. */
export function crc(bytes: Uint8Array): number {
  let value = 0xffffffff
  for (const byte of bytes) value = (value >>> 8) ^ (crcTable[(value ^ byte) & 0xff] ?? 0)
  return (value ^ 0xffffffff) >>> 0
}

type Write = readonly [offset: number, value: number, width?: 2 | 4]

/** A zero-filled header with these little-endian numbers. */
function header(size: number, writes: readonly Write[]): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(size))
  for (const [offset, value, width = 4] of writes)
    if (width === 2) view.setUint16(offset, value, true)
    else view.setUint32(offset, value, true)
  return new Uint8Array(view.buffer)
}

const version = 20
const namesInUtf8 = 0x0800

/** The fields shared by a file's local header and its entry in the central directory. */
const common = (at: number, sum: number, size: number, nameLength: number): Write[] => [
  [at, version, 2],
  [at + 2, namesInUtf8, 2],
  [at + 10, sum],
  [at + 14, size],
  [at + 18, size],
  [at + 22, nameLength, 2],
]

export function zip(entries: readonly ArchiveEntry[]): Blob {
  const files: Uint8Array<ArrayBuffer>[] = []
  const directory: Uint8Array<ArrayBuffer>[] = []
  let offset = 0
  for (const { name, bytes } of entries) {
    const written = new TextEncoder().encode(name)
    const [sum, size] = [crc(bytes), bytes.length]
    files.push(header(30, [[0, 0x04034b50], ...common(4, sum, size, written.length)]), written, bytes)
    const own: Write[] = [
      [0, 0x02014b50],
      [4, version, 2],
      [42, offset],
    ]
    directory.push(header(46, [...own, ...common(6, sum, size, written.length)]), written)
    offset += 30 + written.length + size
  }
  const end = header(22, [
    [0, 0x06054b50],
    [8, entries.length, 2],
    [10, entries.length, 2],
    [12, directory.reduce((total, part) => total + part.length, 0)],
    [16, offset],
  ])
  return new Blob([...files, ...directory, end], { type: 'application/zip' })
}
