/*
 * Builds the SVG markup of a whiteboard on which a marker draws three small pictures with
 * captions. The durations in `strokes` are the clock for nearly everything: `startOf` adds them
 * up, and lines, markers, shading and captions take their starts from it. Changing one duration
 * therefore shifts all that is drawn later, except for the fixed moment at which the last marker
 * disappears.
 */
import { animated, at, filtered, ground, grows, percent, times } from './stage.ts'

const [BLACK, BLUE, RED, GREEN, YELLOW] = ['#23262d', '#1f66d6', '#e23b32', '#1d9e5a', '#ffd43b']

/** What the marker draws, in its order: seconds, colour, line. */
const strokes = [
  [0.18, RED, 'M178 98q130-12 290-4q-110 2-200 13'],
  [
    0.39,
    BLACK,
    'M62 188 79 148l96-2 18 41q-16 20-33 1-16 20-33 0-16 20-32 1-17 18-33-1M73 200l1 72 108-1 1-73M92 271v-52h30v52M138 219h30v28h-30Z',
  ],
  [0.13, BLUE, 'M208 212q22-16 46-4m-12-13 13 13-17 7'],
  [
    0.36,
    BLACK,
    'M303 244c0-20-22-26-22-52 0-52 78-52 78 0 0 26-22 32-22 52ZM304 255h32M310 266h20M314 242l-7-42 13 10 13-10-7 42',
  ],
  [0.16, '#f59f0a', 'M270 160l-12-9M292 139l-7-13M322 132v-14M350 140l8-12M371 161l12-8'],
  [0.13, BLUE, 'M382 212q22-16 46-4m-12-13 13 13-17 7'],
  [0.36, BLACK, 'M450 146l-1 126 138-1M466 271v-30h24v30M504 271v-56h24v56M542 271v-90h24v90'],
  [0.21, RED, 'M464 218l32-28 16 6 50-50m-19 2 20-3-2 20'],
] as const

/**
 * The tip must stay at 0 0: `offset-path` leads this origin along the line, so a shifted drawing
 * would write beside its own ink.
 */
const marker = (colour: string) =>
  at(
    0,
    0,
    `<g style="filter: drop-shadow(9px 3px 4px #0004)"><path d="M0 0l4-5 11-1v12l-11-2Z" fill="${colour}"/><path d="M14 -7l14-4v22l-14-4Z" fill="#c9ced6"/>
    <rect x="27" y="-12" width="92" height="24" rx="4" fill="#f7f8fa" stroke="#c9ced6"/><rect x="48" y="-12" width="44" height="24" fill="${colour}"/>
    <rect x="112" y="-13" width="26" height="26" rx="5" fill="${colour}"/></g>`,
    42,
  )

/** Words that appear from the left, as if written. */
const written = (start: number, lasts: number, x: number, y: number, size: number, colour: string, text: string) =>
  animated(
    `0%, ${percent(start)} { clip-path: inset(0 100% 0 0) } ${percent(start + lasts)}, 100% { clip-path: inset(0) }
     94% { opacity: 1 } 100% { opacity: 0 }`,
    `<text x="${x}" y="${y}" font-size="${size}" font-weight="400" text-anchor="middle" letter-spacing="3" rotate="-4 3 -2 4 -3 2"
      fill="${colour}" stroke="${colour}" stroke-width="${size / 34}">${text}</text>`,
  )

