import type { SpanMark, VoiceAnnotation } from '#common/creation/voice.ts'
import { shiftAnnotations } from '#ui/creation/model/voice/annotations.ts'
import { graphemeBoundaries } from '#ui/creation/model/voice/text-offsets.ts'

/** A copy and the marks in it. */
export type Script = { text: string; annotations: readonly VoiceAnnotation[] }

/** What the field shows: its text, and before which code point the button of each mark between characters stands. */
export type Shown = { text: string; points: ReadonlyMap<string, number> }

const spanMarks: ReadonlySet<string> = new Set<SpanMark>(['emphasis', 'reading', 'laughing'])

/** Whether marks of this type cover words; the others stand between two characters. */
export const coversWords = (type: string): type is SpanMark => spanMarks.has(type)

/**
 * The script after the field was edited. Marks on words follow the text. A mark between characters is where its button
 * stands: only that tells whether somebody wrote before or behind it.
 */
export function followField(before: Script, { text, points }: Shown): Script {
  const onWords = before.annotations.filter(({ type }) => coversWords(type))
  const words = new Map(shiftAnnotations(before.text, text, onWords).map(mark => [mark.id, mark]))
  const boundaries = graphemeBoundaries(text)
  const annotations = before.annotations.flatMap(mark => {
    if (coversWords(mark.type)) return words.get(mark.id) ?? []
    const place = points.get(mark.id)
    if (place === undefined || !boundaries.has(place)) return []
    return place === mark.start ? mark : { ...mark, start: place, end: place }
  })
  const isSame =
    annotations.length === before.annotations.length && annotations.every((mark, i) => mark === before.annotations[i])
  return text === before.text && isSame ? before : { text, annotations }
}

/** A part of the field: the button of a mark between characters, or text under the same marks. */
export type Piece =
  | { kind: 'point'; mark: VoiceAnnotation }
  | {
      kind: 'text'
      text: string
      marks: readonly VoiceAnnotation[]
      /** The mark that a click on the text means. */
      owner?: VoiceAnnotation
      /** A reading that begins here. */
      reading?: string
    }

/** The script in the order in which the field shows it. */
export function piecesOf({ text, annotations }: Script): Piece[] {
  const letters = Array.from(text)
  const places = new Set([0, letters.length, ...annotations.flatMap(({ start, end }) => [start, end])])
  const sorted = [...places].sort((a, b) => a - b)
  const points = annotations.filter(({ start, end }) => start === end).sort((a, b) => (a.order ?? 0) - (b.order ?? 0))
  const spans = annotations.filter(({ start, end }) => start < end)
  return sorted.flatMap((start, i): Piece[] => {
    const here = points.filter(mark => mark.start === start).map(mark => ({ kind: 'point', mark }) as const)
    const end = sorted[i + 1]
    if (end === undefined) return here
    const marks = spans.filter(mark => mark.start <= start && mark.end >= end)
    const owner = marks.find(({ type }) => type === 'reading') ?? marks[0]
    const reading = owner?.start === start ? owner.reading : undefined
    return [...here, { kind: 'text', text: letters.slice(start, end).join(''), marks, owner, reading }]
  })
}
