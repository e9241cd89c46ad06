import type { PosterBox, PosterBrief, PosterDesign, PosterPanel, ReceiptLayer } from '#common/posters/orders.ts'
import { breakText } from '#common/posters/texts.ts'
import { type PosterRatio, type PosterSubject, posterFormats, subjectCalled } from '../catalog/posters.ts'
import type { View } from '../studio/painter-poster.ts'

/** Room for a text, in pixels. */
type Room = { width: number; height: number }

const SMALLEST = 22

type SetLines = { size: number; lineHeight: number; lines: string[] }

const isWide = (letter: string) => /[·\u2e80-\uffef]/.test(letter)
/** The width of Chinese and Latin characters in the poster page's fonts, as fractions of the font size. */
const widths = new Map<string, readonly [chinese: number, latin: number]>([
  ['rounded', [0.92, 0.67]],
  ['brush', [1, 0.41]],
  ['display', [0.8, 0.47]],
])

const lengthOf = (line: string, font = 'sans') => {
  const [chinese, latin] = widths.get(font) ?? [1, 0.59]
  const widthOf = (letter: string) => (letter === ' ' ? 0.23 : isWide(letter) ? chinese : latin)
  return Array.from(line).reduce((sum, letter) => sum + widthOf(letter), 0)
}

/** A text may shrink to this fraction of its size in order to need one line less. */
const SAVING = 0.8

type Type = {
  /** The largest size. */
  most: number
  spacing: number
  font: string
  /** The same fraction where the text then has no broken line at all. */
  unbroken?: number
}

/** Finds the largest font size, up to `most`, at which a text fits its room; the smallest readable one if none does. */
function fitText(text: string, { width, height }: Room, { most, spacing, font, unbroken = SAVING }: Type): SetLines {
  const setAt = (size: number): SetLines => ({
    size,
    lineHeight: Math.round(size * spacing),
    lines: breakText(text, line => lengthOf(line, font) * size <= width * 0.98),
  })
  const tried: SetLines[] = []
  for (let size = Math.floor(most); size >= SMALLEST; size -= 2) tried.push(setAt(size))
  const fitting = tried.filter(({ lines, lineHeight }) => lines.length * lineHeight <= height)
  const [largest = setAt(SMALLEST)] = fitting
  const paragraphs = text.split('\n').length
  const saves = ({ size, lines }: SetLines) =>
    lines.length < largest.lines.length && size > largest.size * (lines.length > paragraphs ? SAVING : unbroken)
  return fitting.find(saves) ?? largest
}

/** The smallest scale at which a subject is still recognisable. */
const SMALLEST_ZOOM = 0.5
/** The fraction to which a title may shrink to stay on one line. */
const TITLE = 0.58
/** The largest height of a headline, in multiples of its largest font size. */
const HEADLINE = 2.6

/** A panel as the cloud stores it, with what its picture is made from. */
export type PlannedPanel = PosterPanel & { ratio: PosterRatio; subject: string; view: View; isSecond: boolean }

/** The area for texts in a picture with this view. */
function calmPart(ratio: PosterRatio, { zoom, lift }: View): PosterBox {
  const { calm, height: whole } = posterFormats[ratio]
  const [x, y, width, height] = calm
  return [x, y, width, height - lift + (1 - zoom) * (whole - y - height)]
}

/** The view that leaves room for texts of this height. Wide pictures stay unchanged: texts are beside the subject. */
function viewFor(wanted: number, ratio: PosterRatio, lift: number): View {
  const { calm, width, height: whole } = posterFormats[ratio]
  const [, y, , height] = calm
  const zoom = 1 - (wanted - height + lift) / (whole - y - height)
  return width > whole ? { zoom: 1, lift: 0 } : { zoom: Math.max(SMALLEST_ZOOM, Math.min(1, zoom)), lift }
}

/** Lays out a headline and the rows below it, with a view of the picture that leaves enough room. */
export function layOut(
  headline: string,
  rows: string,
  { headline: head, body }: PosterSubject,
  { ratio, lift }: { ratio: PosterRatio; lift: number },
) {
  const { largest, calm } = posterFormats[ratio]
  const [, , width] = calm
  const padding = headline && body.background ? 16 : 0
  const setHead = (height: number) => {
    const set = fitText(headline, { width, height }, { most: largest, spacing: 1.2, font: head.font, unbroken: TITLE })
    return { ...set, height: headline ? set.lines.length * set.lineHeight + set.size * 0.3 : 0 }
  }
  // Without a headline the rows are styled as one.
  const look = headline
    ? { most: largest * 0.38, spacing: 1.42, font: body.font }
    : { most: largest * 0.8, spacing: 1.25, font: head.font, unbroken: TITLE }
  const setRows = (height: number) => {
    const set = fitText(rows, { width: width - padding * 2, height: height - padding * 2 }, look)
    return { ...set, height: rows ? set.lines.length * set.lineHeight + padding * 2 : 0 }
  }

  const wanted = setHead(largest * HEADLINE).height + setRows(Number.POSITIVE_INFINITY).height
  const view = viewFor(wanted, ratio, lift)
  const [x, y, , room] = calmPart(ratio, view)
  const top = setHead(Math.min(largest * HEADLINE, room * (rows ? 0.56 : 1)))
  const low = setRows(room - top.height)
  const design: PosterDesign = {
    text_mode: 'layers',
    headline: { ...head, size: top.size, line_height: 1.2 },
    body: { ...(headline ? body : head), size: low.size, line_height: low.lineHeight / low.size },
  }
  // The plate is as wide as the rows, with some allowance for the estimated width of the letters.
  const longest = Math.max(...low.lines.map(line => lengthOf(line, look.font))) * low.size
  const lowWidth = padding ? Math.min(width, longest * 1.06 + padding * 2) : width
  // With much room left the texts are moved down from the edge.
  const start = y + Math.max(0, room - top.height - low.height) * 0.3
  const boxes = {
    headline: [x, start, width, top.height] as const,
    body: [x, start + top.height, lowWidth, low.height] as const,
  }
  return { design, boxes, view }
}

