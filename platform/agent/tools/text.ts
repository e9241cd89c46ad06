/** Decodes a text file: UTF-16 with a byte order mark, UTF-8 when valid, otherwise GB18030, common in China. */
export function decodeText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

/** Decodes a part of a text that may begin and end within a character; incomplete characters are dropped. */
export function decodePart(bytes: Uint8Array): string {
  let from = 0
  while (from < 3 && ((bytes[from] ?? 0) & 0xc0) === 0x80) from++
  for (let cut = 0; cut < 4; cut++) {
    try {
      return new TextDecoder('utf-8', { fatal: true }).decode(bytes.subarray(from, bytes.length - cut))
    } catch {}
  }
  return new TextDecoder('gb18030').decode(bytes)
}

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
