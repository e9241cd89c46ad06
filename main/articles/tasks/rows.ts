import type { StageRow } from '#common/articles/tasks.ts'

const MOST_ROWS = 100

const identity = ({ id, label }: StageRow) => id ?? label

/** Rows that were there before keep their place and get the new content. */
export function mergeRows(...lists: readonly (readonly StageRow[])[]): StageRow[] {
  const rows = new Map<string, StageRow>()
  for (const row of lists.flat()) rows.set(identity(row), row)
  return [...rows.values()].slice(-MOST_ROWS)
}

/** The same, where a stage has moved on: what was still running and isn't told of any more has gone. */
export function moveRows(rows: readonly StageRow[], ...news: readonly (readonly StageRow[])[]): StageRow[] {
  const told = new Set(news.flat().map(identity))
  return mergeRows(
    rows.filter(row => row.state !== 'running' || told.has(identity(row))),
    ...news,
  )
}
