import { readFile } from 'node:fs/promises'
import type { Canvas, Image, SKRSContext2D } from '@napi-rs/canvas'
import { packages } from './cutter.ts'

export type Pen = SKRSContext2D
export type Picture = Image | Canvas
export type Box = readonly [x: number, y: number, width: number, height: number]

/** Loaded on first use: the library reads all fonts of the machine when it is imported. */
const library = async (): Promise<typeof import('@napi-rs/canvas')> => packages('@napi-rs/canvas')

/** A transparent sheet to paint on; the picture is its `canvas`. */
export async function newSheet(width: number, height: number): Promise<Pen> {
  const pen = (await library()).createCanvas(width, height).getContext('2d')
  pen.imageSmoothingQuality = 'high'
  return pen
}

/** Reads a file or its bytes; fails where they are no picture. */
export async function loadPicture(source: string | Uint8Array): Promise<Image> {
  const bytes = typeof source === 'string' ? await readFile(source) : Buffer.from(source)
  return (await library()).loadImage(bytes)
}

/** Returns a function that makes paths from SVG path data. */
export async function pathMaker() {
  const { Path2D } = await library()
  return (data: string) => new Path2D(data)
}

export const pngOf = ({ canvas }: Pen) => canvas.encode('png')
export const webpOf = ({ canvas }: Pen, quality = 80) => canvas.encode('webp', quality)

/** A photo as a JPEG that is upright without EXIF: the library turns pictures as their EXIF says when it loads them. */
export async function uprightJpeg(photo: Uint8Array) {
  const picture = await loadPicture(photo)
  const pen = await newSheet(picture.width, picture.height)
  pen.drawImage(picture, 0, 0)
  return pen.canvas.encode('jpeg', 95)
}

export type Crop = { focus?: { x: number; y: number }; zoom?: number }

/** Fills a box with a cropped picture, centred on `focus` as far as the picture's edges allow. */
export function paintCropped(pen: Pen, picture: Picture, box: Box, { focus, zoom = 1 }: Crop = {}) {
  const [, , width, height] = box
  const scale = Math.max(width / picture.width, height / picture.height) * zoom
  const start = (whole: number, cut: number, centre = 0.5) =>
    Math.max(0, Math.min(whole - cut, whole * centre - cut / 2))
  const [across, down] = [width / scale, height / scale]
  const [left, top] = [start(picture.width, across, focus?.x), start(picture.height, down, focus?.y)]
  pen.drawImage(picture, left, top, across, down, ...box)
}

/** The Chinese fonts of Linux, macOS and Windows; the first that is installed is used. */
export const families = {
  sans: '"Noto Sans CJK SC", "PingFang SC", "Hiragino Sans GB", "Microsoft YaHei", sans-serif',
  serif: '"Noto Serif CJK SC", "Songti SC", "SimSun", serif',
}

/** The style of a text. All lengths except `size` are fractions of the final font size. */
export type Lettering = {
  /** The largest size, in pixels; a text that doesn't fit its box gets smaller. */
  size: number
  /** One colour, or several from the top of a line to its foot. */
  fill: string | readonly string[]
  face?: keyof typeof families
  /** 700 by default. 900 is simulated by a stroke: the machine's fonts have 400 and 700. */
  weight?: 400 | 700 | 900
  /** The largest number of lines (or columns); 1 by default. */
  lines?: number
  align?: 'left' | 'center' | 'right'
  /** Where the lines are in a higher box; in the middle by default. */
  anchor?: 'top' | 'middle' | 'bottom'
  /** From top to bottom, columns from right to left. */
  upright?: boolean
  slanted?: boolean
  spacing?: number
  /** From the innermost to the outermost; widths are measured from the letter's edge. */
  outlines?: readonly (readonly [colour: string, width: number])[]
  /** `glow` is a soft shadow; `drop` a solid one to the lower right. */
  glow?: string
  drop?: readonly [colour: string, distance: number]
  /** A background behind each line. */
  band?: { colour: string; round?: number; rim?: string }
  highlight?: { words: string; colour: string }
}

type Letter = { sign: string; width: number; marked: boolean }
/** A text that is broken into lines and placed; `box` is the area that it covers. */
type SetText = { size: number; box: Box; lines: { box: Box; letters: Letter[] }[]; lettering: Lettering }

const MEASURED_AT = 100
const SLANT = 0.18
const fontOf = ({ face = 'sans', weight = 700 }: Lettering, size: number) =>
  `${Math.min(weight, 700)} ${size}px ${families[face]}`
const lengthOf = (letters: readonly Letter[]) => letters.reduce((sum, { width }) => sum + width, 0)
const signsOf = (text: string) => Array.from(new Intl.Segmenter().segment(text))

/** Measures the letters of each paragraph; widths are fractions of the font size. */
function measure(pen: Pen, text: string, lettering: Lettering): Letter[][] {
  const { upright, spacing = 0, highlight } = lettering
  pen.font = fontOf(lettering, MEASURED_AT)
  const words = highlight?.words.split(/[\s,，、]+/).filter(Boolean) ?? []
  return text.split('\n').map(paragraph =>
    signsOf(paragraph).map(({ segment: sign, index }) => ({
      sign,
      width: (upright ? 1.04 : pen.measureText(sign).width / MEASURED_AT) + spacing,
      marked: words.some(word => {
        const start = paragraph.lastIndexOf(word, index)
        return start >= 0 && index < start + word.length
      }),
    })),
  )
}

