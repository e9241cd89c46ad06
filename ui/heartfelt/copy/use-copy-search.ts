/*
 * Turns a category, a keyword and an offset into pages of the library's heartfelt copies. Controls
 * show `filter`, which changes at once; `asked` takes it over after 250 ms without another change,
 * and the query runs on `asked`. `loading` spans the whole way, from the change to the answer.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'

const HEARTFELT_PAGE_SIZE = 18
const PAUSE_MS = 250

const everything = { category: '', keyword: '', offset: 0 }

/** The copies of the library that fit; it is asked once the user has stopped typing. */
export function useCopySearch() {
  const [filter, setFilter] = useState(everything)
  const [asked, setAsked] = useState<typeof everything>()
  useEffect(() => {
    const timer = setTimeout(() => setAsked(filter), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [filter])

  const { category, keyword, offset } = asked ?? everything
  // An answer counts as fresh for a minute, so returning to a page seen just before sends no
  // request. A failure isn't retried until `retry` is called.
  const { data, error, isFetching, isPlaceholderData, refetch } = useQuery({
    queryKey: ['heartfelt-copies', accountKey(useSession()), asked],
    queryFn: () =>
      cloudApi.libraryItems({
        industry_id: 'heartfelt',
        heartfelt_category: category,
        keyword: keyword.trim(),
        offset,
        limit: HEARTFELT_PAGE_SIZE,
      }),
    enabled: asked !== undefined,
    placeholderData: keepPreviousData,
    networkMode: 'always',
    refetchOnWindowFocus: false,
    retry: false,
    staleTime: 60_000,
  })

  /** As far as is known: a failure doesn't change it. */
  const [total, setTotal] = useState(0)
  // A failed new search has no data, so the pager keeps the former count.
  if (data && data.total !== total) setTotal(data.total)
  // From offset 18, `back` gives 0 and `forward` 36; from 0, `back` stays at 0.
  const turned = (by: number) => () =>
    setFilter({ ...filter, offset: Math.max(0, filter.offset + by * HEARTFELT_PAGE_SIZE) })
  return {
    filter,
    narrow: (change: Partial<typeof everything>) => setFilter({ ...filter, offset: 0, ...change }),
    items: data?.items,
    total,
    page: filter.offset / HEARTFELT_PAGE_SIZE + 1,
    pages: Math.max(1, Math.ceil(total / HEARTFELT_PAGE_SIZE)),
    isLast: filter.offset + HEARTFELT_PAGE_SIZE >= total,
    back: turned(-1),
    forward: turned(1),
    loading: asked !== filter || isFetching || isPlaceholderData,
    error: error && !isFetching ? cleanBridgeError(error, '文案加载失败') : '',
    retry: () => void refetch(),
  }
}

export type CopySearch = ReturnType<typeof useCopySearch>
