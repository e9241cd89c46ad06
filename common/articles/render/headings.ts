/*
 * Turns the contents of a section heading into themed HTML. The theme is first asked for a
 * presentation of the heading's number: if there is one, the markup is built from its parts,
 * otherwise the theme's heading template is filled. The same number is offered to the template as
 * padded decimal, Roman and Chinese numerals, and the template's placeholders pick one. The user's
 * alignment goes into the heading itself and, together with the indent, onto a section around it.
 */
import type { ArticleElement } from '../blocks.ts'
import { escapeHtml, styleText } from '../markup.ts'
import { bambooRays, type HeadingPresentation, headingPresentation } from '../themes/index.ts'
import { fill, justified, type Look } from './look.ts'

const romans = Object.entries({
  M: 1000,
  CM: 900,
  D: 500,
  CD: 400,
  C: 100,
  XC: 90,
  L: 50,
  XL: 40,
  X: 10,
  IX: 9,
  V: 5,
  IV: 4,
  I: 1,
})

export function roman(number: number): string {
  let [rest, text] = [number, '']
  // Works from the largest value down, with pairs such as IV in their place: 14 takes X, then IV.
  // Zero gives an empty text.
  for (const [letters, value] of romans)
    while (rest >= value) {
      text += letters
      rest -= value
    }
  return text
}

const digits = '零一二三四五六七八九'

/** Chinese numerals up to 99; decimal digits from 100 on. */
export function chinese(number: number): string {
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  if (tens > 9) return String(number)
  if (tens === 0) return digits.charAt(ones)
  // 10 to 19 have no digit before 十, and round tens none after it: 12 gives 十二, 20 gives 二十.
  return `${tens > 1 ? digits.charAt(tens) : ''}十${ones > 0 ? digits.charAt(ones) : ''}`
}

function decorated({ outer, inner, mark, badge = '', rays }: HeadingPresentation, words: string, aligned: string) {
  const ring = `<span aria-hidden="true" style="position:absolute;inset:0">${bambooRays()}</span>`
  const style = escapeHtml(badge) + (rays ? ';position:relative' : '')
  const number = mark && `<span style="${style}">${rays ? ring : ''}${escapeHtml(mark)}</span>`
  return `<section style="${escapeHtml(outer + aligned)}">${number}<span style="${escapeHtml(inner)}">${words}</span></section>`
}

/**
 * The first style attribute is changed before the words are filled in, so styles inside the words
 * stay untouched.
 */
const templated = (template: string, words: string, number: number, aligned: string) =>
  fill(
    template.replace(
      /style="([^"]*)"/,
      (_, style: string) =>
        `style="${style.replace(/(?<=^|;)\s*line-height:[^;]*(?:;|$)/g, '')};line-height:1.4${aligned}"`,
    ),
    {
      HEADING: words,
      INDEX: String(number).padStart(2, '0'),
      ROMAN: roman(number),
      CHINESE: chinese(number),
    },
  )

/** The HTML of a section heading; `number` counts the article's headings from 1. */
export function headingHtml(look: Look, { style }: ArticleElement, inside: string, number: number): string {
  const words = style ? `<span style="${escapeHtml(styleText(style))}">${inside}</span>` : inside
  const presentation = headingPresentation(look.components, number)
  const [indent, align] = [style?.['padding-left'], style?.['text-align']]
  const aligned = align ? `;text-align:${align};justify-content:${justified[align]}` : ''
  const heading = presentation
    ? decorated(presentation, words, aligned)
    : templated(look.record.heading, words, number, aligned)
  if (!indent && !align) return heading
  const place = `padding-left:${indent || 0};text-align:${align || 'left'}`
  return `<section style="${escapeHtml(place)}">${heading}</section>`
}
