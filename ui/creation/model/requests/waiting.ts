import { hasEnded } from '#common/creation/jobs.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'

const MINUTE = 60_000

/**
 * How long the user waits for a job without another way on (ms). One that was `remembered` from an earlier attempt may be
 * stuck, and is given less time.
 */
export const patienceFor = (remembered: boolean) => (remembered ? 1 : 10) * MINUTE

const LATE = 'JOB_IS_LATE'

/** Whether `waitForJob` has failed only because the job took too long. */
export const isLate = (error: unknown): boolean => codeOf(error) === LATE

type AwaitedJob<Job> = {
  read(): Promise<Job>
  /** Called with every state before the job's end. */
  running?(job: Job): void
  everyMs: number
  signal: AbortSignal
  /** Whether the job was ordered before this attempt. */
  remembered: boolean
  /** What the user is told when the waiting ends before the job. */
  late: string
}

/**
 * Waits for a job while its screen is locked, but not for ever. The end of the waiting doesn't cancel the job: the caller
 * keeps its id, so that the next attempt goes on with it.
 */
export const waitForJob = <Job extends { status: string }>({
  running,
  remembered,
  late,
  ...job
}: AwaitedJob<Job>): Promise<Job> =>
  follow<Job>({
    ...job,
    seen: state => hasEnded(state) || running?.(state),
    ended: hasEnded,
    limit: { ms: patienceFor(remembered), late: () => new Failure(late, { code: LATE }) },
  })
