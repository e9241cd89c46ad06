import type { Pen } from '#platform/cloud/studio/painter.ts'

/** A style is an SVG drawing of this size whose animations all repeat after `SECONDS`. */
export const [WIDTH, HEIGHT, SECONDS] = [640, 360, 3]
/** The second at which everything has entered and nothing has begun to leave. */
export const COMPLETE_AT = 2.6

export const SERIF = `font-family="Noto Serif CJK SC"`
export const SPRING = 'cubic-bezier(.3,1.6,.5,1)'
const SMOOTH = 'cubic-bezier(.2,.8,.2,1)'

export const pageOf = (drawing: string) => `<style>
  body { margin: 0 }
  svg { display: block; font: 700 16px "Noto Sans CJK SC"; stroke-linecap: round; stroke-linejoin: round }
  .moves { transform-box: fill-box; transform-origin: center }
</style><svg width="${WIDTH}" height="${HEIGHT}">${drawing}</svg>`

export const times = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => draw(index)).join('')

/** A pseudo-random number between -1 and 1, fixed for each seed. */
export const chance = (seed: number) => ((Math.abs(Math.sin(seed * 127.1 + 3.7)) * 43758.5453) % 2) - 1

export const at = (x: number, y: number, content: string, turn = 0, scale = 1) =>
  `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale})">${content}</g>`

export const filtered = (filter: string, content: string) => `<g filter="url(#${filter})">${content}</g>`

export const ground = (fill: string, more = '') => `<rect width="${WIDTH}" height="${HEIGHT}" fill="${fill}" ${more}/>`

export const image = ({ canvas }: Pen, width: number, height: number, more = '') =>
  `<image href="${canvas.toDataURL('image/png')}" width="${width}" height="${height}" preserveAspectRatio="xMidYMid slice" ${more}/>`

let animations = 0

/** Content that follows key frames through the loop; `style` may move the point that it turns about. */
export function animated(frames: string, content: string, easing = 'linear', style = '') {
  const name = `a${animations++}`
  const animation = `animation: ${name} ${SECONDS}s ${easing} infinite`
  return `<style>@keyframes ${name} { ${frames} }</style><g class="moves" style="${animation}; ${style}">${content}</g>`
}

export const percent = (seconds: number) => `${((seconds / SECONDS) * 100).toFixed(2)}%`

type Entrance = { lasts?: number; easing?: string; style?: string }

/** Content that comes out of a transform at a time, stays, and fades at the loop's end. */
export const enters = (start: number, from: string, content: string, how: Entrance = {}) =>
  animated(
    `0%, ${percent(start)} { transform: ${from}; opacity: 0 } ${percent(start + 0.06)}, 94% { opacity: 1 }
     ${percent(start + (how.lasts ?? 0.45))}, 100% { transform: none } 100% { opacity: 0 }`,
    content,
    how.easing ?? SMOOTH,
    how.style,
  )

export const pops = (start: number, content: string) => enters(start, 'scale(0)', content, { easing: SPRING })

/** A line that is drawn from its beginning to its end. */
export const grows = (start: number, lasts: number, path: string, look: string, easing = 'linear') =>
  animated(
    `0%, ${percent(start)} { stroke-dashoffset: 1; opacity: 0 } ${percent(start + 0.01)}, 94% { opacity: 1 }
     ${percent(start + lasts)}, 100% { stroke-dashoffset: 0 } 100% { opacity: 0 }`,
    `<path d="${path}" pathLength="1" stroke-dasharray="1 2" fill="none" ${look}/>`,
    easing,
  )

/** Content that goes to and fro between two transforms, once in a loop. */
export const sways = (from: string, to: string, content: string, style = '', easing = 'ease-in-out') =>
  animated(`0%, 100% { transform: ${from} } 50% { transform: ${to} }`, content, easing, style)

/** The outline of a piece of paper that was torn out by hand. */
export function torn(width: number, height: number, seed: number, depth = 2.4): string {
  const edge = (side: number, length: number, point: (along: number, off: number) => number[]) =>
    times(Math.ceil(length / 4), step => {
      const off = chance(seed + side * 91 + step) * depth * 0.5 + Math.sin(step * 0.33 + seed + side) * depth * 0.7
      return `${point(step * 4, off).map(value => value.toFixed(1))} `
    })
  const edges = [
    edge(0, width, (along, off) => [along, off]),
    edge(1, height, (along, off) => [width + off, along]),
    edge(2, width, (along, off) => [width - along, height + off]),
    edge(3, height, (along, off) => [off, height - along]),
  ]
  return `M${edges.join('')}Z`
}

/** The filters of paper: `lifted` casts a shadow, `rim` leaves the scissors' white margin, and `GRAIN` lies over all. */
export const PAPER_FILTERS = `
  <filter id="lifted" x="-30%" y="-30%" width="160%" height="170%">
    <feDropShadow dx="1.5" dy="3" stdDeviation="2.6" flood-color="#2a1a08" flood-opacity=".38"/>
  </filter>
  <filter id="rim" x="-10%" y="-10%" width="120%" height="120%">
    <feGaussianBlur in="SourceAlpha" stdDeviation="4"/>
    <feColorMatrix values="0 0 0 0 .98  0 0 0 0 .96  0 0 0 0 .9  0 0 0 40 -3" result="margin"/>
    <feTurbulence baseFrequency=".09" numOctaves="2" type="fractalNoise"/>
    <feDisplacementMap in="margin" scale="5" xChannelSelector="R" yChannelSelector="G"/>
    <feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge>
  </filter>
  <filter id="grain" x="0" y="0" width="1" height="1">
    <feTurbulence baseFrequency=".5" numOctaves="3" type="fractalNoise"/>
    <feDiffuseLighting surfaceScale=".7" diffuseConstant="1.16"><feDistantLight azimuth="225" elevation="58"/></feDiffuseLighting>
  </filter>`
export const GRAIN = ground('#fff', 'filter="url(#grain)" style="mix-blend-mode: multiply"')
