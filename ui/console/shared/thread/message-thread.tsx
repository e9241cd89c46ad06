import { memo, type ReactNode } from 'react'
import type { ConversationMessage } from '#common/console/conversations.ts'
import { Button, classes } from '#ui/kit/parts/index.ts'
import { RichTextView } from '../../rich-text/rich-text-view.tsx'
import { AttachmentMessage } from './attachment-message.tsx'
import { MessageImage } from './message-image.tsx'
import { ThreadPlace } from './thread-place.tsx'

export const MESSAGE_STATUS_LABELS: Record<string, string> = {
  queued: '等待发送',
  sending: '发送中',
  sent: '已发送',
  received: '',
  failed: '发送失败',
  unknown: '发送结果待确认',
  cancelled: '已取消',
}

const senderOf = ({ role, data = {} }: ConversationMessage, customer: string) =>
  role === 'user' ? customer : role === 'assistant' ? 'AI员工' : data.actor_name || '客服'

type MessageProps = {
  message: ConversationMessage
  /** The customer's name. */
  customer: string
  conversationId: string
  time(seconds: number): string
}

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

const Message = memo(function Message({ message, customer, conversationId, time }: MessageProps) {
  const { role, status, created_at, data = {} } = message
  const isOurs = role !== 'user'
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

export type MessageThreadProps = Pick<MessageProps, 'customer' | 'time'> & {
  /** In the order in which they were said. */
  messages: readonly ConversationMessage[]
  /** Where they were said, unless they say so themselves. */
  conversationId?: string
  label?: string
  /** Whether the newest message is always brought into sight; otherwise only for those who read the end. */
  follows?: boolean
  hasOlder: boolean
  loadingOlder: boolean
  onOlder(): void
  /** Why newer or older messages didn't come. */
  trouble?: { text: string; retry(): void }
}

/** What was said, newest below. Another conversation needs another `key`. */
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
