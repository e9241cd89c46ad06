import { setImmediate as pause } from 'node:timers/promises'
import { isRecord } from '#common/checks.ts'
import { mayHoldPictures, type PictureFiles } from './pictures.ts'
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

/**
 * Makes the JSON of a store's records, in parts. Of hundreds of articles with their histories a change touches one: the
 * others are taken as they were written before.
 */
export function createContent(pictures: PictureFiles) {
  const texts = new WeakMap<object, Buffer<ArrayBuffer>>()

  /**
   * The text of the one record in a list or under its key, behind a comma and without the brackets. It is made once:
   * from then on the record can't change.
   */
  async function textOf(holder: object): Promise<Buffer<ArrayBuffer>> {
    const record: unknown = Object.values(holder)[0]
    const earlier = isRecord(record) && texts.get(record)
    if (earlier) return earlier
    let json = pictures.stringify(holder)
    if (mayHoldPictures(json)) {
      await pictures.keep(holder)
      json = pictures.stringify(holder)
    }
    const text = Buffer.from(`,${json.slice(1, -1)}`)
    pictures.freeze(record)
    if (isRecord(record)) texts.set(record, text)
    // The first save makes the text of every article: other work gets its turn in between.
    await pause()
    return text
  }

  async function partsOf(start: string, holders: readonly object[], end: string): Promise<Buffer[]> {
    const parts: Buffer[] = []
    for (const holder of holders) parts.push(await textOf(holder))
    // JSON leaves out what is undefined.
    const [first, ...others] = parts.filter(({ length }) => length > 1)
    return [Buffer.from(start), ...(first ? [first.subarray(1), ...others] : []), Buffer.from(end)]
  }

  return async ({ accounts, articles, tasks, ...rest }: GrowthStoreData): Promise<Buffer[]> => {
    const [inList, underKey] = [(row: object) => [row], ([key, task]: [string, object]) => ({ [key]: task })]
    return [
      ...(await partsOf(`${JSON.stringify(rest).slice(0, -1)},"accounts":[`, accounts.map(inList), '],')),
      ...(await partsOf('"articles":[', articles.map(inList), '],')),
      ...(await partsOf('"tasks":{', Object.entries(tasks).map(underKey), '}}')),
    ]
  }
}
