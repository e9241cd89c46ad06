import type { PlainRecord } from '#common/checks.ts'
import type { TextRange, VoiceAnnotation } from '#common/creation/voice.ts'
import { codePointOffset, codePoints, graphemeBoundaries } from '#ui/creation/model/voice/text-offsets.ts'
import { coversWords, type Script } from './script.ts'

export type MarkType = VoiceAnnotation['type']
/** What a mark says beyond its type: the length of a pause, a reading and whatever else came with it. */
export type MarkFields = Partial<Pick<VoiceAnnotation, 'pause_ms' | 'reading' | 'reading_mode'>> & PlainRecord

export type Marking = {
  type: MarkType
  range: TextRange
  fields?: MarkFields
  /** The mark that is replaced. */
  edited?: VoiceAnnotation
  /** A reading holds wherever the copy has the same word. */
  everywhere?: boolean
}

const overlaps = (a: TextRange, b: TextRange) => a.start < b.end && b.start < a.end

/** The same word at the places in the copy that no reading covers yet. */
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

/** The marks once this one is set. Emphasis on words that have exactly that is taken away. */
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
  // A word has one reading.
  const kept = [...others.filter(other => other.type !== type || !overlaps(other, mark)), mark]
  const readings = kept.filter(other => other.type === type)
  return everywhere && mark.source ? [...kept, ...sameWords(script, mark, readings, newId)] : kept
}
