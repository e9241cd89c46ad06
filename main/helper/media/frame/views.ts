import type { GeneratedKind } from '#common/bridge/records.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { InputRules } from './failure.ts'

/** What is expected to be a record and may be anything: without members where it is none. */
export const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})

/** Those of the members that the record has, in this order. */
export function membersOf(record: unknown, names: readonly string[]): PlainRecord {
  if (!isRecord(record)) return {}
  return Object.fromEntries(names.filter(name => record[name] !== undefined).map(name => [name, record[name]]))
}

/** A job of the cloud as a model reads it. */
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
  /** The members of the job's result that are shown; absent: the result isn't. */
  result?: readonly string[]
  progress(progress: PlainRecord): PlainRecord
  /** What is said of a job that carries an error. */
  error(code: unknown): Pick<JobView, 'error' | 'error_code'>
}

/** The way one service shows jobs. An answer without a job fails unless it says that there is none. */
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

/** The way one service shows assets: the id, then these members as far as the cloud gives them. */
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

/** As what the downloads ledger takes a cloud asset of this kind; undefined for what isn't a result. */
export const downloadKindOf = (assetKind: unknown): GeneratedKind | undefined => ledgerKinds.get(assetKind)
