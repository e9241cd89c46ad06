import type { GrowthStoreData } from './records.ts'

const hasSameMembers = (a: object, b: object) =>
  Object.keys(a).length === Object.keys(b).length &&
  Object.entries(a).every(([name, member]) => name in b && b[name as keyof typeof b] === member)

/** Copies of rows that may be written into. `closed` answers the earlier row for each one that was left as it was. */
function openRows<Row extends object>(rows: readonly Row[]) {
  const earlier = new Map<Row, Row>()
  const open = rows.map(row => {
    const copy = { ...row }
    earlier.set(copy, row)
    return copy
  })
  const closed = (changed: readonly Row[]) =>
    changed.map(row => {
      const before = earlier.get(row)
      return before && hasSameMembers(before, row) ? before : row
    })
  return { open, closed }
}

/**
 * The records for one change, while those that are known stay as they are. Articles and accounts can be written into;
 * what they hold, and tasks, can only be replaced.
 */
export function openRecords(known: GrowthStoreData) {
  const accounts = openRows(known.accounts)
  const articles = openRows(known.articles)
  const data: GrowthStoreData = {
    ...known,
    accounts: accounts.open,
    articles: articles.open,
    tasks: { ...known.tasks },
  }
  return {
    data,
    /** The records after the change: whatever is untouched is the same object as before. */
    changed: (): GrowthStoreData => ({
      ...data,
      accounts: accounts.closed(data.accounts),
      articles: articles.closed(data.articles),
    }),
  }
}
