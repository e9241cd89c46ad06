import type { VoiceAnnotation } from '#common/creation/voice.ts'
import { codePoints, graphemeBoundaries } from './text-offsets.ts'

const labels = new Map<string, (mark: VoiceAnnotation) => string>([
  ['pause', ({ pause_ms = 0 }) => `停顿 ${pause_ms / 1000} 秒`],
  ['reading', ({ reading }) => `读音 · ${reading}`],
  ['emphasis', () => '重音'],
  ['breath', () => '呼吸'],
  ['quick_breath', () => '快速呼吸'],
  ['laughter', () => '笑声'],
  ['laughing', () => '带笑表达'],
  ['sigh', () => '叹息'],
  ['cough', () => '咳嗽'],
])

export const annotationLabel = (mark: VoiceAnnotation): string => labels.get(mark.type)?.(mark) ?? mark.type

/** Whether the text under a mark is still the one that it was made for. */
export const fitsText = ({ start, end, source }: VoiceAnnotation, letters: readonly string[]) =>
  letters.slice(start, end).join('') === source

/** The range that an edit has replaced: its start, and its end in the old and the new text. */
function editedSpan(before: readonly string[], after: readonly string[]) {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let same = 0
  while (same < shorter - start && before.at(-1 - same) === after.at(-1 - same)) same++
  return { start, end: before.length - same, newEnd: after.length - same }
}

/** Adjusts the marks to an edited text: later marks are shifted, marks on changed text are dropped. */
export function shiftAnnotations(
  oldText: string,
  newText: string,
  annotations: readonly VoiceAnnotation[],
): readonly VoiceAnnotation[] {
  if (oldText === newText || annotations.length === 0) return annotations
  const letters = codePoints(newText)
  const edit = editedSpan(codePoints(oldText), letters)
  const change = edit.newEnd - edit.end
  const move = (mark: VoiceAnnotation): VoiceAnnotation | undefined => {
    const isBehind = mark.start >= edit.end
    // An empty mark exactly at an insertion is shifted.
    const isPoint = mark.start === mark.end
    if (mark.end <= edit.start && !(isPoint && isBehind)) return mark
    return isBehind ? { ...mark, start: mark.start + change, end: mark.end + change } : undefined
  }
  const boundaries = graphemeBoundaries(newText)
  return annotations.flatMap(mark => {
    const moved = move(mark)
    return moved && boundaries.has(moved.start) && boundaries.has(moved.end) && fitsText(moved, letters) ? moved : []
  })
}
