/*
 * Finds the templates and styles with which a theme draws an article. Whatever value comes in is
 * first turned into an id, which then serves as the index into the two joined lists, so these must
 * stay in id order without gaps. The smart theme keeps only id and body from its entry and takes
 * the rest from the design's palette.
 */
import { type ArticleDesign, type DesignPalette, designPalette } from '../../design.ts'
import { SMART_THEME, themeId } from '../palettes.ts'
import type { ThemeRenderRecord } from '../records.ts'
import { block, h2 } from './markup.ts'
import { tenToTwenty } from './ten-to-twenty.ts'
import { zeroToNine } from './zero-to-nine.ts'

/** By theme id. */
const themeRecords = [...zeroToNine, ...tenToTwenty]

/** The record of a theme. For the smart theme it is built from the article's design. */
export function articleTheme(theme: unknown, design?: ArticleDesign | null): ThemeRenderRecord {
  const id = themeId(theme)
  const record = themeRecords[id] as ThemeRenderRecord
  // The design is ignored for the other themes. They get the shared record itself, not a copy, so
  // callers must not change it.
  return id === SMART_THEME ? designed(record, designPalette(design)) : record
}

function designed({ id, body }: ThemeRenderRecord, design: DesignPalette): ThemeRenderRecord {
  const { accent, pale, gap } = design
  const frame = design.treatment === 'minimal' ? 'background:#fff' : `background:${pale};border:1px solid ${accent}`
  const corners = design.corners === 'rounded' ? ';border-radius:12px' : ''
  return {
    id,
    body,
    color: accent,
    title: block(
      `margin:0 12px 18px;padding:24px 18px;${frame}${corners};text-align:${design.titleAlign}`,
      block(`font-size:19px;font-weight:900;line-height:1.55;color:${design.titleColor}`, '{{TITLE}}'),
    ),
    heading: h2(`margin:26px 20px 12px;color:${accent};font-size:18px;font-weight:700;line-height:1.5`, '{{HEADING}}'),
    paragraph:
      `margin:0 16px ${gap}px;font-size:15px;line-height:${design.lineHeight};color:${design.text};` +
      'text-align:justify',
    strong: `color:${design.secondary};font-weight:700`,
  }
}
