// Draws the placeholder QR codes for personas whose own can't be loaded. Scanned, they give a text that says so.
// Byte mode, error correction M. Run it again after a change of the texts.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from '../scripts/setup.mjs'

const personas = { tamsi: 'Tamsi', vensu: 'Vensu' }
/**
 * Also the title of the SVG. In UTF-8 each Chinese character takes three bytes, so Tamsi's text
 * has 5 + 18 × 3 = 59.
 */
const textOf = name => `${name}的客服二维码暂时无法获取，请稍后再试`

/** By version, from 1: data bytes in all, error correction bytes a block, blocks. */
const sizes = [
  [16, 10, 1],
  [28, 16, 1],
  [44, 26, 1],
  [64, 18, 2],
  [86, 24, 2],
  [108, 16, 4],
]

/**
 * The place in this list is the mask number that `format` writes into the code, so the order must
 * stay. A module is inverted where its function gives 0.
 */
const masks = [
  (x, y) => (x + y) % 2,
  (_, y) => y % 2,
  x => x % 3,
  (x, y) => (x + y) % 3,
  (x, y) => (Math.floor(x / 3) + Math.floor(y / 2)) % 2,
  (x, y) => ((x * y) % 2) + ((x * y) % 3),
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2,
]

/** Multiplication in GF(256). */
function times(a, b) {
  // Takes the bits of `b` from the highest down, doubling the product each time; 0x11d brings a
  // ninth bit back into the byte. 0x80 times 2 gives 0x100 ^ 0x11d = 0x1d.
  let product = 0
  for (let bit = 7; bit >= 0; bit--) product = (product << 1) ^ ((product >> 7) * 0x11d) ^ (((b >> bit) & 1) * a)
  return product
}

/** The block's Reed-Solomon error correction bytes. */
function correction(block, length) {
  let divisor = [1]
  // Multiplies the divisor by (x + factor), for factors 1, 2, 4 and so on, highest term first. Two
  // steps give [1, 1], then [1, 3, 2].
  for (let step = 0, factor = 1; step < length; step++, factor = times(factor, 2))
    divisor = [...divisor, 0].map((term, at) => term ^ times(divisor[at - 1] ?? 0, factor))
  const rest = [...block, ...Array(length).fill(0)]
  for (let at = 0; at < block.length; at++) {
    // Read before the inner loop, whose first term is 1 and so clears this very place.
    const lead = rest[at]
    divisor.forEach((term, place) => {
      rest[at + place] ^= times(term, lead)
    })
  }
  return rest.slice(block.length)
}

/** All bytes in drawing order: the blocks' bytes interleaved, then their correction bytes. */
function codewords(text, [room, length, blocks]) {
  const bytes = [...new TextEncoder().encode(text)]
  // Four bits of mode, eight of length, then the bytes. With the four closing zeros that makes
  // exactly two bytes more than the text.
  const bits = [4, 8, ...Array(bytes.length).fill(8)].map((size, at) =>
    [4, bytes.length, ...bytes][at].toString(2).padStart(size, '0'),
  )
  const filled = `${bits.join('')}0000`.match(/.{8}/g).map(byte => Number.parseInt(byte, 2))
  for (let pad = 0; filled.length < room; pad++) filled.push(pad % 2 ? 0x11 : 0xec)
  // Blocks must be of equal length, as `interleave` goes by the first list; each row of `sizes`
  // divides evenly.
  const each = room / blocks
  const data = Array.from({ length: blocks }, (_, block) => filled.slice(block * each, (block + 1) * each))
  const interleave = lists => lists[0].flatMap((_, at) => lists.map(list => list[at]))
  return [...interleave(data), ...interleave(data.map(block => correction(block, length)))]
}

