/** Rows of comma- or tab-separated text; quotes may hold separators and line ends. */
export function parseRows(text: string): string[][] {
  // `$` without the m flag matches only at the very end, so a text of a single line is taken
  // whole.
  const head = text.slice(0, text.search(/\n|$/))
  // A tie keeps the earlier sign, and `a;b;c,d` gives `;` with three parts against two.
  const separator = [',', '\t', ';', '，'].reduce((best, sign) =>
    head.split(sign).length > head.split(best).length ? sign : best,
  )
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let quoted = false
  const endRow = () => {
    row.push(cell)
    cell = ''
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
    else if (sign === separator) {
      row.push(cell)
      cell = ''
    } else if (sign === '\n') endRow()
    else if (sign !== '\r') cell += sign
  }
  // Ends a last row without a line end; after one, the row is blank and is dropped.
  endRow()
  return rows
}
