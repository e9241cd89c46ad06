import type { ArticleElement } from '../blocks.ts'
import { escapeHtml, styleText } from '../markup.ts'
import { bambooRays, type HeadingPresentation, headingPresentation } from '../themes/index.ts'
import type { Look } from './look.ts'
import { chinese, roman } from './numerals.ts'
import { justified } from './spacing.ts'
import { fill } from './templates.ts'

function decorated({ outer, inner, mark, badge = '', rays }: HeadingPresentation, words: string, aligned: string) {
  const ring = `<span aria-hidden="true" style="position:absolute;inset:0">${bambooRays()}</span>`
  const style = escapeHtml(badge) + (rays ? ';position:relative' : '')
  const number = mark && `<span style="${style}">${rays ? ring : ''}${escapeHtml(mark)}</span>`
  return `<section style="${escapeHtml(outer + aligned)}">${number}<span style="${escapeHtml(inner)}">${words}</span></section>`
}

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

/** A section heading, the `number`-th of its article. The theme decides the element that it becomes. */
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
