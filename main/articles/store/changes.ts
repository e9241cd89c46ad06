import { setImmediate as pause } from 'node:timers/promises'
import { isRecord } from '#common/checks.ts'
import { mayHoldPictures, type PictureFiles } from './pictures.ts'
import type { GrowthStoreData } from './records.ts'

const hasSameMembers = (a: object, b: object) =>
  Object.keys(a).length === Object.keys(b).length &&
  Object.entries(a).every(([name, member]) => name in b && b[name as keyof typeof b] === member)

/**
 * Copy-on-write for rows: `open` holds writable copies, `closed` puts the original back for each one that is unchanged.
 */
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
 * Copy-on-write for one change of the store: the cached records stay as they are. Articles and accounts can be written
 * into; nested values and tasks can only be replaced.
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
    /** The records after the change; unchanged ones keep their identity, which the cached JSON depends on. */
    changed: (): GrowthStoreData => ({
      ...data,
      accounts: accounts.closed(data.accounts),
      articles: articles.closed(data.articles),
    }),
  }
}

/**
 * Serialises the store incrementally. A change touches one of hundreds of articles; the JSON of the others is cached by
 * object identity.
 */
export function createContent(pictures: PictureFiles) {
  const texts = new WeakMap<object, Buffer<ArrayBuffer>>()

  /**
   * The JSON of a single-entry list or object, with a leading comma and without its brackets. It is cached, so the
   * record is frozen.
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
    // Yields to the event loop: the first save serialises every article.
    await pause()
    return text
  }

  async function partsOf(start: string, holders: readonly object[], end: string): Promise<Buffer[]> {
    const parts: Buffer[] = []
    for (const holder of holders) parts.push(await textOf(holder))
    // `undefined` has no JSON.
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
