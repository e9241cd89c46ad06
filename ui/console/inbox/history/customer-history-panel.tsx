/*
 * Shows a customer's messages across conversations as one thread, fetched in pages of up to 100
 * from the newest back to the oldest. The first request has an empty cursor, olderThan derives the
 * next one from the page before, and messagesOf joins the pages with the oldest message first. A
 * failure before the first page takes the whole panel; a later one is shown inside the thread,
 * beside the messages already there.
 */
import './history.css'
import { useInfiniteQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useMemo } from 'react'
import { FailedFace, LoadingFace, Tool } from '#ui/kit/parts/index.ts'
import { ConsoleEmptyState } from '../../shared/lists/record-table.tsx'
import { keepRows, readFurther } from '../../shared/lists/use-paged-list.ts'
import { consoleKey } from '../../shared/requests/catalog.ts'
import { customerRequest, queryOf } from '../../shared/requests/request.ts'
import { MessageThread } from '../../shared/thread/message-thread.tsx'
import { timeText } from '../../shared/times.ts'
import { type Cursor, messagesOf, olderThan } from './pages.ts'

export type CustomerHistoryPanelProps = { customerId: string; name: string; onClose(): void }

/** All that a customer and the shop have said to each other. Another customer needs another `key`. */
export function CustomerHistoryPanel({ customerId, name, onClose }: CustomerHistoryPanelProps) {
  // With retry off, a failure is shown at once and the next attempt is left to the user. The
  // customer's id is part of the key, so the pages of two customers are cached apart.
  const query = useInfiniteQuery({
    queryKey: consoleKey('records', 'customer-history', customerId),
    queryFn: ({ pageParam }) =>
      customerRequest(
        'GET',
        `/customers/${customerId}/history${queryOf({
          limit: 100,
          conversation_id: pageParam.conversation_id,
          before_id: pageParam.before_id,
        })}`,
      ),
    initialPageParam: {} as Cursor,
    getNextPageParam: olderThan,
    structuralSharing: keepRows,
    retry: false,
  })
  // Both can be set at once: when a further page fails, the pages loaded before it stay in data.
  const { data, error } = query
  // Rebuilt only when data changes, so a render for a fetching flag hands MessageThread the same
  // array.
  const messages = useMemo(() => messagesOf(data?.pages ?? []), [data])
  const older = () => void readFurther(query)
  // With three pages loaded and the fourth failed, older goes on from the third, whereas refetch
  // would read the loaded pages again from the first.
  const again = () => (query.isFetchNextPageError ? older() : void query.refetch())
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
          onOlder={older}
          trouble={error ? { text: error.message, retry: again } : undefined}
        />
      )}
    </section>
  )
}
