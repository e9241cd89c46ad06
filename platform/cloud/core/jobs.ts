import type { PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { Failure } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import type { Counts } from './core.ts'
import { refusal } from './route.ts'
import { newId } from './secrets.ts'
import type { Store } from './store.ts'

export type Stage = { stage: string; label: string; ms: number }
type Progress = { stage: string; percent: number; label: string }
/** Holds jobs of a kind at a stage; without a kind, all jobs. */
export type JobHold = { kind?: string; stage: string }
export type JobFailure = { kind: string; stage?: string; code?: string }

export type Job = {
  id: string
  owner: string
  kind: string
  key: string | null
  /** When it was ordered, in milliseconds. */
  at: number
  /** What it was ordered with. */
  request: PlainRecord
  /** The job ends at once, without the stages of its kind. */
  atOnce?: boolean
  /** The failure that was ordered for it. */
  doom?: JobFailure
  /** Absent until the job has ended. */
  end?: { status: 'succeeded' | 'failed' | 'cancelled'; progress: Progress; error?: string; result?: PlainRecord }
}

/** Members that a finished job adds to its view: `artifact_id` …; `snapshot` is merged into that of the request. */
type Result = PlainRecord & { snapshot?: PlainRecord }

export type JobKind = {
  stages?: readonly Stage[]
  /** Codes of an ordered failure that leave a faulty result in place of none: `finish` finds them in the job's doom. */
  flaws?: readonly string[]
  /**
   * Makes the results. While it waits the job stays in its last stage; a `Failure` with a code fails it with that code.
   * `signal` tells that the job was cancelled or the cloud stops, after which nothing may be recorded: look at it
   * after the last wait. A job that was cut off by a stop is finished anew after the next start.
   */
  finish(job: Job, signal: AbortSignal): Result | Promise<Result>
}

/** The failure of a job whose file is missing or can't be read. */
export const invalidMedia = () => refusal(422, '素材无法读取，请重新选择', 'INVALID_MEDIA')

const usualStages: readonly Stage[] = [
  { stage: 'queued', label: '正在排队', ms: 500 },
  { stage: 'preparing', label: '正在准备素材', ms: 700 },
  { stage: 'generating', label: '正在生成', ms: 1600 },
  { stage: 'saving', label: '正在保存成品', ms: 700 },
]
const noWait: readonly Stage[] = [{ stage: 'generating', label: '正在生成', ms: 0 }]
const completed: Progress = { stage: 'completed', percent: 100, label: '生成完成' }

/** The picture was generated, but downloading it has failed. */
const RESULT_LOST = 'IMAGE_DOWNLOAD_FAILED'

/** Whether a failed job may be ordered again without the risk of paying twice for one result. */
export const canRetry = ({ end }: Job) =>
  end?.status === 'failed' && end.error !== RESULT_LOST && end.error !== 'PROVIDER_SUBMISSION_UNKNOWN'

const count = (counts: Record<string, number>, name: string) => {
  counts[name] = (counts[name] ?? 0) + 1
}

const lengthOf = (stages: readonly Stage[]) => stages.reduce((sum, { ms }) => sum + ms, 0)

/** Milliseconds until a stage begins; infinite for an unknown stage. */
function startOf(stages: readonly Stage[], wanted: string | undefined): number {
  const index = stages.findIndex(({ stage }) => stage === wanted)
  return index < 0 ? Number.POSITIVE_INFINITY : lengthOf(stages.slice(0, index))
}

function progressAt(stages: readonly Stage[], ms: number): Progress {
  const { stage, label } = stages.findLast(({ stage }) => startOf(stages, stage) <= ms) ?? completed
  return { stage, label, percent: Math.min(99, Math.floor((ms / (lengthOf(stages) || 1)) * 100)) }
}

/**
 * Long-running jobs. There is no timer: a job's progress follows from the clock, and `settle` makes the results that
 * are due.
 */
export function createJobs({ store, clock, counts }: { store: Store; clock: () => number; counts: Counts }) {
  const jobs = store.table<Job>('jobs')
  const kinds = new Map<string, JobKind>()
  const holds = new Set<JobHold>()
  const orderedFailures = new Map<JobFailure, () => void>()
  /** Milliseconds for which holds have stopped a job so far. */
  const held = new Map<string, number>()
  /** The jobs whose results are being made now. */
  const making = new Map<string, { stop: AbortController; done: Promise<void> }>()
  let closed = false

  const stagesOf = ({ kind = '', atOnce }: Partial<Job>) => (atOnce ? noWait : (kinds.get(kind)?.stages ?? usualStages))
  const spent = ({ id, at }: Job) => clock() - at - (held.get(id) ?? 0)

  /** Refuses an unknown kind or stage: no job would ever meet the order. */
  function checkAim({ kind, stage }: { kind?: string; stage?: string }) {
    const stages = stagesOf({ kind }).map(entry => entry.stage)
    if (kind !== undefined && !kinds.has(kind)) throw refusal(422, `Jobs are called ${[...kinds.keys()].join(', ')}`)
    if (stage !== undefined && !stages.includes(stage)) throw refusal(422, `Their stages are ${stages.join(', ')}`)
  }

  function finish(job: Job, progress: Progress) {
    const stop = new AbortController()
    const end = (end: Job['end']) => void (stop.signal.aborted || jobs.put({ ...job, end }))
    const succeed = (result?: Result) => end({ status: 'succeeded', progress: completed, result })
    // Every request settles all jobs first, so a job that can't be finished must end as failed, not throw.
    function fail(error: unknown) {
      const code = error instanceof Failure ? error.code : undefined
      if (!code && !stop.signal.aborted) console.error('Local cloud:', error)
      end({ status: 'failed', progress, error: code })
    }
    const kind = kinds.get(job.kind)
    if (job.doom && !kind?.flaws?.includes(job.doom.code ?? ''))
      return end({ status: 'failed', progress, error: job.doom.code })
    try {
      const result = kind?.finish(job, stop.signal)
      if (!(result instanceof Promise)) return succeed(result)
      making.set(job.id, { stop, done: result.then(succeed, fail).finally(() => making.delete(job.id)) })
    } catch (error) {
      fail(error)
    }
  }

  function settle() {
    for (const job of jobs.all()) {
      if (job.end || closed || making.has(job.id)) continue
      const stages = stagesOf(job)
      const last = Math.min(lengthOf(stages), startOf(stages, job.doom?.stage))
      const meeting = [...holds].filter(({ kind = job.kind }) => kind === job.kind)
      const stop = Math.min(...meeting.map(({ stage }) => startOf(stages, stage)))
      const over = spent(job) - stop
      if (over > 0) held.set(job.id, (held.get(job.id) ?? 0) + over)
      if (spent(job) < last || (over >= 0 && stop <= last)) continue
      finish(job, progressAt(stages, last))
    }
  }

  return {
    /** Registers a kind of job; each family registers its own. */
    kind: (name: string, kind: JobKind) => void kinds.set(name, kind),

    /** Creates a job. `paid` ones are charged here and nowhere else. */
    create(order: Pick<Job, 'owner' | 'kind' | 'key' | 'request' | 'atOnce'> & { paid: boolean }): Job {
      const { paid, ...job } = order
      const [doom, taken] = [...orderedFailures].find(([{ kind }]) => kind === job.kind) ?? []
      if (doom) orderedFailures.delete(doom)
      taken?.()
      counts.jobs++
      count(counts.jobsByKind, job.kind)
      if (paid) {
        counts.charges++
        count(counts.chargesByKind, job.kind)
      }
      return jobs.put({ id: newId(), at: clock(), ...job, doom })
    },

    /** Fails unless the user owns the job. */
    get(owner: string, id: string): Job {
      const job = jobs.get(id)
      if (job?.owner !== owner) throw refusal(404, '任务不存在')
      return job
    },

    list: (owner: string) => jobs.all().filter(job => job.owner === owner),
    byKey: (owner: string, key: string) => jobs.all().find(job => job.owner === owner && job.key === key),

    cancel(job: Job): Job {
      if (job.end) return job
      making.get(job.id)?.stop.abort()
      return jobs.put({ ...job, end: { status: 'cancelled', progress: progressAt(stagesOf(job), spent(job)) } })
    },

    /** Resumes a job whose finished result was lost in the download: nothing is generated or charged again. */
    recover(job: Job): Job {
      const lost = job.end?.error === RESULT_LOST
      return lost ? jobs.put({ ...job, doom: undefined, end: undefined }) : job
    },

    /** Restarts a failed job under its own id. */
    restart(job: Job): Job {
      if (job.end?.status !== 'failed') return job
      held.delete(job.id)
      return jobs.put({ ...job, at: clock(), doom: undefined, end: undefined })
    },

    /** The job as the client reads it. */
    view(job: Job) {
      const { id, kind, request, end } = job
      const { snapshot, ...result } = (end?.result ?? {}) as Result
      const progress = end?.progress ?? progressAt(stagesOf(job), spent(job))
      const status: GenerationJob['status'] = end?.status ?? (progress.stage === 'queued' ? 'queued' : 'running')
      return { id, kind, status, error: end?.error, progress, snapshot: { ...request, ...snapshot }, ...result }
    },

    /** Finishes all jobs that are due. Runs before every request. */
    settle,

    /** Waits for the job's results if they are being made now. A job that isn't due yet is returned as it is. */
    async whenMade(job: Job): Promise<Job> {
      await making.get(job.id)?.done
      return jobs.get(job.id) ?? job
    },

    /** Waits until the job has ended, or the cloud stops. */
    async whenEnded(job: Job): Promise<Job> {
      for (;;) {
        settle()
        const now = jobs.get(job.id) ?? job
        if (now.end || closed) return now
        await pause(40)
      }
    },

    /** Aborts all work on results. */
    async close() {
      closed = true
      for (const { stop } of making.values()) stop.abort()
      await Promise.all([...making.values()].map(({ done }) => done))
    },

    /** Stops jobs when they reach the stage, until the returned function is called. */
    hold(where: JobHold): () => void {
      checkAim(where)
      settle()
      holds.add(where)
      return () => {
        settle()
        holds.delete(where)
      }
    },

    /** Fails the next job of a kind, at a stage or at its end. Calls `taken` when that job is created. */
    failNext(next: JobFailure, taken: () => void): () => void {
      checkAim(next)
      orderedFailures.set(next, taken)
      return () => void orderedFailures.delete(next)
    },
  }
}

export type Jobs = ReturnType<typeof createJobs>
