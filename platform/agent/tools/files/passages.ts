import { Failure } from '#common/failure.ts'
import { decodeText, encodingOf, type TextEncoding } from '#common/text-encoding.ts'

/** The codes of GBK by letter. GB18030 has longer ones for all other letters, but office programs can't read them. */
function gbkCodes(): Map<string, Uint8Array> {
  const decoder = new TextDecoder('gb18030')
  // Windows knows this sign by another code than GB18030.
  const codes = new Map([['€', Uint8Array.of(0x80)]])
  for (let first = 0x81; first <= 0xfe; first++)
    for (let second = 0x40; second <= 0xfe; second++) {
      const code = Uint8Array.of(first, second)
      const letter = second === 0x7f ? '' : decoder.decode(code)
      // Of two codes for a letter the first is the usual one.
      if (letter && !codes.has(letter)) codes.set(letter, code)
    }
  return codes
}
let gbk: ReturnType<typeof gbkCodes> | undefined

const graphemes = new Intl.Segmenter('zh', { granularity: 'grapheme' })

/** `codeInFile` finds a letter that the file already has: a GB18030 file may hold some that GBK lacks. */
function encode(
  text: string,
  encoding: TextEncoding,
  codeInFile: (letter: string) => Uint8Array | undefined,
): Uint8Array {
  if (encoding !== 'gb18030') return Buffer.from(text, encoding)
  gbk ??= gbkCodes()
  const codes: Uint8Array[] = []
  for (const { segment } of graphemes.segment(text))
    for (const letter of segment) {
      const code = letter < '\x80' ? Buffer.from(letter) : (gbk.get(letter) ?? codeInFile(letter))
      if (!code) throw new Failure(`这个文件的编码里没有“${segment}”，请换个写法`)
      codes.push(code)
    }
  return Buffer.concat(codes)
}

/** The text as the model gets it, with each line end as one sign. */
const withPlainLines = (text: string) => text.replace(/\r\n?/g, '\n')

/** Finds the bytes of a letter by its place in the plain text. Places have to be asked for in ascending order. */
function byteFinder(bytes: Uint8Array, text: string, encoding: TextEncoding) {
  const decoder = new TextDecoder(encoding)
  const width = encoding === 'utf-16le' ? 2 : 1
  /** What the decoder has turned into one "�": up to four bytes. */
  const brokenLength = (at: number) =>
    [4, 3, 2].find(
      length =>
        at + length <= bytes.length &&
        decoder.decode(Buffer.concat([bytes.subarray(at, at + length), Buffer.from(',')])) === '\ufffd,',
    ) ?? 1

  function lengthAt(at: number, letter: number): number {
    if (letter === 10) return bytes[at] === 13 && bytes[at + width] === 10 ? 2 * width : width
    if (encoding === 'utf-16le') return letter > 0xffff ? 4 : 2
    if (letter === 0xfffd) return brokenLength(at)
    if (encoding === 'utf-8') return letter < 0x80 ? 1 : letter < 0x800 ? 2 : letter < 0x10000 ? 3 : 4
    const [first = 0, second = 0] = bytes.subarray(at, at + 2)
    return first <= 0x80 ? 1 : second < 0x40 ? 4 : 2
  }

  let at = 0
  let place = 0
  return (wanted: number): number => {
    while (place < wanted) {
      const letter = text.codePointAt(place) ?? 0
      at += lengthAt(at, letter)
      place += letter > 0xffff ? 2 : 1
    }
    return at
  }
}

/** The part of a text that differs in its new wording, without the letters that both begin or end with. */
function differenceOf(old: string, wanted: string): { from: number; gone: string; added: string } {
  const shorter = Math.min(old.length, wanted.length)
  let start = 0
  while (start < shorter && old[start] === wanted[start]) start++
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === wanted.at(-1 - end)) end++
  // Both halves of a letter such as "😊" belong together.
  if (/[\ud800-\udbff]/.test(old[start - 1] ?? '')) start--
  if (/[\udc00-\udfff]/.test(old[old.length - end] ?? '')) end--
  const middle = (text: string) => text.slice(start, text.length - end)
  return { from: start, gone: middle(old), added: middle(wanted) }
}

