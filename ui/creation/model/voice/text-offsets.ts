import type { TextRange } from '#common/creation/voice.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { clustersByRule } from './grapheme-rules.ts'

/** Every offset in a voice design counts code points of the copy. */
export const codePoints = (text: string): readonly string[] => Array.from(text)

/** The text cut to at most `count` code points. */
export const firstCodePoints = (text: string, count: number) => codePoints(text).slice(0, count).join('')

/** The number of code points before a place in a JavaScript string. */
export const codePointOffset = (text: string, index: number) => codePoints(text.slice(0, index)).length

/** The place in a JavaScript string after the first `count` code points. */
export const codeUnitOffset = (text: string, count: number) => firstCodePoints(text, count).length

const segmenter = onFirstUse(() => ('Segmenter' in Intl ? new Intl.Segmenter() : null))
function clustersOf(text: string): readonly string[] {
  const segments = segmenter()?.segment(text)
  return segments ? Array.from(segments, ({ segment }) => segment) : clustersByRule(text)
}

/** What a Chinese copy is mostly made of. None of these joins its neighbours, so the slow segmenter needn't see them. */
const plain = '\\n -~—‘’“”…、-】一-鿿！-～'
const joining = new RegExp(`(?:[${plain}]?[^${plain}]+)+[${plain}]?`, 'gu')

function divide(text: string): ReadonlySet<number> {
  const boundaries = new Set([0])
  let place = 0
  let end = 0
  const divideUntil = (index: number) => {
    for (; place < index; place++) boundaries.add(++end)
  }
  for (const { 0: part, index } of text.matchAll(joining)) {
    divideUntil(index)
    for (const cluster of clustersOf(part)) {
      end += codePoints(cluster).length
      boundaries.add(end)
    }
    place += part.length
  }
  divideUntil(text.length)
  return boundaries
}

/** Every key asks several times about the same copy. */
let last = { text: '', boundaries: divide('') }

/** Where a character that the reader sees begins, in code points; the beginning and the end of the text are among them. */
export function graphemeBoundaries(text: string): ReadonlySet<number> {
  if (text !== last.text) last = { text, boundaries: divide(text) }
  return last.boundaries
}

/** The range widened so that it cuts no character in two. */
export function snapToGraphemes(text: string, start: number, end: number): TextRange {
  const boundaries = graphemeBoundaries(text)
  // A caret mostly stands between two characters already, and every key asks.
  if (boundaries.has(start) && boundaries.has(end)) return { start, end }
  const all = [...boundaries]
  return {
    start: all.findLast(boundary => boundary <= start) ?? 0,
    end: all.find(boundary => boundary >= end) ?? all.at(-1) ?? 0,
  }
}
