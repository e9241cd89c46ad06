/*
 * Converts between workbooks and rows of cells. Reading unpacks the bytes within a size limit and
 * turns dates into text. Writing splits a text into sheets, gives each a permitted name and stores
 * cells as numbers where nothing gets lost by that.
 */
import { Failure } from '#common/failure.ts'
import { type Cell, type Sheet, sheetsOf } from '#common/table-text.ts'
import { onlyXml } from './packed.ts'

const MOST_XML = 100 * 1024 * 1024

const two = (value: number) => String(value).padStart(2, '0')
function dateText(date: Date): string {
  // The UTC fields keep the result independent of the host's time zone.
  const day = `${date.getUTCFullYear()}-${two(date.getUTCMonth() + 1)}-${two(date.getUTCDate())}`
  const time = `${two(date.getUTCHours())}:${two(date.getUTCMinutes())}`
  // Midnight counts as a date without a time.
  return time === '00:00' ? day : `${day} ${time}`
}

export async function readWorkbook(bytes: Uint8Array): Promise<Sheet[]> {
  const sound = onlyXml(bytes, MOST_XML, '这个表格展开后过大，无法读取。请只保留需要的部分再试')
  const { default: readExcel } = await import('read-excel-file/node')
  const sheets = await readExcel(sound)
  return sheets.map(({ sheet, data }) => ({
    name: sheet,
    rows: data.map(row => row.map(cell => (cell instanceof Date ? dateText(cell) : (cell as Cell)))),
  }))
}

/** Numbers that a sheet can count with; codes with leading zeros and long card numbers stay text. */
function typed(text: string): { value: string | number; format?: string } {
  const trimmed = text.trim()
  const digits = trimmed.replace(/\D/g, '').length
  // `-12.50` becomes -12.5, while `007` and a card number of 16 digits stay text: a double is
  // exact only up to 15 digits. `12.5%` is stored as 0.125 with one decimal in its format.
  if (digits <= 15 && /^-?(0|[1-9]\d*)(\.\d+)?$/.test(trimmed)) return { value: Number(trimmed) }
  if (digits <= 15 && /^-?\d+(\.\d+)?%$/.test(trimmed))
    return { value: Number(trimmed.slice(0, -1)) / 100, format: trimmed.includes('.') ? '0.0%' : '0%' }
  return { value: text }
}

/** East Asian letters are twice as wide. */
const widthOf = (text: string) => [...text].reduce((sum, letter) => sum + (letter > '\u2e7f' ? 2 : 1), 0)

/** A workbook with a bold first row that stays in sight, and columns as wide as their content. */
export async function writeWorkbook(text: string): Promise<Buffer> {
  const sheets = sheetsOf(text).filter(({ rows }) => rows.length)
  if (!sheets.length) throw new Failure('没有可以写进表格的内容')
  const { default: writeExcel } = await import('write-excel-file/node')
  const used = new Set<string>()
  // Sheet names may have 31 characters and must differ in more than case. After `data`, a second
  // sheet `Data` becomes `Data 2`; the cut to 27 leaves room for that number.
  const nameOf = (wanted: string, index: number) => {
    const name =
      wanted
        .replace(/[[\]:*?/\\]/g, ' ')
        .slice(0, 31)
        .trim() || `Sheet${index + 1}`
    const free = used.has(name.toLowerCase()) ? `${name.slice(0, 27)} ${index + 1}` : name
    used.add(free.toLowerCase())
    return free
  }
  // Widths are measured on the first 500 rows and kept between 8 and 48.
  return writeExcel(
    sheets.map(({ name, rows }, index) => ({
      sheet: nameOf(name, index),
      data: rows.map((row, at) =>
        row.map(cell => {
          if (cell === '') return null
          // Headers stay text, even one like `2024`.
          return at === 0 ? { value: cell, fontWeight: 'bold' as const } : typed(cell)
        }),
      ),
      columns: Array.from({ length: Math.max(...rows.map(row => row.length)) }, (_, column) => ({
        width: Math.min(48, Math.max(8, ...rows.slice(0, 500).map(row => widthOf(row[column] ?? '') + 2))),
      })),
      stickyRowsCount: 1,
    })),
  ).toBuffer()
}
