/**
 * Archives of releases, in one strict form: stored entries back to back, one central directory, one end record, and no
 * other bytes. All further features of the format are refused, so that an archive can't be read in two ways.
 */
import { crc32 } from 'node:zlib'
import { requireThat } from '../releases.ts'
import { LIMITS, type ReleaseFile, safePath } from './contract.ts'
import { type Entry, fits } from './tree.ts'

/**
 * `bytes` is the length of the fixed part. In local and central headers the name follows it, so
 * positions after it depend on the name's length.
 */
const LOCAL = { signature: 0x04034b50, bytes: 30 }
const CENTRAL = { signature: 0x02014b50, bytes: 46 }
const END = { signature: 0x06054b50, bytes: 22 }
/**
 * `unpack` requires exactly this value, so an entry with any other flag set is refused.
 */
const UTF8_NAME = 0x0800
const VERSION = 20

export const crc = (bytes: Uint8Array): number => crc32(bytes)

/**
 * Shares the memory instead of copying. The offset matters because the array may be a window into
 * a larger buffer.
 */
const viewOf = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)

/** Unpacks an archive after checking it against itself and the manifest. The files are views of the archive. */
export function unpack(archive: Uint8Array, files: readonly ReleaseFile[]): Entry[] {
  const bytes = viewOf(archive)
  const u16 = (at: number) => bytes.readUInt16LE(at)
  const u32 = (at: number) => bytes.readUInt32LE(at)
  // The lower bound also keeps `end` from becoming negative.
  requireThat(bytes.length >= END.bytes && bytes.length <= LIMITS.archive, 'ZIP_SIZE')

  const end = bytes.length - END.bytes
  // The end record must be the last 22 bytes. It is not searched for, so a comment or appended
  // bytes make the archive invalid.
  requireThat(u32(end) === END.signature && u16(end + 4) === 0 && u16(end + 6) === 0 && u16(end + 20) === 0, 'ZIP_END')
  const directory = u32(end + 16)
  // The sum ties the directory to the end record, leaving no room between them.
  requireThat(
    u16(end + 10) === files.length && u16(end + 8) === files.length && directory + u32(end + 12) === end,
    'ZIP_DIRECTORY',
  )

  const rows = new Map(files.map(row => [row.path, row]))
  const names = new Set<string>()
  const entries: Entry[] = []
  // Two cursors advance together: `at` through the directory, `localEnd` through the local
  // entries.
  let at = directory
  let localEnd = 0
  for (let n = 0; n < files.length; n++) {
    const nameAt = at + CENTRAL.bytes
    requireThat(nameAt <= end && u32(at) === CENTRAL.signature, 'ZIP_ENTRY')
    const [checksum, stored, size, nameLength] = [u32(at + 16), u32(at + 20), u32(at + 24), u16(at + 28)]
    // An entry must start where the one before it ended, which rules out gaps and overlaps. With a
    // 10-byte name and 13 bytes of data, the first ends at 30 + 10 + 13 = 53, so the second must
    // state offset 53.
    const local = localEnd
    requireThat(
      u16(at + 8) === UTF8_NAME &&
        // In this order: method, lengths of extra field and comment, disk number, external attributes.
        [u16(at + 10), u16(at + 30), u16(at + 32), u16(at + 34), u32(at + 38)].every(field => field === 0) &&
        u32(at + 42) === local &&
        nameAt + nameLength <= end,
      'ZIP_ATTRIBUTES',
    )

    const name = bytes.subarray(nameAt, nameAt + nameLength)
    const path = name.toString('utf8')
    const row = rows.get(path)
    // Invalid UTF-8 decodes to replacement characters, which encode to different bytes, so the
    // comparison refuses it. Lower case is compared because `A.js` and `a.js` would be one file on
    // some file systems.
    requireThat(row && name.equals(Buffer.from(path)) && safePath(path) && !names.has(path.toLowerCase()), 'ZIP_PATH')
    names.add(path.toLowerCase())

    const localName = local + LOCAL.bytes
    // The local header must repeat the central one. The first condition comes first because it
    // keeps the header reads in front of the directory.
    requireThat(
      localName <= directory &&
        u32(local) === LOCAL.signature &&
        u16(local + 6) === UTF8_NAME &&
        u16(local + 8) === 0 &&
        u16(local + 26) === nameLength &&
        u16(local + 28) === 0 &&
        bytes.subarray(localName, localName + nameLength).equals(name),
      'ZIP_LOCAL',
    )
    // Entries are uncompressed, so both sizes equal the manifest's.
    requireThat(
      stored === row.bytes &&
        size === row.bytes &&
        u32(local + 14) === checksum &&
        u32(local + 18) === stored &&
        u32(local + 22) === size,
      'ZIP_LENGTH',
    )
    const dataAt = localName + nameLength
    localEnd = dataAt + size
    // Must precede the slice, which could otherwise run on into the directory.
    requireThat(localEnd <= directory, 'ZIP_BOUNDS')
    const data = bytes.subarray(dataAt, localEnd)
    // The CRC ties the data to the archive's headers, the hash to the manifest.
    requireThat(crc(data) === checksum && fits(data, row), 'ZIP_CHECKSUM')
    entries.push({ path, bytes: data })
    at = nameAt + nameLength
  }
  // Both cursors must finish exactly at their boundaries. Three extra bytes before the directory
  // would leave `localEnd` 3 short of it.
  requireThat(at === end && localEnd === directory, 'ZIP_TRAILING')
  return entries
}

