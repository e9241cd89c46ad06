import type { PosterBrief } from '#common/posters/brief.ts'
import type { ReceiptLayer } from '#common/posters/job.ts'
import { posterFormats, posterSubjects } from '../catalog/posters.ts'
import { fitText, lengthOf } from './poster-type.ts'
import type { PlannedPanel } from './poster-writer.ts'

/** What a plate's round ends need beside the words. */
const ROUND_END = 40

type Place = readonly [y: number, height: number]
type Look = { font: string; color: string; weight: number; most: number; plate?: string }

/** Rows of an offer: when it holds, and for whom. */
function termsOf({ start, end, conditions }: PosterBrief['brief']['facts']): string {
  const [from, until] = [start, end].map(day => day?.replace(/^\d+-0?(\d+)-0?(\d+)$/, '$1月$2日'))
  const days = from && until ? `${from} 至 ${until}` : from ? `${from} 起` : until && `截至 ${until}`
  return [days && `活动时间：${days}`, conditions].filter(Boolean).join('\n')
}

/** The words of an offer, each line in the middle of its poster. A faulty setting lays them over what is shown. */
export function typesetActivity(
  { facts }: PosterBrief['brief'],
  { headline, subtitle, ratio, subject: name }: PlannedPanel,
  isFaulty: boolean,
): ReceiptLayer[] {
  const { width, height, calm } = posterFormats[ratio]
  const subject = posterSubjects.find(known => known.name === name)
  const { font = 'sans', color = '#222222', weight = 700 } = subject?.headline ?? {}
  const [x, top, room, deep] = calm
  const offer = [facts.price, facts.benefits || (facts.price ? '' : subtitle)].filter(Boolean).join(' · ')
  const shift = isFaulty ? deep * 0.9 : 0

  const layer = (text: string, [y, high]: Place, { most, plate, ...look }: Look): ReceiptLayer[] => {
    if (!text) return []
    const padding = plate ? 16 : 0
    const inner = { width: room - (plate ? 2 * ROUND_END : 0), height: high - padding * 2 }
    const { size, lineHeight, lines } = fitText(text, inner, { most, spacing: 1.25, font: look.font })
    const longest = Math.max(...lines.map(line => lengthOf(line, look.font))) * size
    // A plate is as wide as its words.
    const wide = plate ? Math.min(room, longest + 2 * ROUND_END) : room
    const set = lines.map(line => Math.max(padding, (wide - lengthOf(line, look.font) * size) / 2))
    const tall = lines.length * lineHeight + padding * 2
    return [
      {
        text,
        box: [x + (room - wide) / 2, y + shift, wide, tall].map(Math.round),
        ...look,
        ...{ font_size: size, line_height: lineHeight, lines, line_offsets: set.map(Math.round) },
        ...{ backing: false, text_padding: padding },
        ...(plate && { region_background: plate, region_radius: Math.round(tall / 2) }),
      },
    ]
  }

  const plate = subject?.body.background ?? color
  const onPlate = subject?.body.background ? subject.body.color : name === 'meal' ? '#a52a1a' : '#fffaf0'
  const body = subject?.body.background ? color : (subject?.body.color ?? color)
  const foot = [facts.contact, facts.cta].filter(Boolean).join(' · ')
  return [
    ...layer(headline, [top, deep * 0.42], { font, color, weight, most: width * 0.14 }),
    ...layer(offer, [top + deep * 0.44, deep * 0.21], { font: 'sans', color: onPlate, weight: 900, most: 50, plate }),
    ...layer(termsOf(facts), [top + deep * 0.7, deep * 0.24], { font: 'sans', color: body, weight: 700, most: 36 }),
    ...layer(foot, [height - 106 - shift, 82], { font: 'sans', color: onPlate, weight: 700, most: 36, plate }),
  ]
}
