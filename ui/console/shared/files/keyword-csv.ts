/**
 * Turns a CSV file into the list of its first-column values. The file is decoded strictly as
 * UTF-8, then a scan over the characters tracks quotes and columns, keeps the first field of each
 * row, and throws a message fit for the user when the input is malformed or too large.
 */
const MOST_CHARACTERS = 1_048_576
const LONGEST_FIELD = 100_000

/** The first column of a CSV text. Texts are as they stand there: neither trimmed nor sorted out. */
export function parseKeywordCsv(text: string, maxRows = 10_000): string[] {
  if (text.length > MOST_CHARACTERS) throw new Error('关键词文件最多1MB')
  const source = text.replace(/^\uFEFF/, '')
  const result: string[] = []
  let field = ''
  let first = ''
  let ended = 0
  let quoted = false
  // Tells an empty quoted field from no field at all, as both leave the field text empty.
  let closed = false

  const endField = () => {
    if (ended === 0) first = field
    ended++
    field = ''
    closed = false
  }
  const endRow = () => {
    endField()
    result.push(first)
    first = ''
    ended = 0
  }
  const check = () => {
    if (result.length > maxRows || field.length > LONGEST_FIELD) throw new Error('关键词文件内容过大')
  }

  for (let at = 0; at < source.length; at++) {
    const character = source[at] ?? ''
    if (quoted) {
      if (character !== '"') field += character
      else if (source[at + 1] === '"') {
        field += '"'
        at++
      } else {
        quoted = false
        closed = true
      }
    } else if (character === '"') {
      if (field || closed) throw new Error('CSV引号格式无效')
      quoted = true
    } else if (character === ',') endField()
    else if (character === '\n' || character === '\r') {
      if (character === '\r' && source[at + 1] === '\n') at++
      endRow()
    } else {
      if (closed && character.trim()) throw new Error('CSV引号后有无效字符')
      field += character
    }
    check()
  }
  if (quoted) throw new Error('CSV引号未闭合')
  // A last row without a line break still counts, while a final line break adds no empty row.
  if (field || ended > 0 || closed) endRow()
  // The row just added hasn't been counted yet: with maxRows 2, three rows without a final line
  // break are refused only here.
  check()
  return result
}

/** Chinese spreadsheets often write another encoding, which would come out as rubbish. */
export async function readCsvText(file: File): Promise<string> {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(await file.arrayBuffer())
  } catch {
    throw new Error('CSV文件无法读取')
  }
}
