/*
 * Polls a job every five seconds until it ends, gives its progress as a percentage, and reports
 * the end to the caller.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { shownPercent } from '../model/requests/progress.ts'

/**
 * A job not yet loaded hasn't ended, so polling goes on after a failed first query.
 */
const hasEnded = (job: GenerationJob | undefined) =>
  job !== undefined && job.status !== 'queued' && job.status !== 'running'

/** A job's percentage, polled until it has ended; undefined while the cloud gives none. `onEnded` stays the same. */
export function useJobPercent(jobId: string | undefined, onEnded: () => void): number | undefined {
  const session = useSession()
  const { data } = useQuery({
    networkMode: 'always',
    retry: false,
    gcTime: 0,
    refetchInterval: query => !hasEnded(query.state.data) && 5000,
    queryKey: ['job-percent', accountKey(session), jobId],
    enabled: jobId !== undefined,
    queryFn: () => cloudApi.job(jobId ?? ''),
  })
  const isOver = hasEnded(data)
  // The effect also depends on `onEnded`: a new function on each render would be called again
  // after each one.
  useEffect(() => {
    if (isOver) onEnded()
  }, [isOver, onEnded])
  return shownPercent(data?.progress)
}
