import { isRecord, type PlainRecord } from '../../checks.ts'
import type { GenerationJob, JobLookup } from '../../creation/jobs.ts'
import type { LibraryAsset } from '../../creation/media.ts'
import { number, optional, type Reader, recordOf, type Shape, shaped, soundRows, text } from './shapes.ts'

export type Listed<Item> = { items: readonly Item[] }

export const assetShape = recordOf({ id: text, kind: text, name: text, duration: optional(number) })
export const readAsset = shaped<LibraryAsset>(assetShape)
export const readAssets: Reader<LibraryAsset[]> = rows => soundRows(rows, assetShape)

/** An answer whose `items` are rows of this shape. */
export const readItems =
  <Item>(shape: Shape): Reader<Listed<Item>> =>
  answer => {
    const listed = shaped<PlainRecord>(isRecord)(answer)
    return { ...listed, items: soundRows<Item>(listed.items, shape) }
  }

const jobShape = recordOf({
  id: text,
  status: text,
  snapshot: optional(isRecord),
  progress: optional(recordOf({ label: optional(text), percent: optional(number) })),
})

export const readJob: Reader<GenerationJob> = answer => {
  const job = shaped<GenerationJob>(jobShape)(answer)
  return { ...job, snapshot: job.snapshot ?? {} }
}

/** What became of an order, by its key. */
export const readLookup: Reader<JobLookup> = answer =>
  isRecord(answer) && answer.status === 'unknown' ? { status: 'unknown' } : readJob(answer)
