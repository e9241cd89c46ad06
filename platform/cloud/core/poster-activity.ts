import type { PosterBrief } from '#common/posters/brief.ts'
import type { ReceiptLayer } from '#common/posters/job.ts'
import { posterFormats, subjectCalled } from '../catalog/posters.ts'
import { calmPart, TITLE } from './poster-layout.ts'
import { fitText, lengthOf } from './poster-type.ts'
import type { PlannedPanel } from './poster-writer.ts'

/** What a plate's round ends need beside the words. */
const ROUND_END = 40
const PADDING = 16
/** Between two texts, in parts of a headline's largest size. */
const GAP = 0.22
/** Below the last line. */
const MARGIN = 30

type Look = { font: string; color: string; weight: number; plate?: string }
/** A text of an offer; `most` is its largest size, in parts of a headline's. */
type Part = { text: string; most: number; look: Look }

/** Rows of an offer: when it holds, and for whom. */
function termsOf({ start, end, conditions }: PosterBrief['brief']['facts']): string {
  const [from, until] = [start, end].map(day => day?.replace(/^\d+-0?(\d+)-0?(\d+)$/, '$1月$2日'))
  const days = from && until ? `${from} 至 ${until}` : from ? `${from} 起` : until && `截至 ${until}`
  return [days && `活动时间：${days}`, conditions].filter(Boolean).join('\n')
}

/** The words of an offer, each line in the middle of its poster. A faulty setting lays them over what is shown. */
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
