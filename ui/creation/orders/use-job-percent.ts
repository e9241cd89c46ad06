import { useQuery } from '@tanstack/react-query'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { shownPercent } from '../model/requests/progress.ts'

/** How far a job is, asked for again and again while it is shown; nothing when nobody knows. */
export function useJobPercent(jobId: string | undefined): number | undefined {
  const session = useSession()
  const { data } = useQuery({
    ...{ networkMode: 'always', retry: false, gcTime: 0, refetchInterval: 5000 },
    queryKey: ['job-percent', accountKey(session), jobId],
    enabled: jobId !== undefined,
    queryFn: () => cloudApi.job(jobId ?? ''),
  })
  return shownPercent(data?.progress)
}
