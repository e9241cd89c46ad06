/*
 * Stacks shapes of coloured paper into a shadow box. Small pieces cast a slight shadow downwards,
 * while whole sheets cast a wide one on all sides, which makes the layers look apart. Hills, waves
 * and the boat are painted from back to front, then the title on its strings, then three frames
 * with openings. Irregular cuts come from seeded numbers, so each run gives the same outlines.
 */
import { at, chance, enters, filtered, GRAIN, ground, PAPER_FILTERS, SPRING, sways, times } from './stage.ts'

const CREAM = '#fff8ea'

/**
 * `lifted` is defined in `PAPER_FILTERS`, whereas `deep` is defined by `papercut` itself.
 */
const piece = (path: string, fill: string) => filtered('lifted', `<path d="${path}" fill="${fill}"/>`)
/**
 * The even-odd rule turns an outline inside another into a hole, whichever way the two are drawn;
 * the frames rely on it.
 */
const sheet = (path: string, fill: string) => filtered('deep', `<path d="${path}" fill="${fill}" fill-rule="evenodd"/>`)

/** A closed outline of straight cuts around the origin. */
const round = (corners: number, radius: (corner: number, angle: number) => number, stretch = 1) =>
  `M${times(corners, corner => {
    const angle = (corner / corners) * 2 * Math.PI
    return `${Math.cos(angle) * radius(corner, angle) * stretch},${Math.sin(angle) * radius(corner, angle)} `
  })}Z`

/**
 * Twelve scallops of 72 make 864. Even the last wave, starting at -171, reaches 693, so a sway of
 * 14 never bares an edge of the 640 wide drawing. Neighbouring waves move in opposite directions,
 * and the shift of 27 keeps their crests from lining up.
 */
function wave(y: number, colour: string, index: number) {
  const crests = sheet(`M${-90 - index * 27} ${y}${'q36 30 72 0'.repeat(12)}V400H-150Z`, colour)
  const way = index % 2 ? 14 : -14
  return sways(`translateX(${way}px)`, `translate(${-way}px, 4px)`, crests)
}

/**
 * The origin is the top of the trunk. A faint dark half over the right side looks like a fold.
 */
const tree = (x: number, y: number, colour: string) =>
  at(
    x,
    y,
    `${piece('M-2 0h4v14h-4Z', '#8a5a3c')}${piece('M0 -44 11 -22 6 -22 17 2 -17 2 -6 -22 -11 -22Z', colour)}<path d="M0 -44 11 -22 6 -22 17 2 0 2Z" opacity=".12"/>`,
  )

/**
 * The string goes up by `y` from the place of the content, so it ends at the drawing's upper edge.
 * That end must be the highest point of the group, since the swing turns about the top of its box.
 */
const hanging = (x: number, y: number, content: string, turn: number) =>
  at(
    x,
    y,
    sways(
      `rotate(${-turn}deg)`,
      `rotate(${turn}deg)`,
      `<path d="M0 0V${-y}" stroke="${CREAM}" stroke-width="1.4"/>${content}`,
      'transform-origin: top',
    ),
  )

/** A box of coloured sheets, one behind the other: hills, waves, a folded boat, and a title on strings. */
export function papercut() {
  // Corners alternate between 68 and 52, which gives 18 points 20 degrees apart, so the sway of 20
  // degrees moves the star by exactly one point. The inner discs vary their radius by up to 1 for
  // an uneven cut.
  const sun = `${sways(
    'rotate(0)',
    'rotate(20deg)',
    piece(
      round(36, corner => (corner % 2 ? 52 : 68)),
      '#f58a3c',
    ),
  )}
    ${piece(
      round(16, corner => 44 + chance(corner)),
      '#ffc53d',
    )}${piece(
      round(13, corner => 29 + chance(corner)),
      '#ffe07a',
    )}`
  const cloud = piece('M-40 22a14 14 0 0 1 4-27 22 22 0 0 1 41-7 18 18 0 0 1 27 12 11 11 0 0 1 2 22Z', CREAM)
  const boat = `${piece('M0 -58 34 4H-34Z', CREAM)}<path d="M0 -58 34 4H0Z" fill="#ead9bd"/>
    ${piece('M-70 -16 0 2 70 -16 40 34H-40Z', '#f0583f')}<path d="M0 2 70 -16 40 34Z" fill="#d43f2e"/><path d="M0 2 40 34H-40Z" fill="#ff7a59"/>`
  // `chance` moves three corners of each card by up to 3. Cards hang 78 apart at heights 58 and 74
  // in turn, and neighbours swing in opposite directions.
  const title = ['#f0583f', '#1f9d8f', '#f59b23', '#e8578a'].map((colour, index) => {
    const card = `${piece(`M-33 0 32 ${chance(index) * 3} 34 68 -32 ${68 + chance(index + 9) * 3}Z`, CREAM)}
      ${filtered('lifted', `<text y="53" font-size="50" text-anchor="middle" fill="${colour}" stroke="${colour}" stroke-width="1.4" stroke-linejoin="miter">${'新品启航'[index]}</text>`)}`
    const hung = hanging(252 + index * 78, 58 + (index % 2) * 16, card, index % 2 ? 3 : -3)
    // The entrance wraps the string as well, so card and string drop together while the swing goes
    // on inside.
    return enters(0.05 + index * 0.16, 'translateY(-140px)', hung, { easing: SPRING, lasts: 0.7 })
  })
  // The openings grow by 11 from frame to frame and the smallest is painted first, so each later
  // frame leaves a rim of the one behind it visible.
  const frame = ['#ffb59a', '#ff8f73', CREAM].map((colour, index) => {
    // A superellipse: the exponent 3.4 lies between an ellipse at 2 and a rectangle. For the first
    // frame the radius is 166 along the axes and about 191 at 45 degrees, before the sine adds a
    // wobble of up to 4.5. `round` then stretches the width by 1.76.
    const opening = (_: number, angle: number) =>
      (166 + index * 11) / (Math.abs(Math.cos(angle)) ** 3.4 + Math.abs(Math.sin(angle)) ** 3.4) ** (1 / 3.4) +
      Math.sin(angle * 7 + index * 1.3) * 4.5
    return at(320, 180, sheet(`M-400 -260H400V260H-400Z${round(140, opening, 1.76)}`, colour))
  })
  // The boat comes between the second and third waves, so the nearer water covers the bottom of
  // its hull.
  return `${PAPER_FILTERS}
    <filter id="deep" x="-10%" y="-30%" width="120%" height="160%"><feDropShadow dx="0" dy="0" stdDeviation="5" flood-color="#1c2430" flood-opacity=".55"/></filter>
    ${ground('#ffe2b0')}${at(138, 132, sun)}${hanging(566, 126, cloud, 3)}
    ${sheet('M0 230 70 176 130 212 214 160 300 218 384 176 450 208 520 160 640 226V400H0Z', '#f7a58c')}
    ${sheet('M0 206q90-24 190 30t250-4 200-20V400H0Z', '#9ed08f')}
    ${tree(82, 214, '#2f9469')}${tree(122, 226, '#53b073')}${tree(500, 218, '#2f9469')}${tree(538, 208, '#53b073')}${tree(574, 218, '#23795c')}
    ${wave(240, '#9fe0dc', 0)}${wave(262, '#52bfc4', 1)}
    ${at(320, 256, sways('translateX(-26px) rotate(-7deg)', 'translateX(26px) rotate(7deg)', boat))}
    ${wave(284, '#2497b0', 2)}${wave(308, '#176a94', 3)}${title.join('')}${frame.join('')}${GRAIN}`
}
