/*
 * Builds an isometric scene of toy bricks as SVG text. Bricks are given in studs, projected to the
 * drawing's plane, and painted as three faces with studs on top. Nothing sorts them by depth, so
 * the order of the list decides both which brick covers which and which falls first. The base
 * plate is drawn apart from the list and doesn't move.
 */
import { enters, ground, times } from './stage.ts'

type Colour = readonly [hue: number, saturation: number, lightness: number]
/** Place and size in studs; `z` and `high` in bricks. */
type Brick = readonly [x: number, y: number, z: number, long: number, wide: number, colour: Colour, high?: number]

const red: Colour = [6, 84, 60]
const yellow: Colour = [44, 98, 59]
const blue: Colour = [214, 86, 58]
const green: Colour = [146, 56, 49]
const white: Colour = [215, 30, 94]
const glass: Colour = [196, 84, 76]
const tyre: Colour = [220, 16, 28]
const brown: Colour = [24, 44, 44]

/**
 * Drawing units for one step: a stud along `x` goes right and down, a stud along `y` goes left and
 * down, and a brick's height goes up.
 */
const [ACROSS, DOWN, UP] = [19, 9.8, 21]
/**
 * The corner (1, 1, 2) lands at 262 + 0 and 124 + 19.6 - 42, which is (262, 101.6).
 */
const point = (x: number, y: number, z: number) => [262 + (x - y) * ACROSS, 124 + (x + y) * DOWN - z * UP] as const

/**
 * Paints the front, the right side and the top, which are the faces seen from this angle, then a
 * light edge and the studs. `long` and `wide` must be whole numbers, as their product is the
 * number of studs; place and height may be fractions.
 */
function brick([x, y, z, long, wide, [hue, saturation, lightness], high = 1]: Brick): string {
  // The cap at 99 matters for light colours: white has lightness 94, so its edge at +20 would
  // otherwise pass 100.
  const tone = (change: number) => `hsl(${hue} ${saturation}% ${Math.min(99, lightness + change)}%)`
  const [right, front, top] = [x + long, y + wide, z + high]
  const face = (change: number, ...corners: (readonly number[])[]) =>
    `<path d="M${corners.join(' ')}Z" fill="${tone(change)}" stroke="${tone(change - 7)}" stroke-width=".7"/>`
  // Studs are numbered row by row from the back. On a brick 3 long and 2 wide, index 4 is column 1
  // of row 1. The order lets a front stud cover the one behind it.
  const stud = (index: number) => {
    const [cx, cy] = point(x + (index % long) + 0.5, y + Math.floor(index / long) + 0.5, top)
    return `<ellipse cx="${cx + 2}" cy="${cy + 1}" rx="9" ry="4.6" fill="${tone(-12)}" opacity=".4"/>
      <path d="M${cx - 8} ${cy - 4}v4a8 4.2 0 0 0 16 0v-4Z" fill="${tone(-8)}"/>
      <ellipse cx="${cx}" cy="${cy - 4}" rx="8" ry="4.2" fill="${tone(10)}" stroke="${tone(18)}" stroke-width=".6"/>`
  }
  return `${face(-3, point(x, front, z), point(right, front, z), point(right, front, top), point(x, front, top))}
    ${face(-14, point(right, y, z), point(right, front, z), point(right, front, top), point(right, y, top))}
    ${face(5, point(x, y, top), point(right, y, top), point(right, front, top), point(x, front, top))}
    <path d="M${point(x, front, top)} ${point(right, front, top)} ${point(right, y, top)}" fill="none" stroke="${tone(20)}"/>
    ${times(long * wide, stud)}`
}

/**
 * One brick of 2 by 2 for each level, the lowest first, so that each covers the studs below it.
 */
const tower = (x: number, height: number, colour: Colour) =>
  Array.from({ length: height }, (_, z): Brick => [x, 0, z, 2, 2, colour])
/**
 * Each layer starts where the last one ends: the trunk reaches 1, the first crown 1 + 0.5 = 1.5,
 * the second 1.5 + 0.7 = 2.2.
 */
const tree = (x: number, y: number): Brick[] => [
  [x + 1, y + 1, 0, 1, 1, brown],
  [x, y, 1, 3, 3, green, 0.5],
  [x + 0.5, y + 0.5, 1.5, 2, 2, green, 0.7],
  [x + 1, y + 1, 2.2, 1, 1, green, 0.7],
]

/** From the back to the front, and from below. */
const built: readonly Brick[] = [
  ...[0, 1].flatMap((z): Brick[] => [
    [1, 1, z, 5, 3, white],
    [1, 4, z, 1, 1, white],
    [2, 4, z, 1, 1, blue],
    [3, 4, z, 3, 1, z ? glass : white],
  ]),
  [1, 1, 2, 5, 4, yellow],
  ...[0, 1, 2, 3, 4].map((x): Brick => [1 + x, 5, 2, 1, 1, x % 2 ? white : red, 0.4]),
  [1, 1, 3, 5, 4, red, 0.5],
  [1, 2, 3.5, 5, 2, red, 0.8],
  ...tower(8, 3, yellow),
  ...tower(11, 5, green),
  ...tower(14, 8, blue),
  ...tree(0, 8),
  [8, 8, 0, 1, 2, tyre, 0.5],
  [11, 8, 0, 1, 2, tyre, 0.5],
  [7, 8, 0.5, 6, 2, red, 0.6],
  [7, 8, 1.1, 3, 2, yellow, 1.2],
  [10, 8, 1.1, 2, 2, glass, 0.7],
  [10, 8, 1.8, 2, 2, red, 0.3],
  ...tree(15, 5),
]

/** A shop and a rising chart, put together of studded bricks. */
export function blocks() {
  // The starts are spread over 1.75 seconds whatever the number of bricks. The last begins before
  // 1.77 and lands 0.3 later, well before `COMPLETE_AT`, when the poster is taken.
  const falling = built.map((each, index) =>
    enters(0.02 + (index / built.length) * 1.75, 'translateY(-70px)', brick(each), { lasts: 0.3 }),
  )
  // The plate starts at -0.5 and is 0.5 high, so its top lies at 0, where the lowest bricks stand.
  return `<radialGradient id="light" cy=".35" r=".8"><stop stop-color="#f2f8ff"/><stop offset="1" stop-color="#b4cff5"/></radialGradient>
    ${ground('url(#light)')}
    <g transform="translate(-22 -16) scale(1.06)">
      <g style="filter: drop-shadow(0 12px 10px #27498555)">${brick([-1, -1, -0.5, 26, 22, [212, 56, 84], 0.5])}</g>
      <g style="filter: drop-shadow(7px 1px 4px #27498550)">${falling.join('')}</g>
    </g>`
}
