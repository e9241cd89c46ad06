/*
 * Lays out a newspaper page as SVG and pastes torn scraps, halftone pictures, a headline and a
 * stamp over it. The two pictures are loaded and turned into dots before the markup is built, and
 * are embedded in it as images. Scraps get their outlines from fixed seeds, so each run draws the
 * same edges. The entrances follow one another: photo, headline, then stamp.
 */
import { cutOut, halftone, preset } from './pictures.ts'
import { at, enters, filtered, GRAIN, ground, image, PAPER_FILTERS, SERIF, sways, times, torn } from './stage.ts'

const [INK, PAPER, RED] = ['#191714', '#e9e2d0', '#c3281e']
const NEWS =
  '本报讯清晨六点老街的第一炉面包已经出炉，街坊们排起了长队。店主说，手艺是祖辈传下来的，分量从不打折。二十年来小店只做一件事，就是把每天的早饭做好。'

/**
 * Fills a column with lines of 11 characters, each going on where the last one stopped. The start
 * also depends on `x`, so that columns differ: at 24, row 0 begins at character 24 and row 1 at
 * 35.
 */
const column = (x: number, y: number, rows: number) =>
  times(rows, row => {
    // The text is doubled because a line that starts near its end needs characters from its
    // beginning; otherwise it would come out short.
    const line = NEWS.repeat(2)
      .slice((x + row * 11) % NEWS.length)
      .slice(0, 11)
    return `<text x="${x}" y="${y + row * 11}" font-size="8" font-weight="400" ${SERIF} fill="#3d3931">${line}</text>`
  })

/** Letters cut from other pages: ground, ink, tilt. */
const letters = [
  ['今', INK, PAPER, -7],
  ['日', '#faf6ea', INK, 5],
  ['开', RED, '#faf6ea', -4],
  ['张', '#faf6ea', INK, 7],
] as const

/** A front page with pictures in dots of ink, and a headline pasted together. */
export async function newspaper() {
  // The size must equal that of the torn outline in the clip path `photo`, which is defined in the
  // returned markup. The upright picture is cropped to fill this wide shape.
  const street = image(await halftone(await preset('street'), 7, '#f1ecdd'), 236, 196, 'clip-path="url(#photo)"')
  const person = image(await halftone(await cutOut('fashion-women-red-v3'), 6.5, '#f6f1e3'), 315, 420)
  // The characters begin at 0.35, 0.57, 0.79 and 1.01 seconds, and the last lies still at 1.25,
  // before the stamp comes down at 1.4.
  const headline = letters.map(([sign, paper, ink, turn], index) => {
    // Seeds 7 apart give each scrap its own torn edge.
    const piece = `${filtered('lifted', `<path d="${torn(80, 88, index * 7, 2)}" fill="${paper}"/>`)}
      <text x="40" y="69" font-size="66" text-anchor="middle" ${index % 2 ? SERIF : ''} fill="${ink}" stroke="${ink}" stroke-width="1.5">${sign}</text>`
    const pasted = enters(0.35 + index * 0.22, 'scale(1.7) rotate(18deg)', piece, { lasts: 0.24, easing: 'steps(3)' })
    // The scraps advance by 86. Their height offsets partly undo the drop or rise caused by
    // turning about the top left corner.
    return at(26 + index * 86, 246 - turn + (index % 2) * 4, pasted, turn)
  })
  const stamp = `<circle r="41" fill="${RED}"/><circle r="35" fill="none" stroke="${PAPER}" stroke-width="1.6"/>
    <text y="11" font-size="29" text-anchor="middle" ${SERIF} fill="#faf6ea">号外</text>`
  // The rules stand at 118, 218 and so on, 6 to the left of the columns at 124, 224 and on. The
  // first column starts lower, at 118, to leave room for its heading.
  const page = `<text x="24" y="58" font-size="50" letter-spacing="6" ${SERIF} fill="${INK}" stroke="${INK}">街坊日报</text>
    <text x="262" y="36" font-size="10" ${SERIF}>第一〇二四期</text><text x="262" y="54" font-size="10" ${SERIF}>今日四版 · 晴</text>
    <path d="M0 71h680" stroke="${INK}" stroke-width="4"/>
    <path d="M0 77h680${times(6, rule => `M${118 + rule * 100} 86v300`)}" stroke="${INK}" stroke-width=".7"/>
    <text x="24" y="102" font-size="17" ${SERIF}>老街有喜事</text>${column(24, 118, 25)}
    ${times(6, index => column(124 + index * 100, 94, 27))}${column(524, 12, 5)}${column(424, 12, 5)}`
  // The filters and the clip path have to be part of the markup, as shapes refer to them by id.
  // `rim` is applied inside `lifted`, so the shadow falls from the white margin and not from the
  // figure within it. The grain comes last because it multiplies with everything below it.
  return `${PAPER_FILTERS}<clipPath id="photo"><path d="${torn(236, 196, 3)}"/></clipPath>
    ${ground(PAPER)}${at(0, 8, page, -1.5)}
    ${at(452, 40, filtered('lifted', `<path d="${torn(220, 300, 12, 4)}" fill="#cfae74"/>`), 9)}
    ${at(376, 84, filtered('lifted', `<path d="${torn(226, 300, 15, 4)}" fill="${RED}"/>`), -7)}
    ${at(136, 88, enters(0.05, 'translateY(-30px) rotate(-9deg)', filtered('lifted', `${at(-6, -6, `<path d="${torn(248, 208, 8, 3)}" fill="#faf6ea"/>`)}${street}`), { easing: 'steps(4)' }), 3)}
    ${at(338, 28, sways('rotate(-2deg)', 'rotate(2deg)', filtered('lifted', filtered('rim', person)), 'transform-origin: bottom', 'steps(3)'))}
    ${headline.join('')}
    ${at(366, 100, enters(1.4, 'scale(2.4)', filtered('lifted', filtered('rim', stamp)), { lasts: 0.16, easing: 'steps(2)' }), -14)}
    ${GRAIN}`
}
