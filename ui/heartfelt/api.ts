/*
 * Names the cloud calls for heartfelt videos and wraps the catalog in a query hook for components.
 */
import { useQuery } from '@tanstack/react-query'
import { cleanBridgeError } from '#common/failure.ts'
import type { HeartfeltCatalog, HeartfeltJobOptions } from '#common/heartfelt/options.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'

export const heartfeltApi = {
  catalog: () => callCloud('GET', '/v1/heartfelt/catalog'),
  preview: (options: HeartfeltJobOptions) => callCloud('POST', '/v1/heartfelt/preview', { options }),
  evidence: (id: string) => callCloud('GET', `/v1/heartfelt/library/${id}`),
}

/**
 * One shared object, so `catalog` keeps its identity between renders while there is no data.
 */
const none: HeartfeltCatalog = { music: [], recommendations: {} }

/** The music for heartfelt videos; empty until it has loaded. */
export function useHeartfeltCatalog() {
  // The account is part of the key, so accounts don't share a cached catalog. With `always`, the
  // call is made even when offline and can fail visibly instead of being paused.
  const { data, error, refetch } = useQuery({
    queryKey: ['heartfelt-catalog', accountKey(useSession())],
    queryFn: heartfeltApi.catalog,
    networkMode: 'always',
    refetchOnWindowFocus: false,
    retry: false,
  })
  // An error is reported only without data: if a reload fails, the earlier catalog stays.
  return {
    catalog: data ?? none,
    error: error && !data ? cleanBridgeError(error, '配乐加载失败') : '',
    reload: () => void refetch(),
  }
}
