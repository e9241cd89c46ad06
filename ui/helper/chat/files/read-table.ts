/*
 * Turns the bytes of a table into sheets of plain strings, and other text into one string. A
 * workbook goes through a reader that is loaded on demand, anything else through `decodeText` and
 * `parseRows`; callers get the same shape from both.
 */
import { parseRows } from '#common/table-text.ts'
import { laterPart } from '../services/later.ts'

export type TableSheet = { name: string; rows: readonly (readonly string[])[] }

const two = (value: number) => String(value).padStart(2, '0')

function cellText(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (value instanceof Date) {
    // Uses UTC throughout, so that the viewer's time zone can't shift the day. Months count from
    // 0: March is 2 and becomes 03.
    const day = `${value.getUTCFullYear()}-${two(value.getUTCMonth() + 1)}-${two(value.getUTCDate())}`
    const time = `${two(value.getUTCHours())}:${two(value.getUTCMinutes())}`
    return time === '00:00' ? day : `${day} ${time}`
  }
  // Sums of prices carry the dust of binary fractions.
  return typeof value === 'number' ? String(Number(value.toPrecision(12))) : String(value)
}

/** Text of a Chinese office program is UTF-8 or, from older ones, GB18030. */
export function decodeText(data: Uint8Array): string {
  try {
    // Without `fatal`, invalid bytes would become replacement characters and the fallback would
    // never run.
    return new TextDecoder('utf-8', { fatal: true }).decode(data)
  } catch {
    return new TextDecoder('gb18030').decode(data)
  }
}

export async function readTable(data: Uint8Array, extension: string): Promise<TableSheet[]> {
  if (extension !== 'xlsx') return [{ name: '', rows: parseRows(decodeText(data)) }]
  const { readWorkbook } = await laterPart<typeof import('./workbooks.ts')>('workbooks')
  const sheets = await readWorkbook(new Blob([data.slice()]))
  return sheets.map(({ sheet, data: rows }) => ({ name: sheet, rows: rows.map(row => row.map(cellText)) }))
}
