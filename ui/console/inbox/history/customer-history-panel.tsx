import './history.css'
import { useInfiniteQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useMemo } from 'react'
import type { HistoryPage } from '#common/console/conversations.ts'
import { FailedFace, LoadingFace, Tool } from '#ui/kit/parts/index.ts'
import { consoleKey } from '../../shared/catalog.ts'
import { ConsoleEmptyState } from '../../shared/record-table.tsx'
import { customerRequest, queryOf } from '../../shared/request.ts'
import { MessageThread } from '../../shared/thread/message-thread.tsx'
import { timeText } from '../../shared/times.ts'

type Cursor = { conversation_id?: string; before_id?: string }

/** Where older messages begin: in the same conversation, or in the one before. */
export function olderThan({ conversation_id, before_id, previous_conversation_id }: HistoryPage): Cursor | undefined {
  if (conversation_id && before_id) return { conversation_id, before_id }
  return previous_conversation_id ? { conversation_id: previous_conversation_id } : undefined
}

/** The oldest first, each message once: the first place that it has counts. */
export function messagesOf(pages: readonly HistoryPage[]) {
  const seen = new Set<string>()
  return [...pages]
    .reverse()
    .flatMap(({ items }) => items)
    .filter(({ id }) => !seen.has(id) && seen.add(id))
}

export type CustomerHistoryPanelProps = { customerId: string; name: string; onClose(): void }

/** All that a customer and the shop have said to each other. Another customer needs another `key`. */
export function CustomerHistoryPanel({ customerId, name, onClose }: CustomerHistoryPanelProps) {
  const query = useInfiniteQuery({
    queryKey: consoleKey('records', 'customer-history', customerId),
    queryFn: ({ pageParam }) =>
      customerRequest<HistoryPage>(
        'GET',
        `/customers/${customerId}/history${queryOf({
          limit: 100,
          conversation_id: pageParam.conversation_id,
          before_id: pageParam.before_id,
        })}`,
      ),
    initialPageParam: {} as Cursor,
    getNextPageParam: olderThan,
    retry: false,
  })
  const { data, error } = query
  const messages = useMemo(() => messagesOf(data?.pages ?? []), [data])
  const again = () => void (query.isFetchNextPageError ? query.fetchNextPage() : query.refetch())
  return (
    <section className="customer-history" aria-label="顾客对话记录">
      <header className="beside">
        <h2>对话记录</h2>
        <span className="push" />
        <Tool label="关闭对话记录" onClick={onClose}>
          <X className="icon" />
        </Tool>
      </header>
      {!data && error ? (
        <FailedFace title="对话记录没有加载出来" text={error.message} onRetry={again} />
      ) : !data ? (
        <LoadingFace label="正在加载对话记录…" />
      ) : messages.length === 0 ? (
        <ConsoleEmptyState text="暂无对话记录" />
      ) : (
        <MessageThread
          messages={messages}
          customer={name}
          time={timeText}
          label="对话记录"
          hasOlder={query.hasNextPage}
          loadingOlder={query.isFetchingNextPage}
          onOlder={() => void query.fetchNextPage()}
          trouble={error ? { text: error.message, retry: again } : undefined}
        />
      )}
    </section>
  )
}
