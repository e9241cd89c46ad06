import { isNumberWithin, isRecord, matches } from '#common/checks.ts'
import { INK, RED, WHITE, YELLOW } from '../catalog/cover-looks/layers.ts'
import type { Lettering } from './painter.ts'

/** The fonts that an edit may name. */
export const coverFonts = [
  { id: 'noto-sans-sc', name: '思源黑体', face: 'sans', weight: 700 },
  { id: 'noto-serif-sc', name: '思源宋体', face: 'serif', weight: 400 },
  { id: 'source-han-serif-sc-bold', name: '思源宋体·粗', face: 'serif', weight: 700 },
  { id: 'source-han-serif-sc-heavy', name: '思源宋体·特粗', face: 'serif', weight: 900 },
] as const

type Colours = Partial<Lettering>
type Variant = { large: Colours; small: Colours }
const onBand = (fill: string, colour: string, round: number): Colours => ({ fill, band: { colour, round } })

/** The styles 1 to 5 keep a look's arrangement and write its texts anew, in ways that can be read on any ground. */
const variants: readonly Variant[] = [
  { large: { fill: WHITE, outlines: [[RED, 0.09]], drop: ['#6d0d07', 0.05] }, small: onBand(INK, YELLOW, 0.75) },
  { large: { fill: WHITE, face: 'serif', outlines: [[INK, 0.03]], glow: INK }, small: onBand(INK, WHITE, 0) },
  { large: { ...onBand(INK, YELLOW, 0.12), face: 'sans' }, small: onBand(WHITE, INK, 0.12) },
  {
    large: {
      fill: [WHITE, '#8fe9ff'],
      outlines: [
        ['#0b3fb8', 0.08],
        [WHITE, 0.11],
      ],
      slanted: true,
    },
    small: onBand(WHITE, '#0b3fb8', 0.75),
  },
  {
    large: { fill: '#ff3d7f', outlines: [[WHITE, 0.09]], drop: ['#5a1030', 0.05] },
    small: onBand(WHITE, '#5a1030', 0.3),
  },
]
const plain: Colours = { outlines: undefined, drop: undefined, glow: undefined, band: undefined }

export function inStyle(lettering: Lettering, style: number): Lettering {
  const variant = variants[style - 1]
  return variant ? { ...lettering, ...plain, ...(lettering.size >= 110 ? variant.large : variant.small) } : lettering
}

const isColour = matches(/^#[0-9a-f]{8}$/)
const within = (value: unknown, least: number, most: number) => (isNumberWithin(value, least, most) ? value : undefined)

/** What the user has changed in one text. What makes no sense is left out. */
export function readEdit(value: unknown) {
  const edit = isRecord(value) ? value : {}
  const colour = (name: string) => (isColour(edit[name]) ? edit[name] : undefined)
  return {
    x: within(edit.x, -5000, 5000) ?? 0,
    y: within(edit.y, -5000, 5000) ?? 0,
    rotation: within(edit.rotation, -180, 180) ?? 0,
    scale: within(edit.scale, 0.3, 3) ?? 1,

    /** Font, colour and highlighted words. */
    written(lettering: Lettering): Lettering {
      const { face, weight } = coverFonts.find(({ id }) => id === edit.font) ?? lettering
      const highlight = {
        words: typeof edit.highlight === 'string' ? edit.highlight : '',
        colour: colour('highlight_color') ?? '#ffe45cff',
      }
      return { ...lettering, face, weight, fill: colour('fill') ?? lettering.fill, highlight }
    },

    /** The outline is asked for in pixels, so it comes when the size of the letters is known. */
    outlined(lettering: Lettering, size: number): Lettering {
      const [stroke, pixels] = [colour('stroke'), within(edit.stroke_width, 0, 30)]
      if (stroke === undefined && pixels === undefined) return lettering
      const [ownColour = WHITE, ownWidth = 0.05] = lettering.outlines?.[0] ?? []
      const width = pixels === undefined ? ownWidth : pixels / size
      return { ...lettering, outlines: width > 0 ? [[stroke ?? ownColour, width]] : [] }
    },
  }
}