/** Breaks letters into lines of similar length. No line begins with punctuation, or inside a number or Latin word. */
function broken(letters: readonly Letter[], count: number): Letter[][] {
  const isLatin = (at: number) => /^[\w.%]$/.test(letters[at]?.sign ?? '')
  const clings = (at: number) =>
    /^[，。！？、；：,.!?”）]$/.test(letters[at]?.sign ?? '') || (isLatin(at) && isLatin(at - 1))
  const even = Array.from({ length: count + 1 }, (_, line) => Math.ceil((letters.length * line) / count))
  const cuts = even.map(cut => (cut > 0 && [0, 1, -1, 2, -2].map(by => cut + by).find(at => !clings(at))) || cut)
  return cuts.slice(1).flatMap((end, line) => (end > (cuts[line] ?? 0) ? [letters.slice(cuts[line], end)] : []))
}

/** Breaks a text and finds the size at which it fits a box. */
export function setText(pen: Pen, text: string, [x, y, width, height]: Box, lettering: Lettering): SetText {
  const { upright, band, lines: most = 1, align = 'center', anchor = upright ? 'top' : 'middle' } = lettering
  const paragraphs = measure(pen, text, lettering)
  const [along, across] = upright ? [height, width] : [width, height]
  const [padding, thickness, gap] = band ? [0.9, 1.5, 0.14] : [0, 1.16, 0]
  const fitted = (count: number) => {
    const longest = Math.max(...paragraphs.map(lengthOf))
    const rows = paragraphs.flatMap(letters => broken(letters, Math.ceil((count * lengthOf(letters)) / longest) || 1))
    const length = Math.max(0, ...rows.map(lengthOf)) + padding
    const depth = rows.length * (thickness + gap) - gap
    return { rows, length, depth, size: Math.min(lettering.size, along / length, across / depth) }
  }
  // Another line must make the letters clearly larger.
  const { rows, length, depth, size } = Array.from({ length: most }, (_, index) => fitted(index + 1)).reduce(
    (best, next) => (next.size > best.size * 1.15 ? next : best),
  )
  const sideways = { left: 0, center: 0.5, right: 1 }[align]
  const downwards = { top: 0, middle: 0.5, bottom: 1 }[anchor]
  const [wide, high] = upright ? [depth * size, length * size] : [length * size, depth * size]
  const [left, top] = [x + (width - wide) * sideways, y + (height - high) * downwards]
  const lines = rows.map((letters, index) => {
    const [long, thick, offset] = [
      (lengthOf(letters) + padding) * size,
      thickness * size,
      index * (thickness + gap) * size,
    ]
    const box: Box = upright
      ? [left + wide - offset - thick, top + (high - long) * downwards, thick, long]
      : [left + (wide - long) * sideways, top + offset, long, thick]
    return { box, letters }
  })
  return { size, box: [left, top, wide, high], lines, lettering }
}

/** A colour, or a gradient from the top of a box to its bottom, or `across` it. */
export function inkOf(pen: Pen, colours: Lettering['fill'], [x, y, width, height]: Box, across = false) {
  if (typeof colours === 'string') return colours
  const run = pen.createLinearGradient(x, y, across ? x + width : x, across ? y : y + height)
  for (const [index, colour] of colours.entries()) run.addColorStop(index / Math.max(1, colours.length - 1), colour)
  return run
}

/** Paints a placed text. Bands, shadows, outlines and letters are each painted for all lines before the next. */
export function paintSetText(pen: Pen, { size, lines, lettering }: SetText) {
  const { fill, upright, slanted, band, outlines = [], glow, drop, highlight, weight, face } = lettering
  const thickening = weight === 900 ? (face === 'serif' ? 0.013 : 0.016) : 0
  const pass = (ink: (letter: Letter) => Lettering['fill'], spread: number, shift = 0) => {
    for (const { box, letters } of lines) {
      const [x, y, width, height] = box
      let at = ((upright ? height : width) - lengthOf(letters) * size) / 2
      for (const letter of letters) {
        const middle = at + (letter.width * size) / 2
        at += letter.width * size
        pen.save()
        pen.translate(x + (upright ? width / 2 : middle) + shift, y + (upright ? middle : height / 2) + shift)
        if (slanted) pen.transform(1, 0, -SLANT, 1, 0, 0)
        pen.fillStyle = pen.strokeStyle = inkOf(pen, ink(letter), [0, -size / 2, 0, size])
        pen.lineWidth = (spread + thickening) * size * 2
        if (spread + thickening > 0) pen.strokeText(letter.sign, 0, size * 0.38)
        pen.fillText(letter.sign, 0, size * 0.38)
        pen.restore()
      }
    }
  }

  pen.save()
  pen.font = fontOf(lettering, size)
  pen.textAlign = 'center'
  pen.lineJoin = 'round'
  if (band) {
    pen.beginPath()
    for (const { box } of lines) pen.roundRect(...box, (band.round ?? 0) * size)
    pen.fillStyle = band.colour
    pen.fill()
    pen.strokeStyle = band.rim ?? 'transparent'
    pen.lineWidth = size * 0.06
    pen.stroke()
  }
  const widest = outlines.at(-1)?.[1] ?? 0
  if (glow) {
    pen.save()
    pen.filter = `blur(${size * 0.09}px)`
    pass(() => glow, widest + 0.02, size * 0.025)
    pen.restore()
  }
  if (drop) for (const step of [1, 0.75, 0.5, 0.25]) pass(() => drop[0], widest, drop[1] * size * step)
  for (const [colour, width] of outlines.toReversed()) pass(() => colour, width)
  pass(({ marked }) => (marked && highlight ? highlight.colour : fill), 0)
  pen.restore()
}

/** Paints a text into a box, broken and shrunk to fit, and returns the area that it covers. */
export function paintText(pen: Pen, text: string, box: Box, lettering: Lettering): Box {
  const set = setText(pen, text, box, lettering)
  paintSetText(pen, set)
  return set.box
}
