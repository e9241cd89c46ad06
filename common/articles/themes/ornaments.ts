import { cardFill } from './looks.ts'
import type { Separator, ThemeComponents } from './records.ts'

const labels: Record<Separator, string> = {
  line: '',
  diamonds: '◆ ◆ ◆',
  dots: '· · ·',
  stars: '★ · ★',
  history: '— · —',
}

/** The text that replaces a horizontal rule; empty if the rule is drawn as a line. */
export const separatorLabel = ({ separator }: ThemeComponents) => labels[separator]

/** A ring of 24 rays as SVG, which surrounds a number. */
export const bambooRays = () =>
  '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64" viewBox="0 0 64 64" fill="none" ' +
  `stroke="#2adb5c" stroke-width="1.5">${Array.from(
    { length: 24 },
    (_, ray) => `<line x1="32" y1="2" x2="32" y2="10" transform="rotate(${ray * 15} 32 32)"/>`,
  ).join('')}</svg>`

/** CSS for variant blocks in the editor, where elements have no inline styles of the theme. */
export function variantCss(components: ThemeComponents) {
  const { roles, outroTail, pale, border } = components
  const tail = [
    '[data-wg-variant="outro"]{position:relative;margin-bottom:42px}',
    '[data-wg-variant="outro"]::after{content:"";position:absolute;top:100%;left:0;' +
      `border-top:14px solid ${pale};border-right:24px solid transparent}`,
  ]
  return [
    ...Object.entries(roles).map(([variant, style]) => `[data-wg-variant="${variant}"]{${style}}`),
    ...(outroTail ? tail : []),
    // A price inside a card keeps its own style.
    '[data-wg-variant] :is(p,strong,b):not([data-wg-variant]){color:inherit}',
    '[data-wg-variant] p:not([data-wg-variant]){margin:0 0 8px;font-size:inherit;line-height:inherit}',
    ':is([data-wg-variant],[data-wg-variant="metrics"]>section,[data-wg-variant="navigation"]>section)' +
      '>p:not([data-wg-variant]):last-child{margin-bottom:0}',
    `[data-wg-variant="metrics"]>section{flex:1;padding:10px 8px;background:${cardFill(components)};` +
      `border:1px solid ${border};border-radius:6px;text-align:center}`,
    '[data-wg-variant="navigation"]>section{display:inline-block;flex:0 0 110px;padding:12px;' +
      `border:1px solid ${border};border-radius:8px;font-size:12px;white-space:normal}`,
  ].join('\n')
}
