import './inbox.css'
import { useCallback, useMemo, useRef, useState } from 'react'
import type { Conversation } from '#common/console/conversations.ts'
import { EmptyFace, FailedFace } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { customerRequest, isUnclear } from '../shared/requests/request.ts'
import { CustomerColumn } from './customer-column.tsx'
import { ConversationList } from './list/conversation-list.tsx'
import { type InboxFilter, noFilter } from './list/filters.ts'
import { GroupsColumn } from './list/groups-column.tsx'
import { useConversations } from './list/use-conversations.ts'
import { useConversationDetail, useConversationResource, useMembers } from './queries.ts'
import { Opening, Talk } from './talk/talk.tsx'
import { useInbox } from './use-inbox.ts'

/** Below this width the groups make room, unless the user wants them; inbox.css does it. */
const NARROW = 1060

function useNarrow() {
  const [narrow, setNarrow] = useState(false)
  const watch = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const look = () => setNarrow(element.clientWidth < NARROW)
    const watcher = new ResizeObserver(look)
    watcher.observe(element)
    look()
    return () => watcher.disconnect()
  }, [])
  return { narrow, watch }
}

/** All conversations of the shop. It begins anew with every account. */
export function ConversationInbox() {
  const userId = useSession().user?.id ?? ''
  return <InboxOf key={userId} userId={userId} />
}

function InboxOf({ userId }: { userId: string }) {
  const inbox = useInbox(userId)
  const [filter, setFilter] = useState<InboxFilter>(noFilter)
  const [selected, setSelected] = useState('')
  const [opening, setOpening] = useState(false)
  const [wanted, setWanted] = useState<boolean | null>(null)
  const { narrow, watch } = useNarrow()
  const groupsShown = wanted ?? !narrow

  const members = useMembers(userId)
  const colleagues = useMemo(() => members.filter(({ user_id }) => user_id !== userId), [members, userId])
  const channels = useConversationResource<{ id: string; name: string }>('channel')
  const list = useConversations(userId, filter)
  const detail = useConversationDetail(opening ? '' : selected, userId)
  const change = useCallback((part: Partial<InboxFilter>) => setFilter(current => ({ ...current, ...part })), [])

  const { inTurn, refresh } = inbox
  const mounted = useShown()
  const pressed = useRef<Conversation>(undefined)
  /**
   * The row is the chosen one at once, and nothing of the conversation before stays to be written in. It opens after the
   * running write; of several rows pressed meanwhile, the last one does.
   */
  const open = useCallback(
    (conversation: Conversation) => {
      const { id, version, data } = conversation
      if (opening && id === selected) return
      pressed.current = conversation
      setSelected(id)
      setOpening(already => already || id !== selected)
      void inTurn(async () => {
        if (!mounted.current || pressed.current !== conversation) return
        if (data.unread_count) {
          const read = { action: 'read', expected_version: version } as const
          // Opening doesn't depend on it.
          await customerRequest('PUT', `/conversations/${id}/control`, read).catch(() => {})
          refresh()
        }
        if (pressed.current === conversation) setOpening(false)
      })
    },
    [inTurn, refresh, mounted, opening, selected],
  )

  // An answer that was lost says nothing about the conversation: its composer stays, with all that is in it.
  const isLost = detail.error !== null && (!detail.data || !isUnclear('with time-out', detail.error))
  const shown = selected && !isLost ? detail.data : undefined
  return (
    <div
      ref={watch}
      className="inbox"
      data-busy={inbox.busy || undefined}
      data-groups={wanted === null ? 'auto' : wanted ? 'shown' : undefined}
    >
      {wanted !== false && (
        <GroupsColumn
          filter={filter}
          counts={list.counts}
          colleagues={colleagues}
          channels={channels}
          onChoose={change}
        />
      )}
      <ConversationList
        list={list}
        filter={filter}
        onFilter={change}
        selected={selected}
        seen={shown?.conversation.id}
        onOpen={open}
        groupsShown={groupsShown}
        onToggleGroups={() => setWanted(!groupsShown)}
      />
      {shown ? (
        <Talk key={shown.conversation.id} inbox={inbox} detail={shown} members={members} />
      ) : (
        <section className="talk">
          {!selected ? (
            <EmptyFace title="未选择对话" text="请从左侧列表选择一个对话" />
          ) : isLost ? (
            <FailedFace title="对话没有打开" text={detail.error?.message} onRetry={() => void detail.refetch()} />
          ) : (
            <Opening id={selected} userId={userId} />
          )}
        </section>
      )}
      {shown && <CustomerColumn key={`customer:${shown.conversation.id}`} detail={shown} onSaved={detail.refetch} />}
    </div>
  )
}
