/*
 * Packs three small files once and reads them back, then breaks one property at a time and expects
 * the matching refusal. Positions follow from the layout: local entries, central directory,
 * 22-byte end record. The checks in `unpack` run in a fixed order, so a case must satisfy the
 * earlier ones to reach its own code.
 */
import { expect, test } from 'vitest'
import { fileRows } from './tree.ts'
import { crc, pack, unpack } from './zip.ts'

/**
 * The second name has 8 characters but 12 bytes in UTF-8, so lengths counted in characters would
 * fail here. Its empty content covers an entry without data.
 */
const entries = [
  { path: 'index.html', bytes: Buffer.from('<p>你好</p>') },
  { path: '图片/a.svg', bytes: Buffer.alloc(0) },
  { path: 'b.js', bytes: Buffer.from('b()') },
]
const rows = fileRows(entries)
const archive = pack(entries)
const end = archive.length - 22
const directory = archive.readUInt32LE(end + 16)

test('what was packed comes out as it was', () => {
  expect(unpack(archive, rows)).toEqual(entries)
  // The standard test value of the checksum, and the signature of a ZIP entry.
  expect([crc(Buffer.from('123456789')), archive.readUInt32LE(0)]).toEqual([0xcbf43926, 0x04034b50])
})

/** The archive with the bytes at `at` changed. */
const withByte = (at: number, value: number) => {
  // A copy, since the cases share one archive.
  const changed = Buffer.from(archive)
  changed[at] = value
  return changed
}

/** Extra bytes before the central directory, with its offset corrected. */
const withGap = Buffer.concat([archive.subarray(0, directory), Buffer.from('gap'), archive.subarray(directory)])
// The end record has moved by 3 bytes as well, hence the 3 in both places.
withGap.writeUInt32LE(directory + 3, end + 3 + 16)
/** The position of the second entry's data offset in the central directory. */
const secondOffset = directory + 46 + 'index.html'.length + 42

// Byte 40 is the first byte of content, after a 30-byte header and a 10-byte name. Changing it
// leaves the headers consistent, so only the checksum can object.
test.each<[string, Buffer, typeof rows?]>([
  ['ZIP_SIZE', archive.subarray(0, 21)],
  ['ZIP_END', Buffer.concat([archive, Buffer.from('x')])],
  ['ZIP_END', withByte(end + 20, 1)],
  ['ZIP_DIRECTORY', archive, rows.slice(1)],
  ['ZIP_DIRECTORY', withByte(end + 12, 1)],
  ['ZIP_ENTRY', withByte(directory, 0)],
  ['ZIP_ATTRIBUTES', withByte(directory + 9, 0)],
  ['ZIP_ATTRIBUTES', withByte(directory + 10, 8)],
  ['ZIP_ATTRIBUTES', withByte(directory + 30, 4)],
  ['ZIP_ATTRIBUTES', withByte(directory + 41, 0x81)],
  ['ZIP_ATTRIBUTES', withByte(secondOffset, (archive[secondOffset] ?? 0) + 3)],
  ['ZIP_PATH', archive, rows.map(row => (row.path === 'b.js' ? { ...row, path: 'B.js' } : row))],
  ['ZIP_LOCAL', withByte(30, 0x49)],
  ['ZIP_LENGTH', withByte(14, (archive[14] ?? 0) ^ 1)],
  ['ZIP_CHECKSUM', withByte(40, 0x3e)],
  ['ZIP_CHECKSUM', archive, rows.map(row => ({ ...row, sha256: '0'.repeat(64) }))],
  ['ZIP_TRAILING', withGap],
])('%#: %s', (code, bytes, files = rows) => {
  expect(() => unpack(bytes, files)).toThrow(code)
})

// The outer brackets wrap the single argument: first an empty list, then a path that leaves the
// folder.
test.each([[[]], [[{ path: '../a.js', bytes: Buffer.alloc(0) }]]])('%j makes no archive', unfit => {
  expect(() => pack(unfit)).toThrow(/^ZIP_(COUNT|PATH)$/)
})
