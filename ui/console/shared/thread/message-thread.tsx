/*
 * Loads the messages of a conversation page by page and draws them as a thread. `useMessages`
 * joins the pages into one list, which fits the `messages` of `MessageThread`, as `older` and its
 * flags fit the button for earlier messages. `MessageThread` renders a memoized `Message` for each
 * entry inside `ThreadPlace`, which looks after the scroll position. `bodyOf` chooses the view by
 * message type and passes the conversation id on to pictures and attachments, which load their
 * content with it.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { memo, type ReactNode, useMemo } from 'react'
import type { ConversationMessage } from '#common/console/conversations.ts'
import { Button, classes } from '#ui/kit/parts/index.ts'
import { RichTextView } from '../../rich-text/rich-text-view.tsx'
import { keepRows, readFurther } from '../lists/use-paged-list.ts'
import { consoleKey } from '../requests/catalog.ts'
import { customerRequest, queryOf } from '../requests/request.ts'
import { AttachmentMessage, MessageImage } from './attachments.tsx'
import { ThreadPlace } from './thread-place.tsx'

/** Loads the messages of a conversation, the newest page first. `messages` begins with the oldest. */
export function useMessages(id: string, userId: string) {
  const query = useInfiniteQuery({
    queryKey: consoleKey('messages', id, userId),
    // `pageParam` is undefined for the newest page. Each further page asks for at most 100
    // messages before the cursor that the previous answer gave.
    queryFn: ({ pageParam }) =>
      customerRequest('GET', `/conversations/${id}/messages${queryOf({ limit: 100, before_sequence: pageParam })}`),
    initialPageParam: undefined as number | undefined,
    // Undefined ends the paging: `hasNextPage` turns false, and with it `hasOlder`.
    getNextPageParam: ({ has_more, before_sequence }) => (has_more ? before_sequence : undefined),
    enabled: id !== '',
    structuralSharing: keepRows,
  })
  const pages = query.data?.pages
  // Only the order of the pages is turned round, not the order within them: [5, 6], [3, 4] becomes
  // 3, 4, 5, 6. The copy is needed because `reverse` works in place and would change the cached
  // array.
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
    // If an older page failed, that step is repeated; after another failure the loaded pages are
    // fetched again.
    again: () => (isFetchNextPageError ? older() : void refetch()),
  }
}

export const MESSAGE_STATUS_LABELS: Record<string, string> = {
  queued: '等待发送',
  sending: '发送中',
  sent: '已发送',
  received: '',
  failed: '发送失败',
  unknown: '发送结果待确认',
  cancelled: '已取消',
}

/**
 * Any role besides `user` and `assistant` counts as staff, with a general word if `actor_name` is
 * missing or empty.
 */
const senderOf = ({ role, data = {} }: ConversationMessage, customer: string) =>
  role === 'user' ? customer : role === 'assistant' ? 'AI员工' : data.actor_name || '客服'

type MessageProps = {
  message: ConversationMessage
  /** The customer's name. */
  customer: string
  conversationId: string
  time(seconds: number): string
}

/**
 * An image, file or video without an asset id falls through to the plain `content`, as does a type
 * that isn't handled here.
 */
function bodyOf({ content, data = {} }: ConversationMessage, conversationId: string): ReactNode {
  const { message_type: type, asset_id: assetId } = data
  if (type === 'rich_text')
    return (
      <RichTextView
        html={data.html ?? ''}
        image={(assetId, format) => <MessageImage conversationId={conversationId} assetId={assetId} format={format} />}
      />
    )
  if (type === 'image' && assetId) return <MessageImage conversationId={conversationId} assetId={assetId} />
  if ((type === 'file' || type === 'video') && assetId)
    return (
      <AttachmentMessage
        conversationId={conversationId}
        assetId={assetId}
        kind={type}
        filename={data.filename ?? ''}
        bytes={data.bytes ?? 0}
      />
    )
  return content
}

/**
 * Memoized so that a new page of messages doesn't render the old ones again. This works only while
 * the message objects and the `time` function keep their identity between renders.
 */
const Message = memo(function Message({ message, customer, conversationId, time }: MessageProps) {
  const { role, status, created_at, data = {} } = message
  const isOurs = role !== 'user'
  // A status without a label is shown as it is. The empty label of `received` passes `??` and is
  // dropped later by `filter(Boolean)`, like a missing `data.label`, so no stray separator
  // appears.
  const about = [senderOf(message, customer), MESSAGE_STATUS_LABELS[status] ?? status, time(created_at), data.label]
  const isFailed = status === 'failed'
  return (
    <li className={isOurs ? 'ours' : undefined}>
      <div className={classes('bubble', isOurs && 'ours')}>
        {bodyOf(message, message.conversation_id ?? conversationId)}
      </div>
      <small className={classes('small', isFailed ? 'trouble' : 'quiet')}>{about.filter(Boolean).join('　')}</small>
    </li>
  )
})

type MessageThreadProps = Pick<MessageProps, 'customer' | 'time'> & {
  /** From the oldest to the newest. */
  messages: readonly ConversationMessage[]
  /** The conversation of messages that don't name theirs. */
  conversationId?: string
  label?: string
  /** Scrolls to every new message; otherwise only if the user is at the end. */
  follows?: boolean
  hasOlder: boolean
  loadingOlder: boolean
  onOlder(): void
  /** Why newer or older messages couldn't be loaded. */
  trouble?: { text: string; retry(): void }
}

/** A conversation, with the newest message at the bottom. Another conversation needs another `key`. */
export function MessageThread(props: MessageThreadProps) {
  const { messages, customer, conversationId = '', time, label = '对话内容', follows = false } = props
  const { hasOlder, loadingOlder, onOlder, trouble } = props
  const before = (
    <>
      {hasOlder && (
        <Button variant="ghost" size="sm" busy={loadingOlder} onClick={onOlder}>
          加载更早消息
        </Button>
      )}
      {trouble && (
        <p className="beside small trouble" role="alert">
          {trouble.text}
          <Button variant="link" className="small" onClick={trouble.retry}>
            重试
          </Button>
        </p>
      )}
    </>
  )
  return (
    <ThreadPlace label={label} messages={messages} follows={follows} before={before}>
      {messages.map(message => (
        <Message key={message.id} message={message} customer={customer} conversationId={conversationId} time={time} />
      ))}
    </ThreadPlace>
  )
}
