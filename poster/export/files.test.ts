/*
 * Checks the ZIP writer against fflate, an independent reader, and against sizes worked out by
 * hand. Also pins down the suggested names, including how forbidden characters are replaced and
 * long labels cut.
 */
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { crc, fileNames, zip } from './files.ts'

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer())

test('an archive holds its files under their names, as any program reads them', async () => {
  const long = { name: '02-店招.png', bytes: Uint8Array.from({ length: 3000 }, (_, index) => index) }
  const files = [{ name: '01-海报.jpg', bytes: new TextEncoder().encode('123456789') }, long]
  const unpacked = unzipSync(await bytesOf(zip(files)))
  expect(Object.entries(unpacked)).toEqual(files.map(({ name, bytes }) => [name, bytes]))
  expect(crc(new TextEncoder().encode('123456789'))).toBe(0xcbf43926)

  const small = await bytesOf(zip([{ name: '0123456789', bytes: new Uint8Array(100) }]))
  // One entry with a 10-byte name and 100 bytes of content: its local part takes 30 + 10 + 100 =
  // 140, the directory 46 + 10 = 56. The 22-byte end record thus starts at 196, and the whole has
  // 218.
  const end = new DataView(small.buffer, 196)
  expect([small.length, end.getUint32(12, true), end.getUint32(16, true)]).toEqual([218, 56, 140])
})

test('no label keeps a file from being saved', () => {
  expect(fileNames.current('买一/送一:"今天"', 'png', true)).toBe('海报获客-买一-送一--今天--合成.png')
  expect(fileNames.current('主图1', 'jpg', false)).toBe('海报获客-主图1-原图.jpg')
  // Sixty of the 120 characters remain, 180 bytes in UTF-8; prefix and ending bring the name to
  // 204.
  expect(Buffer.byteLength(fileNames.current('长'.repeat(120), 'png', true))).toBeLessThan(255)
  expect([0, 11, 99].map(index => fileNames.entry('a\\b\n', 'png', index))).toEqual([
    ...['01-a-b-.png', '12-a-b-.png', '100-a-b-.png'],
  ])
})
