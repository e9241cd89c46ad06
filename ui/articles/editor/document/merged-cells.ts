/** Stops hostile markup: a few short tags can merge a thousand columns in each of ten thousand rows. */
const MOST_PLACES = 100_000

/**
 * Splits the merged cells of all tables, since an article's cells take one place each. The text stays in the first
 * place and empty cells take the others, so that everything beside and below keeps its column.
 */
export function splitMergedCells(root: ParentNode): void {
  let places = 0
  function split(table: HTMLTableElement): void {
    const rows = [...table.rows]
    /** The cell at each place of a row, by column. */
    const grid = rows.map(() => new Map<number, HTMLTableCellElement>())
    /** The columns in which a cell begins. The others are only merged ones, and too narrow to be seen. */
    const columns = new Set<number>()
    for (const [at, row] of rows.entries()) {
      let column = 0
      for (const cell of row.cells) {
        while (grid[at]?.has(column)) column++
        columns.add(column)
        // 0 rows mean all that follow. No cell reaches into the next section of its table.
        const end = at + (cell.rowSpan || rows.length)
        for (let down = at; down < end && rows[down]?.parentNode === row.parentNode; down++)
          for (let right = column; right < column + cell.colSpan; right++) {
            if (++places > MOST_PLACES) throw new Error('文章结构过于复杂')
            if (!grid[down]?.has(right)) grid[down]?.set(right, cell)
          }
        column += cell.colSpan
      }
    }
    for (const [at, row] of rows.entries()) {
      const own = new Set<Element>(row.cells)
      const taken = [...(grid[at] ?? [])]
        .filter(([column]) => columns.has(column))
        .sort(([one], [other]) => one - other)
      row.replaceChildren(...taken.map(([, cell]) => (own.delete(cell) ? cell : cell.cloneNode())))
    }
  }
  for (const table of root.querySelectorAll('table')) if (table.querySelector('[colspan],[rowspan]')) split(table)
}
