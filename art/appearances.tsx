/*
 * Keeps every face as plain data and draws it as an SVG. A portrait is the look that `Person`
 * takes plus a ground colour; `Drawn` splits the two, fills the ground and hands the rest on. The
 * fragments above the tables share the figure's coordinates, with its middle at x = 100, and go
 * into a look's `hat` or `wears`. Where they set no stroke they inherit ink, width and round ends
 * from the svg in `Drawn`.
 */
import type { ReactNode } from 'react'
import { type Look, Person, Suit } from '#ui/kit/drawings/people.tsx'

/** The faces that a user's helper can have, and the two advisers. Each is known by hair, clothes and ground alone. */

type Portrait = Look & { ground: string }

const collar = (fill: string) => <path d="M84 128l16 24 16-24 9 10-25 30-25-30z" fill={fill} />
const earrings = (fill: string) => (
  <g fill={fill}>
    <circle cx="73" cy="98" r="3.5" />
    <circle cx="127" cy="98" r="3.5" />
  </g>
)
/** Straight brows and a broader mouth. */
const brows = <path d="M84 75h11M105 75h11" strokeWidth="3.5" />
/**
 * The second subpath is the mouth: with `evenodd` it becomes a hole in the beard, so what lies
 * beneath stays visible.
 */
const beard = (fill: string) => (
  <path
    d="M75 84c0 24 8 40 25 40s25-16 25-40c-4 8-8 10-13 9-5-3-19-3-24 0-5 1-9-1-13-9zM92 101c4 4 12 4 16 0z"
    fill={fill}
    fillRule="evenodd"
    stroke="none"
  />
)
const cap = (fill: string) => (
  <path d="M71 62c0-26 11-36 29-36s29 10 29 36c10 0 20 3 25 10H73c-4 0-5-8-2-10zM71 62h58" fill={fill} />
)
const scarf = (fill: string) => (
  <path d="M78 122c8 10 36 10 44 0 8 6 8 18-2 22l4 40h-16l-6-36c-14 2-24-2-28-8-4-6-2-14 4-18z" fill={fill} />
)
/**
 * The two `h.1` strokes are almost without length; the inherited round line ends turn them into
 * dots.
 */
const buttons = <path d="M100 152v88M106 172h.1M106 196h.1" />

/**
 * Puts several fragments into one slot. Later ones paint over earlier ones, and the index can
 * serve as key because the order is fixed.
 */
const both = (...drawn: ReactNode[]) => drawn.map((each, at) => <g key={String(at)}>{each}</g>)

/**
 * Without a `hue` the hair colour is left to `Person`. A beard doesn't follow the hair:
 * chengyuan's `#5a3a22` stands in both places and has to change in both.
 */
export const appearances: Record<string, Portrait> = {
  zhixia: { ground: '#ffe0c8', hair: 'bob', top: '#ff6a00', wears: collar('#ffffff') },
  jianing: {
    ground: '#cfe6f5',
    hair: 'bun',
    hue: '#6b3f26',
    top: '#3f7fb0',
    hat: earrings('#ffc845'),
    wears: collar('#ffffff'),
  },
  ruotong: { ground: '#d6ecd0', hair: 'long', hue: '#c47a3d', top: '#4f9a63', wears: scarf('#f7e3a1') },
  anlan: { ground: '#e4dbf5', hair: 'tail', hue: '#1a1a1a', top: '#7a62b5', wears: collar('#efe8fb') },
  yaqing: { ground: '#fbd5d8', hair: 'curls', hue: '#8c2f2f', top: '#d6455a', glasses: true, wears: buttons },
  mingchuan: { ground: '#fde7a8', hair: 'short', top: '#2f5f8f', hat: brows, wears: collar('#9cc4e4') },
  jingxing: { ground: '#d5dbe3', hair: 'side', top: '#39424f', hat: brows, wears: <Suit /> },
  chengyuan: {
    ground: '#e7d3bd',
    hair: 'short',
    hue: '#5a3a22',
    top: '#8a5a33',
    hat: both(beard('#5a3a22'), brows),
    wears: buttons,
  },
  wenbo: { ground: '#c9ebe4', hair: 'side', hue: '#b98a5a', top: '#1f8a7a', glasses: true, wears: scarf('#f3efe4') },
  qichen: { ground: '#ffc9a3', hair: 'short', top: '#f5f5f5', hat: both(cap('#ff6a00'), brows), wears: buttons },
}

/**
 * Hair knot, band, brows and beard in one `hat`. The mouth comes last, or the filled beard would
 * cover it.
 */
const topknot = (
  <>
    <path d="M88 31c-7-19 31-19 24 0z" fill="#8d8d8d" />
    <path d="M80 25h40" stroke="#c2410c" strokeWidth="4" />
    <path d="M83 76c3-4 8-4 11-1M106 75c3-3 8-3 11 1" stroke="#8d8d8d" strokeWidth="3.5" />
    <path
      d="M100 95c-5-4-13-3-18 3 5 2 6 2 7 6 1 16 5 28 11 36 6-8 10-20 11-36 1-4 2-4 7-6-5-6-13-7-18-3z"
      fill="#dcdcdc"
    />
    <path d="M94 104c3 4 9 4 12 0" />
  </>
)
const robe = <path d="M82 128l18 34 18-34 10 8-22 46v58h-12v-58l-22-46z" fill="#f3e7d9" />

/**
 * Colours can also be CSS variables, which then follow the page that shows the drawing.
 */
export const advisers: Record<string, Portrait> = {
  'ai-corvane-20261003': {
    ground: '#f0dcc0',
    hair: 'short',
    hue: '#8d8d8d',
    top: '#7d3b1f',
    hat: topknot,
    wears: robe,
  },
  'kessa-mentor': { ground: '#d6ecd0', hair: 'short', hue: 'var(--draw-clay)', top: 'var(--draw-leaf)', glasses: true },
}

/** Head and shoulders on a ground of their own; `box` is the part of the drawing that is seen. */
export const Drawn = ({ portrait: { ground, ...look }, box }: { portrait: Portrait; box: string }) => (
  <svg
    aria-hidden="true"
    xmlns="http://www.w3.org/2000/svg"
    viewBox={box}
    fill="none"
    stroke="var(--ink)"
    strokeWidth="2.5"
    strokeLinecap="round"
    strokeLinejoin="round"
  >
    <rect x="-100" y="-100" width="500" height="500" fill={ground} stroke="none" />
    <Person {...look} />
  </svg>
)
