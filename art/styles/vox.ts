/*
 * Builds the SVG markup of a collage on a 640 by 360 sheet as one string. Both pictures are
 * awaited first; then the scraps are composed in coordinates of their own, and the returned
 * template places, turns and times them. SVG paints in document order, so a later line covers an
 * earlier one.
 */
import { cutOut, preset } from './pictures.ts'
import { at, enters, filtered, GRAIN, ground, grows, image, PAPER_FILTERS, pops, SERIF, times, torn } from './stage.ts'

const [INK, YELLOW, RED] = ['#221d18', '#ffd814', '#d5402b']
const jerky = { easing: 'steps(5)' }

const tape = (x: number, y: number, turn: number) =>
  at(x, y, `<path d="${torn(58, 17, x, 1)}" fill="#e2c27a" opacity=".8"/>`, turn)

/** An explainer's desk: a clipping with a highlighter's mark, a chart, and a person cut out in black and white. */
export async function vox() {
  const person = image(await cutOut('suit'), 270, 360, 'style="filter: grayscale(1) contrast(1.25) brightness(1.12)"')
  // The card reaches 7 past the 120 by 130 picture at the left, top and right, and 17 below it
  // (154 - 7 - 130).
  const photo = `<rect x="-7" y="-7" width="134" height="154" fill="#fbf7ec"/>
    ${image(await preset('street'), 120, 130, 'style="filter: sepia(.75) contrast(1.1) saturate(.9)"')}`
  const marked = `<path d="${torn(200, 36, 5, 1.2)}" fill="${YELLOW}"/>`
  // The mark comes before the headline's text and so lies beneath it. Like the words it stresses
  // it begins at x 102, and it widens from its left edge.
  const clipping = `${filtered('lifted', `<path d="${torn(336, 104, 2)}" fill="#fcf8ee"/>`)}
    <text x="20" y="27" font-size="11" letter-spacing="3" fill="${RED}">图解 · 街角经济学</text>
    ${at(102, 41, enters(0.55, 'scaleX(0)', marked, { lasts: 0.6, style: 'transform-origin: left' }), -1)}
    <text x="18" y="73" font-size="40" ${SERIF} fill="${INK}">小店<tspan x="102">为什么排队</tspan><tspan x="300">?</tspan></text>
    <path d="M20 89h190m8 0h70" stroke="#b7ad99" stroke-width="3"/>`
  const bar = (index: number) => {
    const height = [22, 34, 30, 56, 92][index] ?? 0
    // Subtracting the height from 130 stands the bar on the chart's base line: for index 4, 130 -
    // 92 gives y 38.
    const drawn = `<rect x="${24 + index * 34}" y="${130 - height}" width="23" height="${height}" fill="${index === 4 ? RED : '#2f4a52'}"/>`
    // The bars start a tenth apart, from 0.8 to 1.2, so the red one comes last. The label stays
    // outside the animation.
    return `${enters(0.8 + index * 0.1, 'scaleY(0)', drawn, { style: 'transform-origin: bottom' })}
      <text x="${26 + index * 34}" y="146" font-size="10" fill="#6d6353">${index + 1}月</text>`
  }
  const chart = `${filtered('lifted', `<path d="${torn(208, 158, 9)}" fill="#f6f0df"/>`)}
    <path d="${times(5, row => `M16 ${34 + row * 24}h178`)}" stroke="#cfc4a9" stroke-width=".8"/>
    <text x="18" y="25" font-size="14" ${SERIF} fill="${INK}">回头客</text>${times(5, bar)}
    <path d="M16 130h178" stroke="${INK}" stroke-width="1.6"/>${tape(70, -8, -3)}`
  const pen = `stroke="${RED}" stroke-width="3"`
  // The figure and the ring around it are not part of the chart's group but use the sheet's
  // coordinates: if the chart moves, they must be moved too. Their starts, 1.45 and 1.6, follow
  // that of the last bar.
  return `${PAPER_FILTERS}${ground('#e9d9b8')}
    <path d="${times(27, line => `M${line * 24} 0v360M0 ${line * 24}h640`)}" stroke="#a58d5e" stroke-width=".5" opacity=".45"/>
    ${at(-30, 250, filtered('lifted', `<path d="${torn(420, 150, 4, 4)}" fill="#2f4a52"/>`), -5)}
    ${at(500, -26, filtered('lifted', `<path d="${torn(190, 150, 6, 4)}" fill="#c9a36a"/>`), 9)}
    <circle cx="134" cy="160" r="112" fill="${YELLOW}"/>
    <circle cx="134" cy="160" r="126" fill="none" stroke="${INK}" stroke-dasharray="1 7" stroke-width="1.6"/>
    ${at(-6, 52, filtered('lifted', filtered('rim', person)), -2, 1.1)}
    ${at(268, 184, enters(0.3, 'translateY(60px) rotate(-14deg)', filtered('lifted', photo) + tape(30, -16, 4), jerky), -6)}
    ${at(410, 168, enters(0.45, 'translateX(90px) rotate(8deg)', chart, jerky), 3)}
    ${at(268, 32, enters(0.05, 'translateY(-50px) rotate(4deg)', clipping, jerky), -2)}
    ${at(494, 229, pops(1.45, `<text font-size="27" text-anchor="middle" ${SERIF} fill="${RED}">+68%</text>`), -5)}
    ${grows(1.6, 0.45, 'M528 202c-30-14-80-2-77 22s80 20 87-4c3-12-10-20-34-22', pen)}
    ${grows(1.1, 0.35, 'M330 262c20-44 56-62 106-44m-13-12 13 12-18 4', `stroke="${INK}" stroke-width="2.6"`)}
    ${GRAIN}`
}
