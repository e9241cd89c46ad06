/** The roles that a block of an article can have. Every theme has a style for each. */
export const blockVariants = [
  'lead',
  'callout',
  'outro',
  'caption',
  'product',
  'price',
  'comparison',
  'testimonial',
  'cta',
  'formula',
  'metrics',
  'navigation',
] as const

export type BlockVariant = (typeof blockVariants)[number]

/**
 * The title, the headings and the text of one theme. `title` and `heading` are HTML templates. The innermost element
 * around `{{TITLE}}` or `{{HEADING}}` must carry the font, because the editor reads it there. The first `style` in
 * `heading` holds the headings' margin.
 */
export type ThemeRenderRecord = {
  readonly id: number
  /** The colour of headings without other decoration. */
  readonly color: string
  /** Contains `{{TITLE}}` once. */
  readonly title: string
  /** Contains `{{HEADING}}` once, and at most one of `{{INDEX}}`, `{{ROMAN}}` and `{{CHINESE}}`. */
  readonly heading: string
  /** Begins with `margin:0 <side> <bottom>`. Plain lists use the same side margin. */
  readonly paragraph: string
  readonly strong: string
  readonly body: string
}

export type Palette = {
  /** Bars, badges, borders of key boxes, prices. */
  readonly accent: string
  /** The text inside boxes. */
  readonly text: string
  /** The background of boxes. */
  readonly pale: string
  /** Thin lines and borders of boxes. */
  readonly border: string
}

export type Separator = 'line' | 'diamonds' | 'dots' | 'stars' | 'history'

export type ListKind =
  'number' | 'cards' | 'circles' | 'dark-circles' | 'outline' | 'large-number' | 'tiles' | 'reminders' | 'plain'

/** `existing`: headings are drawn with the theme's template. */
type HeadingKind =
  'existing' | 'label' | 'pill' | 'bar' | 'step' | 'qingfeng' | 'bamboo' | 'history' | 'gentle' | 'plain'

/** The theme's styles for blocks, lists, headings and rules, as CSS declarations. */
export type ThemeComponents = {
  /** Closing blocks have a small triangle below them. */
  outroTail: boolean
  id: number
  accent: string
  /** The design's second colour; other themes repeat the accent. */
  secondary: string
  text: string
  pale: string
  border: string
  /** The side margin of boxes, headings, lists and rules, in pixels. */
  inset: number
  roles: Record<BlockVariant, string>
  quote: string
  /** The opening quotation mark above a quote, or empty. */
  quoteMark: '“' | ''
  separator: Separator
  list: ListKind
  headingKind: HeadingKind
  body: string
  image: string
  code: string
}

export type ItemPresentation = {
  style: string
  badge: string
  /** Empty if the item has no marker of its own. */
  label: string
}

export type HeadingPresentation = {
  outer: string
  inner: string
  /** The number before the text, or empty. */
  mark: string
  badge?: string
  /** Draws a ring of rays behind the number. */
  rays: boolean
}
