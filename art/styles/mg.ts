/*
 * Composes a motion graphic from flat shapes, each wrapped in small animations that spring, float,
 * spin or draw a line. An element can follow only one of these transforms at a time, so movements
 * are combined by nesting groups: the outer ones place it, the inner ones bring it in or keep it
 * moving. The start times are staggered by hand, and everything is joined from back to front.
 */
import { animated, at, enters, ground, grows, pops, SPRING, sways, times } from './stage.ts'

const [NIGHT, PINK, YELLOW, MINT] = ['#1d1260', '#ff5c93', '#ffd23c', '#2ee6c5']

/**
 * One full turn in each loop at even speed, ending at the angle where it began, so the repeat
 * doesn't show.
 */
const spins = (content: string) => animated('to { transform: rotate(360deg) }', content)
/**
 * A negative `by` starts at the top instead of the bottom, so neighbouring parts don't move in
 * step.
 */
const floats = (by: number, content: string) => sways(`translateY(${by}px)`, `translateY(${-by}px)`, content)

/** Flat shapes, figures and type that spring into place. */
export function mg() {
  // Each character is its own animated element, 0.08 seconds after the one before. The font size
  // is also the distance between characters, which suits full-width signs but would space Latin
  // letters too widely.
  const word = (text: string, start: number, y: number, size: number, fill: string) =>
    times(text.length, index => {
      // In the line of size 74, the third character stands at 48 + 2 * 74 = 196.
      const sign = `<text x="${48 + index * size}" y="${y}" font-size="${size}" fill="${fill}" stroke="${fill}" stroke-width="1.6">${text[index]}</text>`
      return enters(start + index * 0.08, 'translateY(46px) rotate(20deg) scale(.3)', sign, { easing: SPRING })
    })
  // The heights are 22, 37, 52 and 67. Taking each from 84 gives the top, so all the bars stand on
  // one line, and the last ends at 107 inside the card's 122.
  const bars = times(4, index => {
    const height = 22 + index * 15
    const bar = `<rect x="${16 + index * 25}" y="${84 - height}" width="16" height="${height}" rx="6" fill="${[MINT, '#6c4dff', YELLOW, PINK][index]}"/>`
    // Without the origin at the bottom the bars would grow from their middles in both directions.
    return enters(0.95 + index * 0.1, 'scaleY(0)', bar, { easing: SPRING, style: 'transform-origin: bottom' })
  })
  // The arc runs clockwise from the top through about 300 degrees. The percentage is fixed text,
  // so a change to one has to be made to the other by hand.
  const gauge = `<circle r="50" fill="${NIGHT}"/><circle r="35" fill="none" stroke="#ffffff26" stroke-width="11"/>
    ${grows(0.8, 0.9, 'M0 -35a35 35 0 1 1 -30 17', `stroke="${MINT}" stroke-width="11"`, 'ease-out')}
    <text y="8" font-size="21" text-anchor="middle" fill="#fff">86%</text>`
  // The flame is drawn first so that the hull hides its upper end, and it stretches from its top,
  // which keeps it attached.
  const rocket = `${sways('scaleY(.7)', 'scaleY(1.2)', `<path d="M-17 50q0 40 17 66 17-26 17-66Z" fill="#ff8a3c"/><path d="M-9 50q0 24 9 40 9-16 9-40Z" fill="#fff"/>`, 'transform-origin: top')}
    <path d="M-28 4q-30 22-26 64l32-20ZM28 4q30 22 26 64l-32-20Z" fill="${PINK}"/><rect x="-19" y="44" width="38" height="14" rx="4" fill="${NIGHT}"/>
    <path d="M0 -92C44 -54 42 10 24 50H-24C-42 10 -44 -54 0 -92Z" fill="#fff"/><path d="M0 -92C44 -54 42 10 24 50H8C24 4 26 -50 0 -92Z" fill="#dcd6ff"/>
    <path d="M0 -92Q19 -75 27 -54H-27Q-19 -75 0 -92Z" fill="${PINK}"/><circle cy="-18" r="16" fill="${MINT}" stroke="${NIGHT}" stroke-width="6"/>`
  // Twelve rays stand 30 degrees apart, turned by 8. They begin 124 from the centre, clear of the
  // yellow disc with its radius of 108.
  const burst = times(12, ray =>
    at(0, 0, grows(0.45, 0.3, 'M0 -124v-14', 'stroke="#fff" stroke-width="5"'), ray * 30 + 8),
  )
  // The rocket's tilt of 38 degrees lies outside its entrance, so the 300 of `translateY` follow
  // the tilted axis and it flies in nose first from the lower left.
  return `<linearGradient id="dusk" x2="1" y2="1"><stop stop-color="#3a22d6"/><stop offset="1" stop-color="#8a3ffc"/></linearGradient>
    ${ground('url(#dusk)')}
    ${sways('scale(1)', 'scale(1.12)', `<circle cx="20" cy="380" r="130" fill="${NIGHT}" opacity=".35"/>`)}
    ${sways('scale(1.1)', 'scale(1)', `<circle cx="630" cy="0" r="96" fill="${PINK}"/>`)}
    ${times(18, dot => `<circle cx="${50 + (dot % 6) * 15}" cy="${34 + Math.floor(dot / 6) * 15}" r="2.2" fill="#ffffff66"/>`)}
    ${at(446, 176, `${pops(0.05, `<circle r="108" fill="${YELLOW}"/>`)}${burst}`)}
    ${at(450, 170, enters(0.3, 'translateY(300px)', floats(6, rocket), { lasts: 0.7 }), 38)}
    ${at(496, 236, floats(-4, pops(0.75, `<rect width="122" height="98" rx="18" fill="#fff"/>${bars}`)))}
    ${at(338, 74, floats(5, pops(0.6, gauge)))}
    ${word('让重点', 0.05, 166, 54, '#fff')}
    ${enters(0.3, 'scaleX(0)', `<rect x="34" y="184" width="252" height="96" rx="22" fill="${PINK}"/>`, { style: 'transform-origin: left' })}
    ${word('动起来', 0.45, 260, 74, '#fff')}
    ${grows(0.9, 0.6, `M150 314${'q10-16 20 0t20 0'.repeat(3)}`, `stroke="${MINT}" stroke-width="6"`)}
    ${at(226, 66, spins(`<path d="M-13 0h26M0 -13v26" stroke="${YELLOW}" stroke-width="7"/>`))}
    ${at(606, 160, spins(`<rect x="-10" y="-10" width="20" height="20" rx="4" fill="${MINT}"/>`))}
    ${at(330, 316, floats(6, '<circle r="11" fill="none" stroke="#fff" stroke-width="5"/>'))}`
}
