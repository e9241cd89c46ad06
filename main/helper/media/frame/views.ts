import type { GeneratedKind } from '#common/bridge/records.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { InputRules } from './failure.ts'

/** The value if it is a record, otherwise an empty one. */
export const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})

/** Picks the members that the record has, in this order. */
export function membersOf(record: unknown, names: readonly string[]): PlainRecord {
  if (!isRecord(record)) return {}
  return Object.fromEntries(names.filter(name => record[name] !== undefined).map(name => [name, record[name]]))
}

/** A cloud job as the model gets it. */
export type JobView = {
  status: string
  job_id?: string
  kind?: unknown
  artifact_id?: unknown
  result?: PlainRecord
  progress?: PlainRecord
  error?: string
  error_code?: string
}

export type JobViewOptions = Pick<InputRules, 'id'> & {
  /** The members of the job's result to include; without them the result is left out. */
  result?: readonly string[]
  progress(progress: PlainRecord): PlainRecord
  /** The error text and code of a failed job. */
  error(code: unknown): Pick<JobView, 'error' | 'error_code'>
}

/** Creates a service's converter for jobs. An answer without a job fails unless its status is "unknown". */
export const jobViews =
  ({ id, result, progress, error }: JobViewOptions) =>
  (answer: unknown): JobView => {
    const job = isRecord(answer) ? answer : {}
    if (job.status === 'unknown' && !job.id) return { status: 'unknown' }
    return {
      job_id: id(job.id),
      kind: job.kind,
      status: String(job.status),
      artifact_id: job.artifact_id ?? null,
      ...(result && isRecord(job.result) && { result: membersOf(job.result, result) }),
      ...(isRecord(job.progress) && { progress: progress(job.progress) }),
      ...(job.error ? error(job.error) : {}),
    }
  }

/** Creates a service's converter for assets: the id and those of these members that exist. */
export const assetViews =
  ({ id }: Pick<InputRules, 'id'>, members: readonly string[]) =>
  (asset: unknown): PlainRecord => ({
    id: id(isRecord(asset) ? asset.id : undefined),
    ...membersOf(asset, members),
  })

const ledgerKinds = new Map<unknown, GeneratedKind>([
  ['video', 'video'],
  ['cover', 'cover'],
  ['photo', 'image'],
  ...['audio', 'voice', 'voice_prepared', 'voice_candidate'].map(kind => [kind, 'audio'] as const),
])

/** The kind in the downloads ledger for a cloud asset; undefined for one that isn't a result. */
export const downloadKindOf = (assetKind: unknown): GeneratedKind | undefined => ledgerKinds.get(assetKind)
