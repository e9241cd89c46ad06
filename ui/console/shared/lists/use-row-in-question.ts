import { useState } from 'react'

/**
 * The row that a question is about, such as the one before a deletion, as its list has it by now: with the version of
 * the press a colleague's change would refuse every further answer. The question ends with the row.
 */
export function useRowInQuestion<Row extends { id: string }>(rows: readonly Row[]) {
  const [id, setId] = useState('')
  const row = rows.find(row => row.id === id) ?? null
  if (id && !row) setId('')
  return [row, (next: Row | null) => setId(next?.id ?? '')] as const
}
