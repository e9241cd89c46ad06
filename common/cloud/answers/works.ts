/*
 * Reads assets, generation jobs and pages of works, and provides `readItems` and `assetShape` to
 * other readers. Broken rows are treated in two ways: `readAssets` and `readItems` drop them,
 * while `parseWorksPage` refuses the whole page.
 */
import { isId, isNumberWithin, isRecord, isWhole, type PlainRecord } from '../../checks.ts'
import type { GenerationJob, JobLookup } from '../../creation/jobs.ts'
import type { LibraryAsset } from '../../creation/media.ts'
import { WORKS_FILE_KINDS, type WorksFile, type WorksItem, type WorksPage } from '../../creation/works.ts'
import { checkedRows, number, optional, type Reader, recordOf, type Shape, shaped, text } from './shapes.ts'

export type Listed<Item> = { items: readonly Item[] }

export const assetShape = recordOf({ id: text, kind: text, name: text, duration: optional(number) })
export const readAsset = shaped<LibraryAsset>(assetShape)
/**
 * The answer itself must be the list; anything else throws.
 */
export const readAssets: Reader<LibraryAsset[]> = rows => checkedRows(rows, assetShape)

/** Reads an answer whose `items` have this shape. Broken ones are dropped. */
export const readItems =
  <Item>(shape: Shape): Reader<Listed<Item>> =>
  answer => {
    // The record check comes first because `items` is read from the result. A missing `items` then
    // throws in `checkedRows`, while an empty list is valid. Other members of the answer are kept.
    const listed = shaped<PlainRecord>(isRecord)(answer)
    return { ...listed, items: checkedRows<Item>(listed.items, shape) }
  }

const jobShape = recordOf({
  id: text,
  status: text,
  snapshot: optional(isRecord),
  progress: optional(recordOf({ label: optional(text), percent: optional(number) })),
})

export const readJob: Reader<GenerationJob> = answer => {
  const job = shaped<GenerationJob>(jobShape)(answer)
  // Callers can read `snapshot` without a check: `{ id: 'j', status: 'queued' }` gains an empty
  // one, and null is replaced likewise. A null `progress` stays as it is.
  return { ...job, snapshot: job.snapshot ?? {} }
}

/** The outcome of an order, looked up by its key. */
export const readLookup: Reader<JobLookup> = answer =>
  isRecord(answer) && answer.status === 'unknown' ? { status: 'unknown' } : readJob(answer)

const isAmount = (value: unknown) => isNumberWithin(value, 0, Number.POSITIVE_INFINITY)
/**
 * `undefined` is listed so that a work without a status passes. A status outside this list fails
 * its work, and with it the page.
 */
const statuses: readonly unknown[] = [undefined, 'queued', 'running', 'completed', 'failed']

/**
 * `expires_at` may be null, unlike `created_at` and `duration`, which go straight to the amount
 * check.
 */
const isFile = (file: unknown): file is WorksFile =>
  isRecord(file) &&
  isId(file.id) &&
  WORKS_FILE_KINDS.some(kind => kind === file.kind) &&
  typeof file.available === 'boolean' &&
  isAmount(file.created_at) &&
  (file.expires_at === null || isAmount(file.expires_at)) &&
  isAmount(file.duration)

/**
 * `job_id` may be missing or null, but `cover_asset_id` is exempt from the id check only when
 * missing. One file that fails `isFile` fails the work.
 */
const isItem = (item: unknown): item is WorksItem =>
  isRecord(item) &&
  isId(item.id) &&
  typeof item.title === 'string' &&
  isAmount(item.created_at) &&
  isAmount(item.updated_at) &&
  statuses.includes(item.status) &&
  (item.job_id === undefined || item.job_id === null || isId(item.job_id)) &&
  (item.cover_asset_id === undefined || isId(item.cover_asset_id)) &&
  Array.isArray(item.files) &&
  [...item.files].every(isFile)

/** One page of the user's works. */
export function parseWorksPage(answer: unknown): WorksPage {
  // `every` skips the holes of a sparse array; spreading turns them into `undefined`, which then
  // fails the check.
  const fits =
    isRecord(answer) &&
    Array.isArray(answer.items) &&
    [...answer.items].every(isItem) &&
    isWhole(answer.total) &&
    isAmount(answer.server_time)
  // A plain `Error`, without the status 0 and the `BROKEN_ANSWER` code that `shaped` attaches.
  if (!fits) throw new Error('作品列表响应异常，请刷新重试')
  return answer as WorksPage
}

/** The cloud's answer after deleting a work. */
export type DeletedWork = { deleted: boolean; project_id: string; asset_ids: readonly string[] }
