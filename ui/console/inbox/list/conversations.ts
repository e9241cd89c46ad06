/*
 * Holds the inbox filter, loads the conversations that match it page by page, and works out which
 * of them have waited too long. A filter's values go into both the cache key and the request, so
 * changing one starts another list. Each page is stamped with its arrival time on the performance
 * clock; useLate compares that stamp with its own clock to advance the waiting times between
 * answers. Totals and counts are taken from the first page and held in a ref, so they outlive a
 * change of list.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import type {
  Conversation,
  ConversationFilter,
  ConversationListPage,
  ResponseReminder,
} from '#common/console/conversations.ts'
import { useGrowingList } from '../../shared/lists/use-paged-list.ts'
import { customerRequest, queryOf } from '../../shared/requests/request.ts'

export type InboxFilter = {
  group: ConversationFilter
  /** A channel or a colleague; at most one of them is set. */
  channel: string
  member: string
  q: string
  /**
   * '' while nothing is chosen, otherwise the value of an option listed below, such as 'yes'. The
   * same holds for the next two fields.
   */
  spoken: string
  withAi: string
  aiStatus: string
}

export const noFilter: InboxFilter = {
  group: 'all',
  channel: '',
  member: '',
  q: '',
  spoken: '',
  withAi: '',
  aiStatus: '',
}

type Group = readonly [id: ConversationFilter, label: string]

export const CONVERSATION_FILTERS: readonly Group[] = [
  ['all', '全部对话'],
  ['ai', 'AI接管'],
  ['waiting', '待介入'],
  ['unassigned', '未分配'],
  ['unreplied', '未回复'],
]
export const MY_CONVERSATION_FILTERS: readonly Group[] = [
  ['mine', '我接待的'],
  ['my_ai', 'AI接管的'],
  ['my_waiting', '待我介入'],
]

/** The filter after a press on a group, a channel or a colleague; search and the other choices are kept. */
export const choose = (part: Partial<Pick<InboxFilter, 'group' | 'channel' | 'member'>>): Partial<InboxFilter> => ({
  group: 'all',
  channel: '',
  member: '',
  aiStatus: '',
  ...part,
})

/**
 * The group alone isn't enough: choose({ member: 'x' }) resets the group to 'all', so without the
 * other two checks the "all" row would be marked together with the colleague.
 */
export const isMarked = (filter: InboxFilter, group: ConversationFilter): boolean =>
  filter.group === group && !filter.channel && !filter.member

type Choice = {
  label: string
  field: 'spoken' | 'withAi' | 'aiStatus'
  options: readonly (readonly [value: string, label: string])[]
}
const spoken: Choice = {
  label: '有无发言',
  field: 'spoken',
  options: [
    ['yes', '有发言'],
    ['no', '无发言'],
  ],
}
const withAi: Choice = {
  label: '有无AI',
  field: 'withAi',
  options: [
    ['yes', '有AI'],
    ['no', '没有AI'],
  ],
}
const aiStatus: Choice = {
  label: 'AI状态',
  field: 'aiStatus',
  options: [
    ['active', '进行中'],
    ['closed', '关闭接待'],
  ],
}
/**
 * The first choice is the same for every group. In the 'ai' group the question whether there is an
 * AI gives way to the state of that AI.
 */
export const choicesFor = ({ group }: InboxFilter): readonly Choice[] => [spoken, group === 'ai' ? aiStatus : withAi]

const PAGE = 100

export function useConversations(userId: string, filter: InboxFilter) {
  const { group, channel, member, spoken, withAi, aiStatus } = filter
  // Trimmed before it enters the key and the request, so "ab" and "ab " share one cached list and
  // typing a space loads nothing new.
  const q = filter.q.trim()
  // Everything that read() sends apart from limit and offset must also be in the key; a filter
  // left out of it would show the rows cached for another choice.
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
      // Must come from performance.now(), as useLate's clock does. This clock isn't moved by a
      // change of the system time, and mixing it with Date.now() would make the difference
      // meaningless.
      return { ...page, received_at: performance.now() }
    },
  })
  // Keeps the counts while another list is loading.
  const last = useRef<Pick<ConversationListPage, 'total' | 'counts'>>({ total: 0, counts: {} })
  // Undefined until a page has arrived. The ref then keeps the numbers of the list shown before,
  // or zero and no counts at the very start.
  const [first] = list.pages
  if (first) last.current = { total: first.total ?? 0, counts: first.counts ?? {} }
  // Spread last, so these numbers win over fields of the same name in the list.
  return { ...list, ...last.current }
}
export type Conversations = ReturnType<typeof useConversations>

const EVERY = 1000

/** Whether a customer has waited too long, by the cloud's verdict or by the time since its answer. */
export const isLate = (reminder: ResponseReminder, receivedAt: number, now: number): boolean =>
  reminder.overdue || reminder.elapsed_seconds + Math.max(0, now - receivedAt) / 1000 >= reminder.threshold_seconds

type Page = { items: readonly Conversation[]; received_at: number }

/** The conversations that have waited too long. Updated every second, without a new answer of the cloud. */
export function useLate(pages: readonly Page[]): ReadonlySet<string> {
  const [clock, setClock] = useState(() => performance.now())
  // Runs again on each tick and each change of the pages. With 50 seconds elapsed on arrival at
  // 1000 ms, a threshold of 60 and the clock at 11000 ms, 50 + 10 reaches 60 and the conversation
  // is late. The clock can be older than a page that has just arrived; isLate counts such a
  // negative difference as zero. If an id occurs twice, a later entry without a reminder removes
  // the mark.
  const { late, waits } = useMemo(() => {
    const late = new Set<string>()
    let waits = false
    for (const { items, received_at } of pages)
      for (const { id, response_reminder } of items)
        if (!response_reminder) late.delete(id)
        else if (isLate(response_reminder, received_at, clock)) late.add(id)
        else waits = true
    return { late, waits }
  }, [pages, clock])

  // The timer runs only while some reminder can still become late. The effect depends on the
  // boolean and not on the clock, so ticks don't restart the interval; once the last waiting
  // conversation is late or gone, the cleanup stops it.
  useEffect(() => {
    if (!waits) return
    const ticker = setInterval(() => setClock(performance.now()), EVERY)
    return () => clearInterval(ticker)
  }, [waits])
  return late
}
