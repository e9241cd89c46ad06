import type { PlainRecord } from '#common/checks.ts'
import type { SpanMark, TextRange, VoiceAnnotation } from '#common/creation/voice.ts'
import { shiftAnnotations } from '#ui/creation/model/voice/annotations.ts'
import { codePointOffset, codePoints, graphemeBoundaries } from '#ui/creation/model/voice/text-offsets.ts'

/** A copy and the marks in it. */
export type Script = { text: string; annotations: readonly VoiceAnnotation[] }

/** What the field shows: its text, and before which code point the button of each mark stands. */
export type Shown = { text: string; points: ReadonlyMap<string, number> }

const spanMarks: ReadonlySet<string> = new Set<SpanMark>(['emphasis', 'reading', 'laughing'])

/** Whether marks of this type cover words; the others stand between two characters. */
export const coversWords = (type: string): type is SpanMark => spanMarks.has(type)

/**
 * The script after the field was edited. Marks on words follow the text. A mark between characters takes the place of
 * its button: the text alone doesn't tell whether the user typed before or behind it.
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
      /** The mark that a click on the text opens. */
      owner?: VoiceAnnotation
      /** A reading that begins here. */
      reading?: string
    }

/** Splits the script into the parts of the field, in their order. */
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

export type MarkType = VoiceAnnotation['type']
/** The fields of a mark besides its type: a pause's length, a reading, and what else the cloud has sent with it. */
export type MarkFields = Partial<Pick<VoiceAnnotation, 'pause_ms' | 'reading' | 'reading_mode'>> & PlainRecord

type Marking = {
  type: MarkType
  range: TextRange
  fields?: MarkFields
  /** The mark that is replaced. */
  edited?: VoiceAnnotation
  /** Applies a reading to every occurrence of the word. */
  everywhere?: boolean
}

const overlaps = (a: TextRange, b: TextRange) => a.start < b.end && b.start < a.end

/** Copies of a reading for the word's other occurrences that no reading covers yet. */
function sameWords(
  { text }: Script,
  reading: VoiceAnnotation,
  readings: readonly VoiceAnnotation[],
  newId: () => string,
) {
  const { source } = reading
  const length = codePoints(source).length
  const boundaries = graphemeBoundaries(text)
  const found: VoiceAnnotation[] = []
  for (let at = text.indexOf(source); at >= 0; at = text.indexOf(source, at + source.length)) {
    const start = codePointOffset(text, at)
    const range = { start, end: start + length }
    const isWhole = boundaries.has(range.start) && boundaries.has(range.end)
    if (isWhole && !readings.some(other => overlaps(other, range))) found.push({ ...reading, ...range, id: newId() })
  }
  return found
}

/** Adds or replaces a mark. Emphasising the same words again removes the emphasis. */
export function withMark(script: Script, marking: Marking, newId: () => string): readonly VoiceAnnotation[] {
  const { type, range, fields, edited, everywhere } = marking
  const others = script.annotations.filter(({ id }) => id !== edited?.id)
  if (type === 'emphasis' && !edited) {
    const same = others.find(mark => mark.type === type && mark.start === range.start && mark.end === range.end)
    if (same) return others.filter(mark => mark !== same)
  }
  const { start, end } = coversWords(type) ? range : { start: range.end, end: range.end }
  const mark: VoiceAnnotation = {
    ...fields,
    id: edited?.id ?? newId(),
    type,
    start,
    end,
    source: codePoints(script.text).slice(start, end).join(''),
    order: others.length,
  }
  if (type !== 'reading') return [...others, mark]
  // A new reading replaces those that it overlaps.
  const kept = [...others.filter(other => other.type !== type || !overlaps(other, mark)), mark]
  const readings = kept.filter(other => other.type === type)
  return everywhere && mark.source ? [...kept, ...sameWords(script, mark, readings, newId)] : kept
}
