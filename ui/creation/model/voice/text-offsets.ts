import type { TextRange } from '#common/creation/voice.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'

/** Every offset in a voice design counts code points of the copy. */
export const codePoints = (text: string): readonly string[] => Array.from(text)

/** The text cut to at most `count` code points. */
export const firstCodePoints = (text: string, count: number) => codePoints(text).slice(0, count).join('')

/** Converts an index in UTF-16 code units to code points. */
export const codePointOffset = (text: string, index: number) => codePoints(text.slice(0, index)).length

/** Converts an offset in code points to UTF-16 code units. */
export const codeUnitOffset = (text: string, count: number) => firstCodePoints(text, count).length

const segmenter = onFirstUse(() => ('Segmenter' in Intl ? new Intl.Segmenter() : null))
function clustersOf(text: string): readonly string[] {
  const segments = segmenter()?.segment(text)
  return segments ? Array.from(segments, ({ segment }) => segment) : clustersByRule(text)
}

/** Most characters of a Chinese copy. They never combine with their neighbours, so the slow segmenter can skip them. */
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

/** Cache of the last text: every keystroke asks several times about the same one. */
let last = { text: '', boundaries: divide('') }

/** The offsets of all grapheme boundaries in code points, including start and end of the text. */
export function graphemeBoundaries(text: string): ReadonlySet<number> {
  if (text !== last.text) last = { text, boundaries: divide(text) }
  return last.boundaries
}

/** Widens a range to grapheme boundaries. */
export function snapToGraphemes(text: string, start: number, end: number): TextRange {
  const boundaries = graphemeBoundaries(text)
  // Fast path: carets are mostly on a boundary already.
  if (boundaries.has(start) && boundaries.has(end)) return { start, end }
  const all = [...boundaries]
  return {
    start: all.findLast(boundary => boundary <= start) ?? 0,
    end: all.find(boundary => boundary >= end) ?? all.at(-1) ?? 0,
  }
}

/** Viramas: signs that join the next letter to the previous one. */
const viramas = new Set(
  [
    '094D 09CD 0A4D 0ACD 0B4D 0BCD 0C4D 0CCD 0D3B 0D3C 0D4D 0DCA 0E3A 0EBA 0F84 1039 103A 1714 1715 1734 17D2 1A60 1B44',
    '1BAA 1BAB 1BF2 1BF3 2D7F A806 A82C A8C4 A953 A9C0 AAF6 ABED 10A3F 11046 11070 1107F 110B9 11133 11134 111C0 11235',
    '112EA 1134D 113CE 113CF 113D0 11442 114C2 115BF 1163F 116B6 1172B 11839 1193D 1193E 119E0 11A34 11A47 11A99 11C3F',
    '11D44 11D45 11D97 11F41 11F42 1612F',
  ].flatMap(line => line.split(' ').map(code => String.fromCodePoint(Number.parseInt(code, 16)))),
)

const extending = /^(?:\p{M}|\u200c|[\u{1f3fb}-\u{1f3ff}]|[\u{e0020}-\u{e007f}])$/u
const regional = /^[\u{1f1e6}-\u{1f1ff}]$/u
const JOINER = '\u200d'

/** The type of a Hangul jamo or syllable, for the rules which of them stay together. */
function hangul(letter: string): 'L' | 'V' | 'T' | 'LV' | 'LVT' | undefined {
  if (/[\u1100-\u115f\ua960-\ua97c]/.test(letter)) return 'L'
  if (/[\u1160-\u11a7\ud7b0-\ud7c6]/.test(letter)) return 'V'
  if (/[\u11a8-\u11ff\ud7cb-\ud7fb]/.test(letter)) return 'T'
  if (/[\uac00-\ud7a3]/.test(letter)) return (letter.charCodeAt(0) - 0xac00) % 28 === 0 ? 'LV' : 'LVT'
  return undefined
}
const followers = {
  L: ['L', 'V', 'LV', 'LVT'],
  LV: ['V', 'T'],
  V: ['V', 'T'],
  LVT: ['T'],
  T: ['T'],
}

function continuesSyllable(previous: string, letter: string) {
  const before = hangul(previous)
  return before !== undefined && followers[before].includes(hangul(letter) ?? '')
}

/** Splits a text into grapheme clusters, where `Intl.Segmenter` is missing. */
export function clustersByRule(text: string): string[] {
  const clusters: string[] = []
  let previous = ''
  let joined = false
  let flags = 0
  for (const letter of text) {
    const extra = extending.test(letter)
    const belongs =
      extra ||
      letter === JOINER ||
      joined ||
      continuesSyllable(previous, letter) ||
      (previous === '\r' && letter === '\n') ||
      (regional.test(letter) && flags % 2 === 1)
    if (belongs && clusters.length > 0) clusters.push(`${clusters.pop()}${letter}`)
    else clusters.push(letter)
    joined = letter === JOINER || viramas.has(letter) || (extra && joined)
    flags = regional.test(letter) ? flags + 1 : 0
    previous = letter
  }
  return clusters
}
