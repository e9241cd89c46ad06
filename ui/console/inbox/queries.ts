import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { ConsoleMember, ConversationDetail, MessagePage } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { keepRows, readFurther } from '../shared/lists/growing-pages.ts'
import { consoleKey } from '../shared/requests/catalog.ts'
import { customerRequest, queryOf } from '../shared/requests/request.ts'

const MEMBERS_EVERY = 30_000

export const useMembers = (userId: string) =>
  useQuery({
    queryKey: consoleKey('members', userId),
    queryFn: () => customerRequest<{ items: ConsoleMember[] }>('GET', '/members'),
    refetchInterval: MEMBERS_EVERY,
  }).data?.items ?? none

type Resource = 'channel' | 'quick_reply' | 'field' | 'tag' | 'tag_group'

/** What conversations are worked with; an older answer stays when a newer one fails. */
export const useResourceQuery = <Row extends object>(kind: Resource) =>
  useQuery({
    queryKey: consoleKey('records', 'conversation-resource', kind),
    queryFn: () => customerRequest<{ items: Row[] }>('GET', `/conversation-resources/${kind}`),
  })
export const useConversationResource = <Row extends object = ConsoleRecord>(kind: Resource) =>
  useResourceQuery<Row>(kind).data?.items ?? none

const none: never[] = []

export const detailKey = (id: string, userId: string) => consoleKey('conversation', 'detail', id, userId)

export const useConversationDetail = (id: string, userId: string) =>
  useQuery({
    queryKey: detailKey(id, userId),
    queryFn: () => customerRequest<ConversationDetail>('GET', `/conversations/${id}`),
    enabled: id !== '',
  })

/** The newest page first; what is shown begins with the oldest. */
export function useMessages(id: string, userId: string) {
  const query = useInfiniteQuery({
    queryKey: consoleKey('messages', id, userId),
    queryFn: ({ pageParam }) =>
      customerRequest<MessagePage>(
        'GET',
        `/conversations/${id}/messages${queryOf({ limit: 100, before_sequence: pageParam })}`,
      ),
    initialPageParam: undefined as number | undefined,
    getNextPageParam: ({ has_more, before_sequence }) => (has_more ? before_sequence : undefined),
    enabled: id !== '',
    structuralSharing: keepRows,
  })
  const pages = query.data?.pages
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