/** The modules of a code by row; 1 is dark. */
function draw(text) {
  // The smallest version that holds the text and its two extra bytes: 59 + 2 fits into 64, so
  // version 4 with 33 modules a side. Beyond 106 bytes no row fits, and `codewords` throws.
  const version = sizes.findIndex(([room]) => new TextEncoder().encode(text).length + 2 <= room) + 1
  const size = 17 + 4 * version
  const fixed = Array.from({ length: size }, () => Array(size).fill(null))
  const set = (x, y, dark) => {
    // Skips places outside the code, which `rings` reaches at the edges. Free places are null, not
    // undefined, and pass.
    if (fixed[y]?.[x] !== undefined) fixed[y][x] = Number(dark)
  }
  const rings = (middleX, middleY, reach, light) => {
    for (let y = -reach; y <= reach; y++)
      for (let x = -reach; x <= reach; x++)
        set(middleX + x, middleY + y, !light.includes(Math.max(Math.abs(x), Math.abs(y))))
  }
  for (let at = 0; at < size; at++) {
    set(6, at, at % 2 === 0)
    set(at, 6, at % 2 === 0)
  }
  // After the timing lines, because the corner squares must overwrite their ends.
  for (const [x, y] of [
    [3, 3],
    [size - 4, 3],
    [3, size - 4],
  ])
    rings(x, y, 4, [2, 4])
  if (version > 1) rings(size - 7, size - 7, 2, [1])

  const format = mask => {
    // The remainder of a division by 0x537 protects the mask number. Error correction M adds only
    // zero bits above it.
    let rest = mask << 10
    for (let bit = 14; bit >= 10; bit--) if ((rest >> bit) & 1) rest ^= 0x537 << (bit - 10)
    const bits = ((mask << 10) | rest) ^ 0x5412
    for (let at = 0; at < 15; at++) {
      const dark = (bits >> at) & 1
      set(8, at < 6 ? at : at < 8 ? at + 1 : size - 15 + at, dark)
      set(at < 8 ? size - 1 - at : at === 8 ? 7 : 14 - at, 8, dark)
    }
    set(8, size - 8, 1)
  }
  // Any mask will do here: this reserves the format's places, so that `path` leaves them out.
  format(0)

  const stream = codewords(text, sizes[version - 1]).flatMap(byte => [...byte.toString(2).padStart(8, '0')].map(Number))
  const path = []
  for (let right = size - 1, up = true; right > 0; right -= 2, up = !up) {
    // Column 6 is a timing line, so the pairs of columns shift by one to its left.
    if (right === 6) right--
    for (let step = 0; step < size; step++)
      for (const x of [right, right - 1]) {
        const y = up ? size - 1 - step : step
        if (fixed[y][x] === null) path.push([x, y])
      }
  }
  const drawn = masks.map((mask, number) => {
    format(number)
    // A copy, since `format` goes on to change `fixed` for the next mask.
    const squares = fixed.map(row => [...row])
    path.forEach(([x, y], at) => {
      // Version 4 has seven places more than its 800 bits; those count as 0 before masking.
      squares[y][x] = (stream[at] ?? 0) ^ Number(mask(x, y) === 0)
    })
    return squares
  })
  /** The penalty of a mask: readers work best with few plain areas. */
  const plain = squares =>
    squares.slice(1).reduce((sum, row, y) => {
      // Counts modules equal to their left, upper and upper left neighbours, so a plain 3 × 3 area
      // counts 4. After `slice(1)`, `squares[y]` is the row above.
      const same = row.filter(
        (dark, x) => x && dark === row[x - 1] && dark === squares[y][x] && dark === squares[y][x - 1],
      )
      return sum + same.length
    }, 0)
  return drawn.sort((one, other) => plain(one) - plain(other))[0]
}

const folder = join(root, 'ui/kit/drawings/codes')
mkdirSync(folder, { recursive: true })
for (const [file, name] of Object.entries(personas)) {
  const squares = draw(textOf(name))
  // Four light modules on each side, which readers need to find the code.
  const side = squares.length + 8
  // One rectangle for each run of dark modules; the top of the first corner square becomes `M4
  // 4h7v1h-7z`.
  const runs = squares.flatMap((row, y) => [...row.join('').matchAll(/1+/g)].map(run => [run.index, y, run[0].length]))
  const dark = runs.map(([x, y, length]) => `M${x + 4} ${y + 4}h${length}v1h-${length}z`).join('')
  writeFileSync(
    join(folder, `${file}.svg`),
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" shape-rendering="crispEdges"><title>${textOf(name)}</title><path fill="#fff" d="M0 0h${side}v${side}H0z"/><path fill="#1a1a1a" d="${dark}"/></svg>\n`,
  )
}
