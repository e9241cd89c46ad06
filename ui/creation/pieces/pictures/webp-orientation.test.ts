/*
 * Builds small WebP containers byte by byte and checks how the orientation is read, what remains
 * of the container, and which input is refused. The helpers nest like the format: numbers, chunks,
 * container, and EXIF data as a chunk's payload. No picture is decoded, so the picture chunk can
 * hold arbitrary bytes.
 */
import { expect, test } from 'vitest'
import { readWebpOrientation } from './normalize-photo.ts'

const ascii = (text: string) => [...text].map(letter => letter.charCodeAt(0))
const short = (value: number, little: boolean) => (little ? [value & 255, value >> 8] : [value >> 8, value & 255])
/**
 * Holds values below 65536 only; the upper two bytes are zero.
 */
const long = (value: number, little = true) => (little ? [...short(value, true), 0, 0] : [0, 0, ...short(value, false)])

/**
 * The size field gives the payload without its padding byte.
 */
const chunk = (name: string, payload: number[]) => [
  ...ascii(name),
  ...long(payload.length),
  ...payload,
  ...(payload.length % 2 ? [0] : []),
]
/**
 * The 4 counts the `WEBP` name, which the RIFF size includes.
 */
const webp = (...chunks: number[][]) =>
  new Uint8Array([...ascii('RIFF'), ...long(4 + chunks.flat().length), ...ascii('WEBP'), ...chunks.flat()])

/**
 * `type` is the TIFF field type; the builder below defaults to 3, an unsigned short, the one type
 * that the reader accepts.
 */
type Entry = { value: number; type?: number }
/** EXIF data whose first directory holds these orientations. */
const exif = (entries: Entry[], { little = true, magic = 42, directory = 8 } = {}) => [
  ...ascii(little ? 'II' : 'MM'),
  ...short(magic, little),
  ...long(directory, little),
  ...short(entries.length, little),
  ...entries.flatMap(({ value, type = 3 }) => [
    ...[...short(0x0112, little), ...short(type, little), ...long(1, little)],
    ...[...short(value, little), 0, 0],
  ]),
]
/**
 * The odd length makes each container with this chunk exercise the padding too.
 */
const picture = chunk('VP8 ', [1, 2, 3])

// Unusable EXIF data must yield 1, not an error. In the cut-off row, 21 bytes remain, while the
// entry that starts at 10 needs 22.
test.each<[string, number[], number]>([
  ['little-endian', exif([{ value: 8 }]), 8],
  ['big-endian', exif([{ value: 3 }], { little: false }), 3],
  ['behind its own name', [...ascii('Exif'), 0, 0, ...exif([{ value: 6 }])], 6],
  ['the last of two', exif([{ value: 6 }, { value: 3 }]), 3],
  ['a value that there is not', exif([{ value: 9 }]), 1],
  ['a value of another type', exif([{ value: 6, type: 4 }]), 1],
  ['no such data', exif([{ value: 6 }], { magic: 43 }), 1],
  ['a directory outside', exif([{ value: 6 }], { directory: 900 }), 1],
  ['cut off in the entry', exif([{ value: 6 }]).slice(0, -1), 1],
  ['empty', [], 1],
])('reads how a photo was held: %s', (_, data, orientation) => {
  expect(readWebpOrientation(webp(picture, chunk('EXIF', data))).orientation).toBe(orientation)
})

test('takes the note out of the picture and leaves the rest as it is', async () => {
  const head = (flags: number) => chunk('VP8X', [flags, ...Array(9).fill(0)])
  // The flags lose just the EXIF bit, 0x1c to 0x14. Comparing whole containers also covers the
  // recomputed RIFF size and the picture chunk behind the EXIF data.
  const { decoded } = readWebpOrientation(webp(head(0x1c), picture, chunk('EXIF', exif([{ value: 6 }])), picture))
  expect(decoded.type).toBe('image/webp')
  expect(new Uint8Array(await decoded.arrayBuffer())).toEqual(webp(head(0x14), picture, picture))
})

// `webp(picture)` has 24 bytes, so cutting two takes payload and padding, and cutting one takes
// just the padding. Both leave a chunk that ends beyond the data.
test.each([
  ['no WebP', new Uint8Array(ascii('RIFF0000WAVE'))],
  ['too short', webp().slice(0, 11)],
  ['a chunk that is cut off', webp(picture).slice(0, -2)],
  ['a last chunk without its padding', webp(picture).slice(0, -1)],
])('refuses %s', (_, bytes) => {
  expect(() => readWebpOrientation(bytes)).toThrow('WEBP照片无法读取，请更换图片')
})
