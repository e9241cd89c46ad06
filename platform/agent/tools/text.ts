import { decodeText } from '#common/text-encoding.ts'

/** Decodes a part of a text that may begin and end within a letter: such a letter is dropped. */
export const decodePart = (bytes: Uint8Array): string => decodeText(bytes).replace(/^\ufffd{1,3}|\ufffd$/g, '')

/** A range of lines; `offset` counts from 1. */
export type Part = { offset?: number; limit?: number }

/** A range of lines, with a note for the model on how to read on. */
export function excerpt(text: string, { offset = 1, limit = 2000 }: Part): string {
  const lines = text.replace(/\r\n?/g, '\n').replace(/\n$/, '').split('\n')
  const shown: string[] = []
  let room = 60_000
  for (const line of lines.slice(offset - 1, offset - 1 + limit)) {
    room -= line.length + 1
    if (room < 0 && shown.length) break
    shown.push(line.length > 60_000 ? `${line.slice(0, 60_000)}…（这一行过长，已截断）` : line)
  }
  const end = offset - 1 + shown.length
  if (offset > lines.length) return `（共 ${lines.length} 行，没有第 ${offset} 行）`
  const note = `（共 ${lines.length} 行，以上是第 ${offset} 至 ${end} 行，继续读取请用 offset ${end + 1}）`
  return end < lines.length || offset > 1
    ? `${shown.join('\n')}\n${end < lines.length ? note : `（以上是第 ${offset} 行至末尾）`}`
    : shown.join('\n')
}
