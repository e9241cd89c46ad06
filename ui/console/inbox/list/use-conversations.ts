/*
 * Loads the conversations for a user and a filter in pages of 100, and returns the growing list
 * together with its total and counts. Each page is stamped on arrival, so that waiting times can
 * be carried forward from that moment.
 */
import { useRef } from 'react'
import type { Conversation, ConversationListPage } from '#common/console/conversations.ts'
import { useGrowingList } from '../../shared/lists/use-paged-list.ts'
import { customerRequest, queryOf } from '../../shared/requests/request.ts'
import type { InboxFilter } from './filters.ts'

const PAGE = 100

export function useConversations(userId: string, filter: InboxFilter) {
  const { group, channel, member, spoken, withAi, aiStatus } = filter
  // The key and the request both use the trimmed text, so surrounding spaces don't start another
  // list.
  const q = filter.q.trim()
  const list = useGrowingList<Conversation, ConversationListPage & { received_at: number }>({
    key: ['conversation', 'list', userId, group, channel, member, q, spoken, withAi, aiStatus],
    size: PAGE,
    async read(offset) {
      const page = await customerRequest(
        'GET',
        `/conversations${queryOf({
          filter: group,
          limit: PAGE,
          offset,
          channel_id: channel,
          member_id: member,
          q,
          spoken,
          with_ai: withAi,
          ai_status: aiStatus,
        })}`,
      )
      // On the performance clock; whoever compares with it must read the same clock.
      return { ...page, received_at: performance.now() }
    },
  })
  // The numbers stay while another list is on its way.
  const last = useRef<Pick<ConversationListPage, 'total' | 'counts'>>({ total: 0, counts: {} })
  const [first] = list.pages
  // Missing numbers in an answer become 0 and {}, so callers needn't check for them. Only the
  // first page is read; later pages don't alter the numbers.
  if (first) last.current = { total: first.total ?? 0, counts: first.counts ?? {} }
  return { ...list, ...last.current }
}
export type Conversations = ReturnType<typeof useConversations>
