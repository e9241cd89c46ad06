import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { ConversationDetail } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { consoleKey } from '../shared/requests/catalog.ts'
import { customerRequest } from '../shared/requests/request.ts'

const MEMBERS_EVERY = 30_000

export const useMembers = (userId: string) =>
  useQuery({
    queryKey: consoleKey('members', userId),
    queryFn: () => customerRequest('GET', '/members'),
    refetchInterval: MEMBERS_EVERY,
  }).data?.items ?? none

type Resource = 'channel' | 'quick_reply' | 'field' | 'tag' | 'tag_group'

/** What conversations are worked with; an older answer stays when a newer one fails. */
export const useResourceQuery = <Row extends object>(kind: Resource) =>
  useQuery({
    queryKey: consoleKey('records', 'conversation-resource', kind),
    queryFn: () => customerRequest('GET', `/conversation-resources/${kind}`) as Promise<{ items: Row[] }>,
  })
export const useConversationResource = <Row extends object = ConsoleRecord>(kind: Resource) =>
  useResourceQuery<Row>(kind).data?.items ?? none

const none: never[] = []

export const detailKey = (id: string, userId: string) => consoleKey('conversation', 'detail', id, userId)

export const useConversationDetail = (id: string, userId: string) =>
  useQuery({
    queryKey: detailKey(id, userId),
    queryFn: () => customerRequest('GET', `/conversations/${id}`),
    enabled: id !== '',
  })

/** For work that has waited: the conversation as it is known by now, not as the component was drawn with it. */
export function useDetailNow(drawn: ConversationDetail, userId: string): () => ConversationDetail {
  const queries = useQueryClient()
  return () => queries.getQueryData<ConversationDetail>(detailKey(drawn.conversation.id, userId)) ?? drawn
}
