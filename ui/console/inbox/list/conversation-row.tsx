/*
 * Draws one conversation as a button and hands the whole conversation back through onOpen when
 * pressed. Lateness and reading are decided by the parent: `late` switches the warning icon on,
 * and `seen` hides the unread count even while the data still carries one. Because the row is
 * memoised, it is drawn again only when a prop changes identity, so a stable onOpen keeps long
 * lists cheap.
 */
import { AlarmClock, Hourglass, Pin } from 'lucide-react'
import { memo } from 'react'
import type { Conversation } from '#common/console/conversations.ts'

/**
 * Spreading splits by code point, so a name starting with an emoji yields the whole emoji and not
 * half a surrogate pair. An empty or undefined name gives ''.
 */
export const letterOf = (name: string | undefined): string => [...(name ?? '')][0] ?? ''

type ConversationRowProps = {
  conversation: Conversation
  open: boolean
  /** What is new in it is being read. */
  seen: boolean
  late: boolean
  onOpen(conversation: Conversation): void
}

export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { conversation, open, seen, late, onOpen } = props
  const { name, data, response_reminder } = conversation
  // A missing reminder or another phase falls to the hourglass; that matters only when `late` is
  // set.
  const isFirst = response_reminder?.phase === 'first'
  const Late = isFirst ? AlarmClock : Hourglass
  const lateLabel = isFirst ? '首次响应超时' : '回复超时'
  return (
    <button type="button" className="row" aria-current={open || undefined} onClick={() => onOpen(conversation)}>
      <span className="avatar" aria-hidden="true">
        {letterOf(name)}
      </span>
      <span className="words">
        <span className="beside">
          <b className="cut" title={name}>
            {name}
          </b>
          {data.pinned && <Pin className="icon" role="img" aria-label="已置顶" />}
        </span>
        <span className="cut last" title={data.last_message}>
          {data.last_message}
        </span>
      </span>
      {late && (
        <span className="late" role="img" aria-label={lateLabel} title={lateLabel}>
          <Late className="icon" aria-hidden="true" />
        </span>
      )}
      {Boolean(data.unread_count) && !seen && <span className="count">{data.unread_count}</span>}
    </button>
  )
})
