import { type GenerationJob, hasEnded } from '#common/creation/jobs.ts'
import { isGone } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { jobFailureMessage } from '#ui/creation/model/requests/settling.ts'

const POLL_MS = 5000

type LeftJobsNeeds = {
  job(id: string): Promise<GenerationJob>
  sayFailed(reason: string): void
}

/**
 * Polls jobs whose projects were closed before they ended, only to tell their user of a failure. Results are taken over
 * when the projects are opened again.
 */
export function createLeftJobs({ job, sayFailed }: LeftJobsNeeds) {
  const followed = new Map<string, AbortController>()
  const told = new Set<string>()

  return {
    /** Follows a job whose project is being closed, until it ends. `isOver`: whether the session has ended. */
    async follow(id: string, isOver: () => boolean): Promise<void> {
      const stopping = new AbortController()
      const { signal } = stopping
      followed.set(id, stopping)
      /** Null once the session has ended or the job is gone: its user may have deleted the work. */
      async function read() {
        if (isOver()) return null
        try {
          return await job(id)
        } catch (error) {
          if (isGone(error)) return null
          throw error
        }
      }
      const ended = (state: GenerationJob | null) => state === null || hasEnded(state)
      const patience = Number.POSITIVE_INFINITY
      const last = await follow({ read, ended, everyMs: POLL_MS, patience, signal }).catch(() => null)
      // A cancelled job belongs to a work that its user has deleted.
      if (last?.status !== 'failed' || isOver()) return
      told.add(id)
      sayFailed(jobFailureMessage(last))
    },
    /** The job's project is open again, and follows it. */
    handOver: (id: string) => followed.get(id)?.abort(),
    /** Whether the user was told here that the job has failed. */
    hasTold: (id: string) => told.has(id),
  }
}
