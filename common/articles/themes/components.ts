/*
 * Turns a theme id, plus the article's design for the smart theme, into one record of colours and
 * CSS declaration strings. The id picks a palette, `basics` builds default styles from it, and a
 * look overrides some of them: `looks` supplies it for ordinary themes, `designedLook` for the
 * smart one. `themeComponents` then merges the two, so whatever a look leaves out falls back to a
 * default.
 */
import { type ArticleDesign, type DesignPalette, designPalette } from '../design.ts'
import { type Basics, basics, type Look, looks, over } from './looks.ts'
import { palettes, SMART_THEME, themeId } from './palettes.ts'
import type { Palette, ThemeComponents } from './records.ts'

/** Themes whose closing blocks end in a small triangle. */
const TAILS = new Set([6, 7, 8, 9, 10, 11, 12, 18])

/**
 * Side margins in pixels that differ from the default of 20.
 */
const INSETS: Record<number, number> = { 6: 22, 18: 22, 15: 12, 16: 12, 17: 12, 20: 12 }

/** A visible background has to include the margins of the first and the last block: hence `flow-root`. */
const BODIES: Record<number, string> = {
  3: 'display:flow-root;background:#0f172a;color:#cbd5e1',
  18: 'display:flow-root;background:#FAF8F5;color:#4A4440',
}

/** The theme's styles for everything but title, headings and paragraphs. Only the smart theme uses `design`. */
export function themeComponents(theme: unknown, design?: ArticleDesign | null): ThemeComponents {
  const id = themeId(theme)
  // Null for every other theme, and that null is what later selects the fixed palette and the
  // `looks` table.
  const designed = id === SMART_THEME ? designPalette(design) : null
  const colours = designed ?? (palettes[id] as Palette)
  const { accent, text, pale, border } = colours
  // Only the four shared colours go in, because `basics` copies its whole palette into the result.
  const start = basics({ accent, text, pale, border }, INSETS[id] ?? 20)
  // Undefined for ids without an entry, such as 0 or 3; each `look?.` below then yields the
  // default.
  const look = designed ? designedLook(designed, start) : looks[id]?.(start)
  const framed = id === 15 || id === 17

  return {
    outroTail: TAILS.has(id),
    id,
    accent,
    secondary: designed?.secondary ?? accent,
    text,
    pale,
    border,
    inset: start.inset,
    roles: { ...start.roles, ...look?.roles },
    quote: look?.quote ?? start.quote,
    quoteMark: look?.quoteMark ?? '',
    separator: look?.separator ?? 'line',
    list: look?.list ?? 'number',
    headingKind: look?.headingKind ?? 'existing',
    body: BODIES[id] ?? 'background:#fff',
    image: `display:block;max-width:100%;height:auto;margin:18px auto${framed ? ';border:1px solid #f3f4f6;border-radius:12px' : ''}`,
    code:
      `${id === 14 ? 'padding:18px;background:#1a202c;color:#e2e8f0' : 'padding:16px;background:#f4f4f4;color:#374151'};` +
      'white-space:pre-wrap;overflow-wrap:anywhere;font:13px/1.9 monospace',
  }
}

/** The parts of the smart theme that depend on the article's design. */
function designedLook(design: DesignPalette, { box }: Basics): Look {
  const { treatment, gap, accent, pale, corners } = design
  const words = `font-size:15px;font-weight:600;line-height:1.85;color:${design.titleColor}`
  const frame = {
    cards:
      `margin:0 14px ${gap}px;padding:13px 16px;background:${pale};border:1px solid ${accent};` +
      `border-radius:${corners === 'rounded' ? 8 : 0}px`,
    editorial: `margin:0 16px ${gap}px;padding:8px 0 8px 14px;border-left:3px solid ${accent}`,
    minimal: `margin:0 16px ${gap}px`,
  }[treatment]
  // The frames set no font or text colour, so `over` merely appends the words here. The result
  // replaces the default lead, callout and outro entirely, including their background.
  const said = over(frame, words)
  return {
    roles: { lead: said, callout: said, outro: said },
    quote:
      `${box};padding:18px 20px;background:${pale};border-left:3px solid ${design.secondary};` +
      `border-radius:${design.radius}px;font-size:14px;line-height:${design.lineHeight};color:${design.text}`,
    list: treatment === 'cards' ? 'cards' : 'plain',
    headingKind: design.heading,
  }
}
