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
 * The title, the headings and the text of one theme.
 * `title` and `heading` are markup with placeholders. The element right around `{{TITLE}}` or `{{HEADING}}` carries
 * its type: the editor reads it there. The first `style` of `heading` holds the margin of headings.
 */
export type ThemeRenderRecord = {
  readonly id: number
  /** The colour of headings that nothing else decorates. */
  readonly color: string
  /** Holds `{{TITLE}}` once. */
  readonly title: string
  /** Holds `{{HEADING}}` once, and at most one of `{{INDEX}}`, `{{ROMAN}}` and `{{CHINESE}}`. */
  readonly heading: string
  /** Begins with `margin:0 <side> <bottom>`; plain lists take their side margin from it. */
  readonly paragraph: string
  readonly strong: string
  readonly body: string
}

export type Palette = {
  /** Bars, badges, the frames of key boxes, prices. */
  readonly accent: string
  /** The text inside boxes. */
  readonly text: string
  /** The fill of boxes. */
  readonly pale: string
  /** Hairlines and the frames of boxes. */
  readonly border: string
}

export type Separator = 'line' | 'diamonds' | 'dots' | 'stars' | 'history'

export type ListKind =
  'number' | 'cards' | 'circles' | 'dark-circles' | 'outline' | 'large-number' | 'tiles' | 'reminders' | 'plain'

/** `existing` stands for the heading template of the theme's render record. */
type HeadingKind =
  'existing' | 'label' | 'pill' | 'bar' | 'step' | 'qingfeng' | 'bamboo' | 'history' | 'gentle' | 'plain'

/** What a theme makes of blocks, lists, headings and rules. Styles are CSS declarations, joined by ";". */
export type ThemeComponents = {
  /** Closing blocks get a small triangle below them. */
  outroTail: boolean
  id: number
  accent: string
  /** The second colour of a design; the accent everywhere else. */
  secondary: string
  text: string
  pale: string
  border: string
  /** The side margin of boxes, headings, lists and rules, in pixels. */
  inset: number
  roles: Record<BlockVariant, string>
  quote: string
  /** The opening mark above a quote, or nothing. */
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
  /** Nothing where the item has no marker of its own. */
  label: string
}

export type HeadingPresentation = {
  outer: string
  inner: string
  /** The number before the text, or nothing. */
  mark: string
  badge?: string
  /** A ring of rays behind the mark. */
  rays: boolean
}
