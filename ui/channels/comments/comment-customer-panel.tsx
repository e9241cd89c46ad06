/*
 * Shows who wrote a comment and, if there is a conversation, the messages exchanged with them.
 * `CommentCustomerPanel` loads the customer first; its `conversation_id` decides whether `Talk` is
 * mounted, which then loads the messages by itself. So a failure in the chat leaves the customer
 * card on show.
 */
import { useQuery } from '@tanstack/react-query'
import type { CommentCustomer } from '#common/channels/comments.ts'
import { ConsoleEmptyState } from '#ui/console/shared/lists/record-table.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { MessageThread, useMessages } from '#ui/console/shared/thread/message-thread.tsx'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/index.ts'

/** A commenter's customer data and chat history. */
export function CommentCustomerPanel({ id }: { id: string }) {
  const { data, error, refetch } = useQuery({
    queryKey: consoleKey('comments', 'customer', id),
    queryFn: () => customerRequest('GET', `/comments/${id}/customer`),
    retry: false,
  })
  // Data is checked before the error, so what has been loaded stays visible if a later request
  // fails.
  if (!data) {
    if (!error) return <LoadingFace label="正在加载顾客资料…" />
    return <FailedFace title="顾客资料没有加载出来" text={error.message} onRetry={() => void refetch()} />
  }
  return (
    <div className="commenter">
      <Card {...data} />
      <section className="talk" aria-label="聊天记录">
        <h3>聊天记录</h3>
        {data.conversation_id ? (
          <Talk conversationId={data.conversation_id} name={data.name} />
        ) : (
          <ConsoleEmptyState text="暂无可查看的聊天记录" />
        )}
      </section>
    </div>
  )
}

function Card({ name, customer }: CommentCustomer) {
  // `customer` can be absent, in which case the card shows a note instead of the lines. The
  // defaults let the lines be built all the same.
  const { is_lead, phone, wechat, tags = [], fields = {} } = customer?.data ?? {}
  // `||` also passes over empty texts: an empty `phone` falls back to `fields.phone`, and if that
  // is missing too, the line shows a dash.
  const lines = [
    ['客资', is_lead ? '是' : '否'],
    ['电话', phone || fields.phone],
    ['微信', wechat || fields.wechat],
    ['备注名', fields.remark_name],
    ['描述', fields.description],
    ['标签', tags.join('、')],
  ]
  return (
    <aside className="stack">
      <h3>{name}</h3>
      {customer ? (
        lines.map(([label, value]) => <p key={label}>{`${label}：${value || '—'}`}</p>)
      ) : (
        <p className="quiet">当前权限无法查看顾客资料。</p>
      )}
    </aside>
  )
}

function Talk({ conversationId, name }: { conversationId: string; name: string }) {
  const read = useMessages(conversationId, 'comment-customer')
  const { messages, pageCount, error, again } = read
  // Only a failure before the first page takes up the whole area. Later ones go to the thread as
  // `trouble`, with a retry, and the messages already loaded remain.
  if (pageCount === 0) {
    if (!error) return <LoadingFace label="正在加载聊天记录…" />
    return <FailedFace title="聊天记录没有加载出来" text={error.message} onRetry={again} />
  }
  return (
    <MessageThread
      messages={messages}
      conversationId={conversationId}
      customer={name}
      time={formatLocalDateTime}
      label="聊天记录"
      hasOlder={read.hasOlder}
      loadingOlder={read.loadingOlder}
      onOlder={read.older}
      trouble={error ? { text: error.message, retry: again } : undefined}
    />
  )
}