/** For publishing: packs these files in their order. */
export function pack(entries: readonly Entry[]): Buffer {
  requireThat(entries.length >= 1 && entries.length <= LIMITS.files, 'ZIP_COUNT')
  const locals: Uint8Array[] = []
  const centrals: Uint8Array[] = []
  let offset = 0
  for (const { path, bytes } of entries) {
    requireThat(safePath(path), 'ZIP_PATH')
    // Encoded first, since the headers count bytes, not characters.
    const name = Buffer.from(path)
    // The part that both headers share, from the flags to the length of the name.
    const common = Buffer.alloc(22)
    // Positions are relative to the flags, at 6 in the local header and 8 in the central one: the
    // checksum at 8 thus lands at 14 and 16. Fields not written stay zero, among them the method,
    // which `unpack` demands.
    common.writeUInt16LE(UTF8_NAME, 0)
    common.writeUInt32LE(crc(bytes), 8)
    common.writeUInt32LE(bytes.length, 12)
    common.writeUInt32LE(bytes.length, 16)
    common.writeUInt16LE(name.length, 20)

    const local = Buffer.alloc(LOCAL.bytes)
    local.writeUInt32LE(LOCAL.signature, 0)
    local.writeUInt16LE(VERSION, 4)
    common.copy(local, 6)

    const central = Buffer.alloc(CENTRAL.bytes)
    central.writeUInt32LE(CENTRAL.signature, 0)
    central.writeUInt16LE(VERSION, 4)
    central.writeUInt16LE(VERSION, 6)
    common.copy(central, 8)
    // Still the start of this entry, as `offset` advances only below.
    central.writeUInt32LE(offset, 42)

    locals.push(local, name, bytes)
    centrals.push(central, name)
    offset += LOCAL.bytes + name.length + bytes.length
    // Stops early when the entries alone are too large; the directory and the end record are
    // counted in the last check.
    requireThat(offset <= LIMITS.archive, 'ZIP_BUDGET')
  }
  const directory = Buffer.concat(centrals)
  const end = Buffer.alloc(END.bytes)
  end.writeUInt32LE(END.signature, 0)
  end.writeUInt16LE(entries.length, 8)
  end.writeUInt16LE(entries.length, 10)
  end.writeUInt32LE(directory.length, 12)
  // After the loop, `offset` is the total length of the local entries and so the start of the
  // directory.
  end.writeUInt32LE(offset, 16)
  const archive = Buffer.concat([...locals, directory, end])
  requireThat(archive.length <= LIMITS.archive, 'ZIP_BUDGET')
  return archive
}
