/*
 * Builds the style, badge and label of one list item from the theme's list kind. The item's
 * position sets its number and, in themes with several marker colours, its colour. Most kinds
 * share one row style and vary the badge through options.
 */
import type { ItemPresentation, ListKind, ThemeComponents } from './records.ts'

/** Themes whose markers alternate in colour. */
const COLOURS: Record<number, readonly string[]> = {
  7: ['#7c5ce7', '#9068f0', '#b088f8'],
  8: ['#c75b3a', '#2d7b8a'],
  9: ['#5bb89a', '#8ec8b0', '#b088d0'],
}

/**
 * Themes whose numbers are padded to two digits, so the first item reads 01.
 */
const TWO_DIGITS = new Set([6, 11, 13])

/** The style of one list item; `index` is its position among the list's items. */
export function itemPresentation(components: ThemeComponents, index: number, ordered: boolean): ItemPresentation {
  const { id, accent, text, border, list } = components
  const colours = COLOURS[id] ?? [accent]
  // Colours repeat in turn: in theme 7, the item at index 3 gets 3 % 3 = 0, the first colour
  // again. Themes without an entry have a list of one, the accent.
  const colour = colours[index % colours.length] ?? accent

  const row =
    'display:flex;align-items:flex-start;gap:12px;padding:14px 0;' +
    `border-bottom:1px solid ${border};font-size:14px;line-height:1.75;color:${text}`
  // The line height equals the height so that the label is centred vertically. `more` must begin
  // with a semicolon, as it is appended directly.
  const badge = (changes: { size?: number; type?: string; fill?: string; ink?: string; more?: string } = {}) => {
    const { size = 20, type = '11px', fill = colour, ink = '#fff', more = '' } = changes
    return (
      `display:inline-block;flex-shrink:0;min-width:${size}px;height:${size}px;margin-top:3px;background:${fill};` +
      `color:${ink};font-size:${type};font-weight:700;line-height:${size}px;text-align:center${more}`
    )
  }
  // `index` counts from 0, hence the added 1. Unordered lists get a bullet whatever the theme.
  const label = ordered ? String(index + 1).padStart(TWO_DIGITS.has(id) ? 2 : 1, '0') : '•'

  // Functions rather than finished objects, so only the chosen kind is built.
  const presentations: Record<ListKind, () => ItemPresentation> = {
    number: () => ({ style: row, badge: badge(), label }),
    // `border-left` has to follow `border`, which would otherwise reset the coloured edge.
    cards: () => ({
      style:
        `margin-bottom:8px;padding:14px 16px;background:#fff;border:1px solid ${border};` +
        `border-left:3px solid ${colour};font-size:14px;line-height:1.7;color:${text}`,
      badge: badge(),
      label: '',
    }),
    circles: () => ({ style: row, badge: badge({ more: ';border-radius:50%' }), label }),
    'dark-circles': () => ({ style: row, badge: badge({ fill: '#111827', more: ';border-radius:50%' }), label }),
    // With `content-box` the border lies outside the 20px, making the badge 22px wide at least,
    // and the line height still matches the inner height.
    outline: () => ({
      style: row,
      badge: badge({ fill: 'transparent', ink: colour, more: `;box-sizing:content-box;border:1px solid ${colour}` }),
      label,
    }),
    'large-number': () => ({
      style: row,
      badge: 'flex-shrink:0;min-width:28px;font-size:22px;font-weight:900;line-height:1.2;color:#d0d8e0',
      label,
    }),
    tiles: () => ({ style: row, badge: badge({ size: 32, type: '14px', fill: '#fef0ec', ink: colour }), label }),
    reminders: () => ({
      style:
        `margin-bottom:14px;padding:16px 0 16px 16px;border-left:2px solid ${border};` +
        'font-size:13px;line-height:2;color:#7a5a45',
      badge: badge(),
      label: '',
    }),
    plain: () => ({ style: 'margin-bottom:0.3em', badge: '', label }),
  }
  return presentations[list]()
}
