import { memo } from 'react'
import type { ConsoleMember, ConversationDetail } from '#common/console/conversations.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/index.ts'
import { MessageThread, useMessages } from '../../shared/thread/message-thread.tsx'
import type { Inbox } from '../use-inbox.ts'
import { Composer } from './composer.tsx'
import { TalkHead } from './talk-head.tsx'
import { useControl } from './use-control.ts'

export type TalkProps = { inbox: Inbox; detail: ConversationDetail; members: readonly ConsoleMember[] }

const clock = { hour: '2-digit', minute: '2-digit', hour12: false } as const
const today = new Intl.DateTimeFormat('zh-CN', clock)
const otherDay = new Intl.DateTimeFormat('zh-CN', { month: 'short', day: 'numeric', ...clock })

/** The time of day; what was said on another day says so. */
function timeOfDay(seconds: number | undefined): string {
  if (!seconds) return ''
  const at = new Date(seconds * 1000)
  return (at.toDateString() === new Date().toDateString() ? today : otherDay).format(at)
}

/** In place of a conversation that is being opened; what was said in it is on its way, too. */
export function Opening({ id, userId }: { id: string; userId: string }) {
  useMessages(id, userId)
  return <LoadingFace label="正在加载对话…" />
}

/** The conversation that is open. */
export const Talk = memo(function Talk({ inbox, detail, members }: TalkProps) {
  const { control, takeOver, beManual } = useControl(inbox, detail)
  return (
    <section className="talk" aria-label="对话">
      <TalkHead inbox={inbox} detail={detail} members={members} control={control} />
      <Thread conversation={detail.conversation} userId={inbox.userId} />
      <Composer inbox={inbox} detail={detail} control={control} takeOver={takeOver} beManual={beManual} />
    </section>
  )
})

function Thread({ conversation, userId }: Pick<ConversationDetail, 'conversation'> & { userId: string }) {
  const { id, name } = conversation
  const read = useMessages(id, userId)
  const { messages, pageCount, error, again } = read
  // Whoever reads further up is moved by an answer of the shop's own people, not by every customer's word.
  const byStaff = !['user', 'assistant'].includes(messages.at(-1)?.role ?? '')
  if (pageCount === 0)
    return error ? (
      <FailedFace title="消息没有加载出来" text={error.message} onRetry={again} />
    ) : (
      <LoadingFace label="正在加载对话…" />
    )
  return (
    <MessageThread
      messages={messages}
      conversationId={id}
      customer={name}
      time={timeOfDay}
      follows={pageCount <= 1 && byStaff}
      hasOlder={read.hasOlder}
      loadingOlder={read.loadingOlder}
      onOlder={read.older}
      trouble={error ? { text: error.message, retry: again } : undefined}
    />
  )
}