/** Three steps, drawn with markers while one watches. */
export function whiteboard() {
  // The 0.35 leaves time for the title, which is written from 0 to 0.35. Stroke 0 starts then,
  // stroke 1 at 0.35 + 0.18 = 0.53.
  const startOf = (index: number) => strokes.slice(0, index).reduce((sum, [lasts]) => sum + lasts, 0.35)
  // A dashed path begins its dashes anew at every move: each part is a line of its own.
  const parts = strokes.flatMap(([lasts, colour, whole], index) =>
    whole.split(/(?=M)/).map((path, part, { length }) => {
      // The parts share a stroke's time equally, whatever their lengths. The shop, stroke 1, has
      // four parts in 0.39, so its third runs from 0.725 to 0.8225. A part ends when the next
      // begins.
      const timeOf = (done: number) => startOf(index) + (lasts * done) / length
      return { colour, path, start: timeOf(part), end: timeOf(part + 1) }
    }),
  )
  const lines = parts.map(({ colour, path, start, end }) =>
    grows(start, end - start, path, `stroke="${colour}" stroke-width="4.2"`),
  )
  // There is one marker for each part, visible during that part alone. Lines and markers come from
  // the same `parts`, which keeps the ink under the tip.
  const hands = parts.map(({ colour, path, start, end }, index) => {
    // The last line is finished at 2.27, but its marker rests at the end of it until 2.85.
    const until = index === parts.length - 1 ? 2.85 : end
    // The gaps of 0.001 make the marker appear and vanish at once; without them the opacity would
    // fade over the whole stretch between two keyframes. `offset-rotate: 0deg` keeps the marker's
    // slant the same in curves.
    return animated(
      `0%, ${percent(start - 0.001)} { opacity: 0; offset-distance: 0% } ${percent(start)}, ${percent(until - 0.001)} { opacity: 1 }
       ${percent(end)}, 100% { offset-distance: 100% } ${percent(until)}, 100% { opacity: 0 }`,
      marker(colour),
      'linear',
      `offset-path: path('${path}'); offset-rotate: 0deg; transform-box: view-box; transform-origin: 0 0`,
    )
  })
  // `index` names the stroke that starts at the same moment, not the one being coloured: 2 begins
  // at 0.92, when the shop's outline is complete.
  const shading = (index: number, colour: string, path: string, width = 7) =>
    grows(startOf(index), 0.25, path, `stroke="${colour}" stroke-width="${width}" opacity=".6"`)
  // Shading comes before the lines, so the ink stays on top of it. The captions start together
  // with the shadings: the steps give 2, 4.5 and 7, and `slice` cuts 4.5 down to 4, hence 0.92,
  // 1.41 and 2.06.
  const drawing = `${written(0, 0.35, 322, 78, 42, BLACK, '三步做好生意')}
    ${shading(2, '#ff7a70', 'M86 154 76 188M112 153l-3 37M142 153l3 37M168 152l10 36', 12)}
    ${shading(4, YELLOW, 'M292 180l26-20-28 38 48-34-42 48 54-34-44 46 42-24-30 34 16-6', 11)}
    ${shading(7, GREEN, 'M470 254l14-8-14 20 16-8M508 230l14-10-14 26 16-10-16 28 16-8M546 196l14-10-14 28 16-12-16 30 16-12-16 30 16-10-14 24', 6)}
    ${lines.join('')}
    ${times(3, step => written(startOf(2 + step * 2.5), 0.2, 128 + step * 195, 308, 22, [BLACK, BLUE, GREEN][step] ?? BLACK, ['开好店', '想点子', '客人多'][step] ?? ''))}`
  // The markers follow the drawing and stay outside its filter: they cover the ink, and their
  // edges aren't made to waver like the hand-drawn lines.
  return `<filter id="hand"><feTurbulence type="fractalNoise" baseFrequency=".05" numOctaves="2"/>
      <feDisplacementMap in="SourceGraphic" scale="3" xChannelSelector="R" yChannelSelector="G"/><feGaussianBlur stdDeviation=".35"/></filter>
    <linearGradient id="board" x2="1" y2="1"><stop stop-color="#f3f5f8"/><stop offset=".35" stop-color="#fff"/><stop offset="1" stop-color="#edf0f4"/></linearGradient>
    ${ground('#b9c0ca')}<rect x="4" y="4" width="632" height="352" rx="7" fill="#dde1e7"/>
    <rect x="11" y="11" width="618" height="334" rx="4" fill="url(#board)" stroke="#a9b1bc"/>
    <g style="filter: drop-shadow(1px 2px 1.5px #0005)"><circle cx="42" cy="42" r="10" fill="${RED}"/><circle cx="68" cy="38" r="10" fill="${YELLOW}"/>
      <rect x="196" y="331" width="62" height="14" rx="3" fill="#2d3340"/><rect x="196" y="327" width="62" height="10" rx="3" fill="${BLUE}"/>
      <rect x="386" y="335" width="70" height="10" rx="4" fill="#fff"/><rect x="436" y="334" width="24" height="11" rx="3" fill="${GREEN}"/>
      <rect x="170" y="344" width="310" height="9" rx="3" fill="#aab2bd"/></g>
    ${filtered('hand', drawing)}${hands.join('')}`
}
