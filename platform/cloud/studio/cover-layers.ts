import type { Box, Lettering } from './painter.ts'

/** The size of every cover. All positions and sizes of a look are in its pixels. */
export const COVER = { width: 900, height: 1200 }

/** One colour, or a gradient from top to bottom. */
type Ink = Lettering['fill']

/** `example` is the preview's text, about as long as the box is made for. */
export type TextLayer = { is: 'text'; slot: string; example: string; box: Box; lettering: Lettering; tilt: number }
/** A path is SVG path data. `tilt` is in degrees, about the layer's middle. */
export type Layer =
  | TextLayer
  | { is: 'shape'; path: string; ink: Ink; tilt: number; across?: boolean }
  | { is: 'line'; path: string; colour: string; width: number }
  | { is: 'photo'; path: string; tilt: number }
  | { is: 'image'; slot: string; label: string; box: Box }

/** The layers of a cover, from back to front. Without a photo layer the film's frame fills the background. */
export type Look = readonly Layer[]

export const categories = ['口播', '探店', '国风', '生活', '海报'] as const
export type Recipe = { name: string; category: (typeof categories)[number]; look: Look }

export const text = (slot: string, example: string, box: Box, lettering: Lettering, tilt = 0): Layer => ({
  is: 'text',
  slot,
  example,
  box,
  lettering,
  tilt,
})
export const shape = (path: string, ink: Ink, tilt = 0): Layer => ({ is: 'shape', path, ink, tilt })
export const line = (path: string, colour: string, width: number): Layer => ({ is: 'line', path, colour, width })
export const photo = (path: string, tilt = 0): Layer => ({ is: 'photo', path, tilt })

const corner = (radius: number, x: number, y: number) => `a${radius} ${radius} 0 0 1 ${x * radius} ${y * radius}`
/** A rectangle with rounded corners; the lower ones may have their own radius. */
export const rect = (x: number, y: number, width: number, height: number, top = 0, foot = top) =>
  `M${x + top} ${y}H${x + width - top}${corner(top, 1, 1)}V${y + height - foot}${corner(foot, -1, 1)}` +
  `H${x + foot}${corner(foot, -1, -1)}V${y + top}${corner(top, 1, -1)}Z`
export const disc = (x: number, y: number, radius: number) =>
  rect(x - radius, y - radius, radius * 2, radius * 2, radius)
export const arch = (x: number, y: number, width: number, height: number) => rect(x, y, width, height, width / 2, 0)

/** Joins the paths of `count` shapes. */
export const many = (count: number, path: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => path(index)).join('')
const around = (x: number, y: number, radius: number, turns: number) =>
  `${Math.round(x + radius * Math.sin(turns * 2 * Math.PI))} ${Math.round(y - radius * Math.cos(turns * 2 * Math.PI))}`

export const star = (x: number, y: number, radius: number, points = 4, inner = 0.3) =>
  `${many(points * 2, at => (at ? 'L' : 'M') + around(x, y, at % 2 ? radius * inner : radius, at / points / 2))}Z`
export const rays = (x: number, y: number, count: number) =>
  many(count, at => `M${x} ${y}L${around(x, y, 1500, at / count)}L${around(x, y, 1500, (at + 0.5) / count)}Z`)

export const whole = rect(0, 0, COVER.width, COVER.height)
export const ground = (ink: Ink) => shape(whole, ink)

/** A gradient to a colour (six digits) towards an edge, so that text on the photo can be read there. */
export function shade(edge: 'top' | 'foot' | 'left', depth: number, colour = '#000000', most = 0.75): Layer {
  const strengths = [1, 0.94, 0.78, 0.52, 0.24, 0.06, 0].map(part => Math.round(part * most * 255))
  const run = strengths.map(strength => colour + strength.toString(16).padStart(2, '0'))
  const { width, height } = COVER
  if (edge === 'left') return { is: 'shape', path: rect(0, 0, depth, height), ink: run, tilt: 0, across: true }
  return edge === 'top'
    ? shape(rect(0, 0, width, depth), run)
    : shape(rect(0, height - depth, width, depth), run.reverse())
}

export const WHITE = '#ffffff'
export const INK = '#17130f'
export const YELLOW = '#ffe13a'
export const RED = '#e0281e'

type More = Partial<Lettering>
/** A headline that fills its box. */
export const heavy = (fill: Ink, more?: More): Lettering => ({ size: 260, weight: 900, fill, ...more })
export const edged = (fill: Ink, edge: string, more?: More) => heavy(fill, { outlines: [[edge, 0.085]], ...more })
/** A headline in a serif face. */
export const serif = (fill: Ink, more?: More) => heavy(fill, { face: 'serif', ...more })
/** A line of small text, bare or on a band. */
export const small = (fill: Ink, more?: More): Lettering => ({ size: 54, fill, spacing: 0.06, ...more })
export const tag = (fill: Ink, colour: string, round: number, more?: More) =>
  small(fill, { band: { colour, round }, ...more })
