/** Tables as text: CSV and TSV, for workbooks that the helper reads and writes and for exports of other programs. */

export type Cell = string | number | boolean | null
export type Sheet = { name: string; rows: Cell[][] }

const sheetLine = /^【工作表：(.+)】$/

/** Parses comma- or tab-separated text. Quoted cells may contain separators and line breaks. */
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
