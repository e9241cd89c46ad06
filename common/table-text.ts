/** Tables as text: CSV and TSV, for workbooks that the helper reads and writes and for exports of other programs. */

export type Cell = string | number | boolean | null
export type Sheet = { name: string; rows: Cell[][] }

const sheetLine = /^【工作表：(.+)】$/

/** What ends a cell. */
const cellEnd = /[,\t;，\n]/

/** The first two rows that aren't blank, without what their quoted cells hold. */
function firstRows(text: string): string[] {
  const rows: string[] = []
  let row = ''
  let quoted = false
  let before = '\n'
  for (const sign of text) {
    if (sign === '"' && (quoted || before === '"' || cellEnd.test(before))) quoted = !quoted
    if (!quoted && sign === '\n') {
      if (row.trim() && rows.push(row) === 2) return rows
      row = ''
    } else if (!quoted) row += sign
    before = sign
  }
  return row.trim() ? [...rows, row] : rows
}

/** The sign between cells, by the first row. A "，" may also belong to a sentence, so any other sign goes first. */
function separatorOf(text: string): string {
  const [head = '', next = ''] = firstRows(text)
  const signs = [',', '\t', ';']
  const hasSign = (row: string) => signs.some(sign => row.includes(sign))
  const isTitle = head.includes('，') && !hasSign(head) && hasSign(next) && !next.includes('，')
  const row = isTitle ? next : head
  const count = (sign: string) => row.split(sign).length - 1
  const [best = ','] = signs.filter(count).sort((one, other) => count(other) - count(one))
  return count(best) || !count('，') ? best : '，'
}

/** Parses text with separated cells. Quoted cells may contain separators and line breaks. */
export function parseRows(text: string): string[][] {
  const between = separatorOf(text)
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
    else if (sign === between) endCell()
    else if (sign === '\n') endRow()
    else if (sign !== '\r') cell += sign
  }
  endRow()
  return rows
}

const dayMs = 86_400_000
/** Where the days of a workbook begin to count: in the system of 1900, and in that of 1904. */
const since1900 = Date.UTC(1899, 11, 30)
const since1904 = Date.UTC(1904, 0, 1)

const two = (value: number) => String(value).padStart(2, '0')

/** `09:30`, `180:00`, `-01:30`; with seconds only where there are some. */
function clockText(seconds: number): string {
  const size = Math.abs(seconds)
  const parts = [Math.floor(size / 3600), Math.floor(size / 60) % 60, ...(size % 60 ? [size % 60] : [])]
  return `${seconds < 0 ? '-' : ''}${parts.map(two).join(':')}`
}

/**
 * The sheets of an .xlsx as `read-excel-file` returns them, with dates, times and lengths as text. A cell holds each of
 * them as a number of days, so a time of day or a length looks like a date in the first year. A sheet that is a chart has
 * no data and is left out. `workbook` is the text of `xl/workbook.xml`.
 */
export function plainSheets(
  read: readonly { sheet: string; data?: readonly (readonly (Cell | Date)[])[] }[],
  workbook: string,
): Sheet[] {
  const [, is1904] = /<(?:\w+:)?workbookPr\b[^>]*\bdate1904=["'](1|true)["']/.exec(workbook) ?? []
  const begin = is1904 ? since1904 : since1900
  // The library knows only the spelling "1".
  const taken = is1904 === '1' ? since1904 : since1900

  function dateText(date: Date): string {
    // The library cuts off fractions of a millisecond: 10:00 arrives as 09:59:59.999.
    const seconds = Math.round((date.getTime() - taken) / 1000)
    // A number too large for a date, such as a barcode in a column of dates. Office programs show it so, too.
    if (Number.isNaN(seconds)) return '######'
    if (Math.abs(seconds) < (366 * dayMs) / 1000) return clockText(seconds)
    const [day, time = ''] = new Date(begin + seconds * 1000).toISOString().split(/[T.]/)
    return time === '00:00:00' ? `${day}` : `${day} ${time.replace(/:00$/, '')}`
  }
  function plain(cell: Cell | Date): Cell {
    if (cell instanceof Date) return dateText(cell)
    // Office programs show fifteen digits: the others are binary floating-point errors.
    return typeof cell === 'number' && !Number.isInteger(cell) ? Number(cell.toPrecision(15)) : cell
  }
  return read.flatMap(({ sheet, data }) => (data ? [{ name: sheet, rows: data.map(row => row.map(plain)) }] : []))
}

const cellText = (cell: Cell) => {
  const text = cell === null ? '' : String(cell)
  return text.includes('"') || cellEnd.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** Sheets as CSV, each below a line with its name. `sheetsOf` parses the same form. */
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