/** The padding for a plate's round ends. */
const ROUND_END = 40
const PADDING = 16
/** The gap between two texts, as a fraction of the headline's largest size. */
const GAP = 0.22
/** Below the last line. */
const MARGIN = 30

type Look = { font: string; color: string; weight: number; plate?: string }
/** A text of an offer; `most` is its largest size, as a fraction of the headline's. */
type Part = { text: string; most: number; look: Look }

/** The offer's period and conditions. */
function termsOf({ start, end, conditions }: PosterBrief['brief']['facts']): string {
  const [from, until] = [start, end].map(day => day?.replace(/^\d+-0?(\d+)-0?(\d+)$/, '$1月$2日'))
  const days = from && until ? `${from} 至 ${until}` : from ? `${from} 起` : until && `截至 ${until}`
  return [days && `活动时间：${days}`, conditions].filter(Boolean).join('\n')
}

/** Lays out the texts of an offer, centred line by line. `isFaulty` puts them over the picture's subject. */
export function typesetActivity(
  { facts }: PosterBrief['brief'],
  { headline, subtitle, ratio, subject: name, view }: PlannedPanel,
  isFaulty: boolean,
): ReceiptLayer[] {
  const { height, largest } = posterFormats[ratio]
  const [x, top, room, deep] = calmPart(ratio, view)

  const set = ({ text, most, look }: Part, share = 1) => {
    const padding = look.plate ? PADDING : 0
    const inner = { width: room - (look.plate ? 2 * ROUND_END : 0), height: Number.POSITIVE_INFINITY }
    const type = fitText(text, inner, {
      most: largest * most * share,
      spacing: 1.25,
      font: look.font,
      unbroken: TITLE,
    })
    return { text, look, padding, ...type, tall: type.lines.length * type.lineHeight + padding * 2 }
  }
  const layer = ({ text, look, padding, size, lineHeight, lines, tall }: ReturnType<typeof set>, y: number) => {
    const { plate, ...letters } = look
    const longest = Math.max(...lines.map(line => lengthOf(line, look.font))) * size
    // A plate is as wide as its words.
    const wide = plate ? Math.min(room, longest + 2 * ROUND_END) : room
    const offsets = lines.map(line => Math.max(padding, (wide - lengthOf(line, look.font) * size) / 2))
    return {
      text,
      box: [x + (room - wide) / 2, y, wide, tall].map(Math.round),
      ...letters,
      font_size: size,
      line_height: lineHeight,
      lines,
      line_offsets: offsets.map(Math.round),
      backing: false,
      text_padding: padding,
      ...(plate && { region_background: plate, region_radius: Math.round(Math.min(tall / 2, 48)) }),
    }
  }

  const { headline: head, body, plate } = subjectCalled(name)
  const onPlate = { font: 'sans', weight: 900, color: plate.color, plate: plate.background }
  const plain = { font: 'sans', weight: 700, color: body.background ? head.color : body.color }
  const offer = [facts.price, facts.benefits || (facts.price ? '' : subtitle)].filter(Boolean).join(' · ')
  const parts: Part[] = [
    { text: headline, most: 1, look: head },
    { text: offer, most: 0.42, look: onPlate },
    { text: termsOf(facts), most: 0.3, look: plain },
  ].filter(({ text }) => text)
  const gap = largest * GAP
  const heightOf = (all: readonly { tall: number }[]) => all.reduce((sum, { tall }) => sum + tall + gap, -gap)
  const wanted = heightOf(parts.map(part => set(part)))
  const stack = parts.map(part => set(part, Math.min(1, deep / wanted)))

  let y = top + Math.max(0, deep - heightOf(stack)) * 0.4 + (isFaulty ? deep * 0.9 : 0)
  const layers = stack.map(part => {
    const made = layer(part, y)
    y += part.tall + gap
    return made
  })
  const foot = [facts.contact, facts.cta].filter(Boolean).join(' · ')
  if (!foot) return layers
  const last = set({ text: foot, most: 0.28, look: { ...onPlate, weight: 700 } })
  return [...layers, layer(last, height - last.tall - (isFaulty ? deep * 0.9 : MARGIN))]
}
