import { unzipSync } from 'fflate'
import { Failure } from '#common/failure.ts'

export type Cell = string | number | boolean | null
export type Sheet = { name: string; rows: Cell[][] }

const MAX_UNPACKED = 400 * 1024 * 1024
const sheetLine = /^【工作表：(.+)】$/

/** Rows of comma- or tab-separated text; quotes may hold separators and line ends. */
export function parseRows(text: string): string[][] {
  const head = text.slice(0, text.search(/\n|$/))
  const separator = [',', '\t', ';', '，'].reduce((best, sign) =>
    head.split(sign).length > head.split(best).length ? sign : best,
  )
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let quoted = false
  const endCell = () => {
    row.push(cell)
    cell = ''
  }
  const endRow = () => {
    endCell()
    if (row.some(value => value.trim() !== '')) rows.push(row)
    row = []
  }
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]
    if (quoted) {
      if (sign !== '"') cell += sign
      else if (text[at + 1] === '"') {
        cell += '"'
        at++
      } else quoted = false
    } else if (sign === '"' && cell === '') quoted = true
    else if (sign === separator) endCell()
    else if (sign === '\n') endRow()
    else if (sign !== '\r') cell += sign
  }
  endRow()
  return rows
}

const cellText = (cell: Cell) => {
  const text = cell === null ? '' : String(cell)
  return /[",\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** Sheets as comma-separated text, each below a line with its name; `sheetsOf` reads the same form. */
export const sheetsText = (sheets: readonly Sheet[]): string =>
  sheets
    .map(({ name, rows }) => [`【工作表：${name}】`, ...rows.map(row => row.map(cellText).join(','))].join('\n'))
    .join('\n')

export function sheetsOf(text: string): { name: string; rows: string[][] }[] {
  const sheets: { name: string; lines: string[] }[] = []
  for (const line of text.replace(/^\ufeff/, '').split(/\r?\n/)) {
    const [, name] = sheetLine.exec(line.trim()) ?? []
    if (name) sheets.push({ name, lines: [] })
    else {
      if (!sheets.length && line.trim()) sheets.push({ name: 'Sheet1', lines: [] })
      sheets.at(-1)?.lines.push(line)
    }
  }
  return sheets.map(({ name, lines }) => ({ name, rows: parseRows(lines.join('\n')) }))
}

/** Refuses packed documents that would grow beyond all memory. */
export function checkPacked(bytes: Uint8Array): void {
  let size = 0
  try {
    unzipSync(bytes, {
      filter({ originalSize }) {
        size += originalSize
        return false
      },
    })
  } catch {
    throw new Failure('这个文件已损坏，或者不是它名字所说的格式，无法读取')
  }
  if (size > MAX_UNPACKED) throw new Failure('这个文件展开后过大，无法读取。请只保留需要的部分再试')
}

const two = (value: number) => String(value).padStart(2, '0')
function dateText(date: Date): string {
  const day = `${date.getUTCFullYear()}-${two(date.getUTCMonth() + 1)}-${two(date.getUTCDate())}`
  const time = `${two(date.getUTCHours())}:${two(date.getUTCMinutes())}`
  return time === '00:00' ? day : `${day} ${time}`
}

export async function readWorkbook(bytes: Buffer): Promise<Sheet[]> {
  checkPacked(bytes)
  const { default: readExcel } = await import('read-excel-file/node')
  const sheets = await readExcel(bytes)
  return sheets.map(({ sheet, data }) => ({
    name: sheet,
    rows: data.map(row => row.map(cell => (cell instanceof Date ? dateText(cell) : (cell as Cell)))),
  }))
}

/** Numbers that a sheet can count with; codes with leading zeros and long card numbers stay text. */
function typed(text: string): { value: string | number; format?: string } {
  const trimmed = text.trim()
  const digits = trimmed.replace(/\D/g, '').length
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
  return writeExcel(
    sheets.map(({ name, rows }, index) => ({
      sheet: nameOf(name, index),
      data: rows.map((row, at) =>
        row.map(cell => {
          if (cell === '') return null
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