/**
 * All that differs in a new wording, in small pieces: a line that stays as it is keeps its bytes, and so does a broken
 * letter, whose bytes the text doesn't tell.
 */
function changesOf(old: string, wanted: string, at = 0): ReturnType<typeof differenceOf>[] {
  const { from, gone, added } = differenceOf(old, wanted)
  if (!gone && !added) return []
  const lines = new Set(added.split('\n'))
  const kept = gone.split('\n').filter(line => line && lines.has(line))
  // Halves the texts at a line that both have, or pairs their lines, or what stands between broken letters.
  for (const sign of [kept[kept.length >> 1] ?? '\n', '\n', '\ufffd']) {
    const [pieces, others] = [gone.split(sign), added.split(sign)]
    if (pieces.length === 1 || pieces.length !== others.length) continue
    let next = at + from
    return pieces.flatMap((piece, index) => {
      const changes = changesOf(piece, others[index] ?? '', next)
      next += piece.length + sign.length
      return changes
    })
  }
  return [{ from: at + from, gone, added }]
}

/**
 * Replaces a passage of a text file, or each of its occurrences, in the file's own encoding. The passage is found
 * whatever its line ends are, and all bytes outside what changes stay the same.
 */
export function replacePassage(
  bytes: Uint8Array,
  { before, after, all }: { before: string; after: string; all: boolean },
): { changed: Uint8Array; found: number } {
  const encoding = encodingOf(bytes)
  const whole = new TextDecoder(encoding, { ignoreBOM: true }).decode(bytes)
  const text = withPlainLines(whole)
  const passage = withPlainLines(before)
  const found: number[] = []
  for (let at = text.indexOf(passage); at >= 0; at = text.indexOf(passage, at + passage.length)) found.push(at)
  if (!found.length) throw new Failure('文件中没有这段原文，请重新读取后照抄')
  if (found.length > 1 && !all) throw new Failure(`这段原文出现了 ${found.length} 次，请多带一些前后文`)

  const codes = new Map<string, Uint8Array>()
  /** The bytes of a letter that the file already has. */
  const codeInFile = (letter: string) => {
    const place = text.indexOf(letter)
    if (place >= 0 && !codes.has(letter)) {
      const byteAt = byteFinder(bytes, text, encoding)
      codes.set(letter, bytes.subarray(byteAt(place), byteAt(place + letter.length)))
    }
    return codes.get(letter)
  }
  const [lineEnd = '\n'] = /\r\n?|\n/.exec(whole) ?? []
  const changes = changesOf(passage, withPlainLines(after)).map(({ from, gone, added }) => {
    return { from, to: from + gone.length, code: encode(added.replaceAll('\n', lineEnd), encoding, codeInFile) }
  })
  const byteAt = byteFinder(bytes, text, encoding)
  const parts: Uint8Array[] = []
  let done = 0
  for (const start of found)
    for (const { from, to, code } of changes) {
      parts.push(bytes.subarray(done, byteAt(start + from)), code)
      done = byteAt(start + to)
    }
  return { changed: Buffer.concat([...parts, bytes.subarray(done)]), found: found.length }
}

/**
 * Gives a text file a new text. It keeps its encoding and the bytes of all that stays; its last line ends as
 * before. Null: there is no text yet.
 */
export function replaceText(bytes: Uint8Array, text: string): Uint8Array | null {
  const withoutEnd = (whole: string) => withPlainLines(whole).replace(/\n$/, '')
  const before = withoutEnd(decodeText(bytes))
  const after = withoutEnd(text.replace(/^\ufeff/, ''))
  return before.trim() ? replacePassage(bytes, { before, after, all: false }).changed : null
}
