/*
 * Draws the navigation column of groups, the user's own groups, colleagues and channels, all
 * through one row helper. The current filter decides which row is marked, and a press sends the
 * change built by choose() to onChoose; the column keeps no state itself.
 */
import { memo } from 'react'
import type { ConsoleMember, ConversationListPage } from '#common/console/conversations.ts'
import { CONVERSATION_FILTERS, choose, type InboxFilter, isMarked, MY_CONVERSATION_FILTERS } from './filters.ts'

export type GroupsColumnProps = {
  filter: InboxFilter
  counts: ConversationListPage['counts']
  colleagues: readonly ConsoleMember[]
  channels: readonly { id: string; name: string }[]
  onChoose(part: Partial<InboxFilter>): void
}

/** Whose conversations the list shows. */
export const GroupsColumn = memo(function GroupsColumn(props: GroupsColumnProps) {
  const { filter, counts, colleagues, channels, onChoose } = props
  // `count` is compared with undefined and not tested for truth, so a group with 0 conversations
  // still shows its 0, while colleagues and channels, which pass no count, show none.
  const row = (key: string, label: string, marked: boolean, part: Partial<InboxFilter>, count?: number) => (
    <button
      key={key}
      type="button"
      className="row"
      title={label}
      aria-current={marked || undefined}
      onClick={() => onChoose(part)}
    >
      <span className="cut">{label}</span>
      {count !== undefined && <span className="push small quiet">{count}</span>}
    </button>
  )
  // The general groups need isMarked because 'all' is also the group while a colleague or channel
  // is chosen. The user's own groups can compare the group alone, since choose() never leaves one
  // of them set beside a colleague or channel.
  return (
    <nav className="groups scrolls" aria-label="对话分组">
      <h2>对话</h2>
      {CONVERSATION_FILTERS.map(([id, label]) =>
        row(id, label, isMarked(filter, id), choose({ group: id }), counts[id] ?? 0),
      )}
      <h2>我的</h2>
      {MY_CONVERSATION_FILTERS.map(([id, label]) =>
        row(id, label, filter.group === id, choose({ group: id }), counts[id] ?? 0),
      )}
      <h2>同事对话</h2>
      {colleagues.map(({ id, name }) => row(id, name, filter.member === id, choose({ member: id })))}
      <h2>接入渠道</h2>
      {channels.map(({ id, name }) => row(id, name, filter.channel === id, choose({ channel: id })))}
    </nav>
  )
})
