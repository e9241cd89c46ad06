import { setImmediate as pause } from 'node:timers/promises'
import { isRecord } from '#common/checks.ts'
import { mayHoldPictures, type PictureFiles } from './pictures.ts'
import type { GrowthStoreData } from './records.ts'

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
