import { createHash } from 'node:crypto'
import type { Lines } from '#common/agent/events.ts'
import { decodeText } from '#common/text-encoding.ts'

/** Decodes a part of a text that may begin and end within a letter: such a letter is dropped. */
export const decodePart = (bytes: Uint8Array): string => decodeText(bytes).replace(/^\ufffd{1,3}|\ufffd$/g, '')

/** A range of lines; `offset` counts from 1. */
export type Part = { offset?: number; limit?: number }

const LONGEST = 60_000

/** `lines` are those that the text holds in full. */
export type Excerpt = { text: string; lines: Lines }

/** A range of lines, with a note for the model on how to read on. */
export function excerpt(text: string, { offset = 1, limit = 2000 }: Part): Excerpt {
  const lines = text.replace(/\r\n?/g, '\n').replace(/\n$/, '').split('\n')
  const shown: string[] = []
  let room = LONGEST
  for (const line of lines.slice(offset - 1, offset - 1 + limit)) {
    room -= line.length + 1
    if (room < 0 && shown.length) break
    shown.push(line.length > LONGEST ? `${line.slice(0, LONGEST)}…（这一行过长，已截断）` : line)
  }
  const end = offset - 1 + shown.length
  // Only the first line can be cut, and then it is the only one.
  const isCut = (lines[offset - 1]?.length ?? 0) > LONGEST
  const range = { from: offset, to: isCut ? offset - 1 : end, of: lines.length }
  if (offset > lines.length) return { text: `（共 ${lines.length} 行，没有第 ${offset} 行）`, lines: range }
  const note = `（共 ${lines.length} 行，以上是第 ${offset} 至 ${end} 行，继续读取请用 offset ${end + 1}）`
  const isPart = end < lines.length || offset > 1
  const notes = isPart ? [end < lines.length ? note : `（以上是第 ${offset} 行至末尾）`] : []
  return { text: [...shown, ...notes].join('\n'), lines: range }
}

export const digestOf = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('base64url')

/** A part of a file's text, with the digest of the file. */
export type FileExcerpt = Excerpt & { digest: string }

export const excerptOf = (bytes: Uint8Array, text: string, part: Part): FileExcerpt => ({
  ...excerpt(text, part),
  digest: digestOf(bytes),
})
