/*
 * Reads the messages of a conversation in pages of at most 100 and joins them into one list. The
 * `before_sequence` of each answer is the cursor for the next older page, until `has_more` is
 * false. `older` extends the list at its beginning, and `again` repeats the kind of load that
 * failed.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { keepRows, readFurther } from '../lists/growing-pages.ts'
import { consoleKey } from '../requests/catalog.ts'
import { customerRequest, queryOf } from '../requests/request.ts'

/** What was said in a conversation. The newest page comes first; what is shown begins with the oldest. */
export function useMessages(id: string, userId: string) {
  const query = useInfiniteQuery({
    queryKey: consoleKey('messages', id, userId),
    queryFn: ({ pageParam }) =>
      customerRequest('GET', `/conversations/${id}/messages${queryOf({ limit: 100, before_sequence: pageParam })}`),
    initialPageParam: undefined as number | undefined,
    getNextPageParam: ({ has_more, before_sequence }) => (has_more ? before_sequence : undefined),
    enabled: id !== '',
    structuralSharing: keepRows,
  })
  const pages = query.data?.pages
  // The pages are reversed in a copy, since `reverse` would change the cached array: [5, 6], [3,
  // 4] becomes 3, 4, 5, 6.
  const messages = useMemo(() => [...(pages ?? [])].reverse().flatMap(({ items }) => items), [pages])
  const { error, hasNextPage, isFetching, isFetchingNextPage, isFetchNextPageError, fetchNextPage, refetch } = query
  const older = () => void readFurther({ isFetching, fetchNextPage, refetch })
  return {
    messages,
    pageCount: pages?.length ?? 0,
    error,
    hasOlder: hasNextPage,
    loadingOlder: isFetchingNextPage,
    older,
    again: () => (isFetchNextPageError ? older() : void refetch()),
  }
}
