import { isRecord, matches, type PlainRecord } from '../checks.ts'

const treatments = ['editorial', 'cards', 'minimal'] as const
const choices = {
  density: ['airy', 'balanced', 'compact'],
  corners: ['rounded', 'square'],
  titleAlign: ['left', 'center'],
  heading: ['bar', 'label', 'plain'],
} as const

/** The colours and layout that the writing model chose for one article. The smart theme uses them. */
export type ArticleDesign = {
  version: 1
  text: string
  titleColor: string
  background: string
  density: (typeof choices.density)[number]
  corners: (typeof choices.corners)[number]
  titleAlign: (typeof choices.titleAlign)[number]
  heading: (typeof choices.heading)[number]
  accent: string
  secondary: string
  treatment: (typeof treatments)[number]
}

export type DesignPalette = ArticleDesign & {
  lineHeight: number
  /** Space after a paragraph, in pixels. */
  gap: number
  radius: number
  /** Background of tinted blocks. */
  pale: string
  /** Border colour. */
  border: string
}

const isColour = matches(/^#[0-9a-f]{6}$/i)

const channels = (colour: string) => [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16))
const colourOf = (values: number[]) =>
  `#${values.map(value => Math.round(value).toString(16).padStart(2, '0')).join('')}`

/** Relative luminance of an sRGB colour, 0 to 1. */
export function luminance(colour: string): number {
  const [red = 0, green = 0, blue = 0] = channels(colour).map(channel => {
    const part = channel / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Contrast ratio of two colours, 1 to 21. */
export function contrast(a: string, b: string): number {
  const [first, second] = [luminance(a), luminance(b)]
  return (Math.max(first, second) + 0.05) / (Math.min(first, second) + 0.05)
}

/** Mixes the colour with white: 0 leaves it as it is, 1 gives white. */
export const tint = (colour: string, amount: number) =>
  colourOf(channels(colour).map(channel => channel + (255 - channel) * amount))

/** Darkens the colour until it is readable on white. */
function readable(colour: string): string {
  let dark = colour.toLowerCase()
  while (contrast(dark, '#ffffff') < 4.5) dark = colourOf(channels(dark).map(channel => channel * 0.92))
  return dark
}

const oneOf = <Value extends string>(values: readonly Value[], value: unknown): value is Value =>
  values.some(known => known === value)

function colourIn(value: PlainRecord, field: string): string | undefined {
  const colour = value[field]
  if (colour === undefined) return undefined
  if (!isColour(colour)) throw new Error('智能排版配色无效')
  return colour
}

function choiceIn<Field extends keyof typeof choices>(value: PlainRecord, field: Field) {
  const choice = value[field]
  if (choice === undefined) return undefined
  const values: readonly (typeof choices)[Field][number][] = choices[field]
  if (!oneOf(values, choice)) throw new Error('智能排版参数无效')
  return choice
}

/** The design with its defaults filled in and its text colours made readable. */
export function validateDesign(value: unknown): ArticleDesign {
  if (!isRecord(value) || !isColour(value.accent) || !isColour(value.secondary) || !oneOf(treatments, value.treatment))
    throw new Error('智能排版配色不完整，请补全主色、辅助色与版式')
  const { accent, secondary, treatment } = value
  const text = colourIn(value, 'text')
  const titleColor = colourIn(value, 'titleColor')
  const background = colourIn(value, 'background')
  return {
    version: 1,
    text: readable(text ?? '#334155'),
    titleColor: readable(titleColor ?? accent),
    background: background && luminance(background) >= 0.85 ? background : tint(accent, 0.95),
    density: choiceIn(value, 'density') ?? 'balanced',
    corners: choiceIn(value, 'corners') ?? 'square',
    titleAlign: choiceIn(value, 'titleAlign') ?? 'left',
    heading: choiceIn(value, 'heading') ?? (treatment === 'cards' ? 'label' : 'bar'),
    accent: readable(accent),
    secondary: readable(secondary),
    treatment,
  }
}

const defaultDesign = { accent: '#7c3aed', secondary: '#4f46e5', treatment: 'editorial' }

const densities = {
  airy: { lineHeight: 2.05, gap: 22 },
  balanced: { lineHeight: 1.9, gap: 18 },
  compact: { lineHeight: 1.8, gap: 14 },
}

/** The colours and distances of the smart theme. Articles without a design get the default ones. */
export function designPalette(value?: Partial<ArticleDesign> | null): DesignPalette {
  const design = validateDesign(value ?? defaultDesign)
  return {
    ...design,
    ...densities[design.density],
    radius: design.corners === 'rounded' ? 10 : 0,
    pale: design.background,
    border: tint(design.accent, 0.8),
  }
}
