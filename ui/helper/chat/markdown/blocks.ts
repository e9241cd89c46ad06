const fence = /^ {0,3}(`{3,}|~{3,})/
const listItem = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:\s|$)/

/** Longer lists are also split between their items, so that the last block stays small. */
const longList = 600

/**
 * Splits Markdown into blocks that can be rendered independently. While text is appended only the last block changes,
 * so only that one is rendered again.
 */
export function blocksOf(text: string): string[] {
  const blocks: string[] = []
  let lines: string[] = []
  let length = 0
  let open = ''
  let inList = false

  for (const line of text.split('\n')) {
    const isItem = !open && listItem.test(line)
    const afterBlank = lines.length > 0 && !lines.at(-1)?.trim()
    const isOwn = afterBlank && line.trim() !== '' && !/^(?:\t| {2,})/.test(line) && !(inList && isItem)
    if (!open && (isOwn || (isItem && inList && length > longList))) {
      blocks.push(lines.join('\n'))
      lines = []
      length = 0
    }
    if (lines.length === 0) inList = isItem
    const mark = fence.exec(line)?.[1] ?? ''
    if (open) {
      if (mark.startsWith(open) && !line.trim().slice(mark.length)) open = ''
    } else open = mark
    lines.push(line)
    length += line.length
  }
  if (lines.some(line => line.trim())) blocks.push(lines.join('\n'))
  return blocks
}

const count = (text: string, mark: string) => text.split(mark).length - 1

/**
 * Completes the last block of a streaming text to avoid flicker: drops half-written markers, closes an open emphasis
 * and hides a table until its second line is there.
 */
export function settled(block: string): string {
  if (fence.test(block)) return block
  const lines = block.split('\n')
  const last = lines.at(-1) ?? ''
  if (/^\s*(?:[-*+_=>|`~]+|#{1,6}|\d+[.)]?)\s*$/.test(last)) return settledLines(lines.slice(0, -1))
  return settledLines(lines)
}

function settledLines(lines: string[]): string {
  const table = lines.findIndex(line => /^\s*\|/.test(line))
  // A table needs two complete lines: the header and the delimiter row.
  if (table >= 0 && lines.length - table < 3) return lines.slice(0, table).join('\n')
  const last = lines.at(-1) ?? ''
  let mended = last.replace(/!\[[^\]]*(?:\](?:\([^)]*)?)?$/, '').replace(/\[([^\]]*)(?:\](?:\([^)]*)?)?$/, '$1')
  if (count(mended, '`') % 2) mended += '`'
  else {
    mended = mended.replace(/(^|[^*])\*$/, '$1')
    if (count(mended, '**') % 2) mended = mended.endsWith('**') ? mended.slice(0, -2) : `${mended.trimEnd()}**`
    if (count(mended, '~~') % 2) mended = mended.endsWith('~~') ? mended.slice(0, -2) : `${mended.trimEnd()}~~`
  }
  return [...lines.slice(0, -1), mended].join('\n')
}
