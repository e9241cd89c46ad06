/*
 * Draws subtitles on transparent sheets, one for each screen, in one of the shared heartfelt
 * styles. The text is cut into lines and the lines into one or two screens. For each screen, the
 * style's general values, group values and line rules are first merged into finished lines with
 * measured widths, because the sheet's size depends on them. Then the lines are painted from top
 * to bottom, each in several passes from back to front.
 */
import { HEARTFELT_STYLES, type HeartfeltStyle, type LineRule } from '#common/heartfelt/styles.ts'
import { families, newSheet, type Pen } from './painter.ts'

const PADDING = 28
const PANEL_PADDING = 52
/**
 * The sideways shift for each pixel of height: a point 100 pixels above the baseline moves 16
 * pixels to the right.
 */
const SLANT = 0.16

/** One line with the style's rules applied. */
type Line = {
  text: string
  isLower: boolean
  font: string
  size: number
  slanted: boolean
  color: string
  stroke: number
  stroke_color: string
  /** Thickens the letters themselves. */
  fill_stroke: number
  rule: LineRule
  width: number
}

/**
 * Positions count from 0. Of six lines in two groups of three, "every-third" takes 2 and 5,
 * "upper-third" takes 2, and the last case takes 4, the second line of the lower group.
 */
function fits(selector: LineRule['selector'], at: number, upper: number, all: number): boolean {
  if (selector === 'first') return at === 0
  if (selector === 'first-two') return at < 2
  if (selector === 'penultimate') return at === all - 2
  if (selector === 'every-third') return at % 3 === 2
  return selector === 'upper-third' ? at === 2 && at < upper : at === upper + 1
}

function linesOf(pen: Pen, style: HeartfeltStyle, texts: readonly string[]): Line[] {
  // In a split layout the upper group gets the odd line: five lines make three and two. Other
  // layouts have no lower group.
  const upper = style.layout === 'split' ? Math.ceil(texts.length / 2) : texts.length
  return texts.map((text, at) => {
    const isLower = at >= upper
    // A single line does not count as the last one, so it gets neither the closing emphasis nor
    // the accent colour.
    const isLast = at === texts.length - 1 && texts.length > 1
    const rules = style.line_rules?.filter(({ selector }) => fits(selector, at, upper, texts.length)) ?? []
    // Where several rules fit a line, the later one wins for each field it sets. The initial
    // selector only fills the field when no rule fits.
    const rule = Object.assign({ selector: 'first' }, ...rules) as LineRule
    const closing = isLast ? style.closing_emphasis : undefined
    const family = (isLower && style.lower_font) || style.font
    const size = (isLower && style.lower_size) || style.size
    // Weights from 800 on are simulated by a stroke: the machine's fonts end at 700.
    const thickening = style.weight >= 800 && family !== 'brush' ? size * 0.026 : 0
    // The brush family is drawn with the serif font and told apart by its slant.
    const font = `${style.weight >= 600 ? 700 : 400} ${size}px ${families[family === 'sans' ? 'sans' : 'serif']}`
    // Must be set before the text is measured, since the width depends on the pen's current font.
    pen.font = font
    // The most specific value wins: closing emphasis, then the line's rule, then the group or
    // accent, then the style.
    return {
      text,
      isLower,
      font,
      size,
      slanted: family === 'brush',
      rule,
      color:
        closing?.color ?? rule.color ?? ((isLower && style.lower_color) || (isLast && style.accent) || style.color),
      stroke: closing?.stroke ?? rule.stroke ?? style.stroke,
      stroke_color: closing?.stroke_color ?? rule.stroke_color ?? style.stroke_color ?? '#1b1410',
      fill_stroke: ((isLower ? style.lower_fill_stroke : style.fill_stroke) ?? 0) + thickening,
      width: pen.measureText(text).width,
    }
  })
}

function paintLine(pen: Pen, line: Line, left: number, middle: number) {
  const { text, size, slanted, color, stroke, stroke_color, fill_stroke, rule, width } = line
  if (rule.background) {
    pen.fillStyle = rule.background
    pen.fillRect(left - size * 0.22, middle - size * 0.6, width + size * 0.44, size * 1.2)
  }
  const pass = (ink: string, spread: number, x = 0, y = 0) => {
    pen.save()
    pen.translate(left + x, middle + size * 0.36 + y)
    if (slanted) pen.transform(1, 0, -SLANT, 1, 0, 0)
    pen.strokeStyle = pen.fillStyle = ink
    // A stroke is centred on the letter's edge, so only half of it shows outside; hence the
    // doubling. A spread of 4 with a fill stroke of 2 gives a width of 10, or 5 pixels outside.
    pen.lineWidth = 2 * spread + fill_stroke
    if (pen.lineWidth > 0) pen.strokeText(text, 0, 0)
    pen.fillText(text, 0, 0)
    pen.restore()
  }
  pen.font = line.font
  pen.lineJoin = 'round'
  // Later passes cover earlier ones, so the letters themselves must come last.
  if (rule.shadow_color) pass(rule.shadow_color, rule.shadow_stroke ?? 0, rule.shadow_x, rule.shadow_y)
  if (rule.outer_color) pass(rule.outer_color, rule.outer_stroke ?? 0)
  if (stroke > 0) pass(stroke_color, stroke)
  pass(color, 0)
}

/** Paints the lines of one screen on a transparent sheet, scaled for a frame that is 1080 pixels wide. */
async function paintScreen(style: HeartfeltStyle, texts: readonly string[]): Promise<Pen> {
  const lines = linesOf(await newSheet(1, 1), style, texts)
  const padding = style.panel ? PANEL_PADDING : PADDING
  const widest = Math.max(1, ...lines.map(({ width }) => width))
  const heights = lines.map(({ size }) => size * style.line_height)
  const gap = lines.some(({ isLower }) => isLower) ? (style.group_gap ?? 0) : 0
  // Two lines of 100 with a gap of 20 and a padding of 28 make 276. The loop below must use up the
  // same amounts, or lines would leave the sheet.
  const height = heights.reduce((sum, each) => sum + each, gap + 2 * padding)
  const pen = await newSheet(Math.ceil(widest + 2 * padding), Math.ceil(height))
  if (style.panel) {
    pen.fillStyle = style.panel
    pen.beginPath()
    pen.roundRect(0, 0, pen.canvas.width, pen.canvas.height, 20)
    pen.fill()
  }
  let top = padding
  for (const [at, line] of lines.entries()) {
    // True only for the first lower line, so the gap is added once.
    if (line.isLower && !lines[at - 1]?.isLower) top += gap
    const left = padding + (style.align === 'center' ? (widest - line.width) / 2 : 0)
    paintLine(pen, line, left, top + (heights[at] ?? 0) / 2)
    top += heights[at] ?? 0
  }
  return pen
}

/** The subtitles in a style, one sheet per screen. */
export async function paintHeartfelt(text: string, styleId: string, screens: number): Promise<Pen[]> {
  const style = HEARTFELT_STYLES.styles.find(({ id }) => id === styleId) ?? HEARTFELT_STYLES.styles[0]
  if (!style) return []
  const lines = text.split('\n').filter(line => line.trim())
  const first = screens === 2 ? Math.ceil(lines.length / 2) : lines.length
  // One line spread over two screens leaves the second part empty, so fewer sheets than requested
  // may come back.
  const parts = [lines.slice(0, first), lines.slice(first)].filter(({ length }) => length > 0)
  return Promise.all(parts.map(part => paintScreen(style, part)))
}
