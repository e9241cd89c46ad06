/*
 * Loads the music catalog as a cached query keyed by account, and gives callers an empty catalog
 * until data arrives.
 */
import { useQuery } from '@tanstack/react-query'
import { cleanBridgeError } from '#common/failure.ts'
import type { HeartfeltCatalog } from '#common/heartfelt/options.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { heartfeltApi } from './api.ts'

const none: HeartfeltCatalog = { music: [], recommendations: {} }

/** The music for heartfelt videos; empty until it is there. */
export function useHeartfeltCatalog() {
  const { data, error, refetch } = useQuery({
    queryKey: ['heartfelt-catalog', accountKey(useSession())],
    queryFn: heartfeltApi.catalog,
    networkMode: 'always',
    refetchOnWindowFocus: false,
    retry: false,
  })
  // A failed reload keeps the catalog loaded before and reports no error; the error text appears
  // only while there is no data.
  return {
    catalog: data ?? none,
    error: error && !data ? cleanBridgeError(error, '配乐加载失败') : '',
    reload: () => void refetch(),
  }
}
