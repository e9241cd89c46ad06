/*
 * Puts the inbox together from up to four columns: the groups, the list, the conversation and its
 * customer. The filter and the selected id live here; the list follows the filter, and the detail
 * follows the id. Pressing a row marks it at once, but the conversation opens only when its turn
 * comes in the inbox's queue of writes, after an unread one has been marked as read. Until then
 * the previous composer is gone, so nothing more can be typed into the wrong conversation.
 */
import './inbox.css'
import { useQueryClient } from '@tanstack/react-query'
import { memo, useCallback, useMemo, useRef, useState } from 'react'
import type {
  ConsoleMember,
  Conversation,
  ConversationDetail,
  ConversationListPage,
} from '#common/console/conversations.ts'
import type { CustomerFieldDefinition, CustomerTag } from '#common/console/customers.ts'
import { EmptyFace, FailedFace } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import {
  CopyCustomerIdButton,
  CustomerFieldEditor,
  CustomerIdentity,
  CustomerImpression,
  CustomerTagEditor,
  DouyinVirtualNumbers,
} from '../customers/index.ts'
import { consoleKey } from '../shared/requests/catalog.ts'
import { customerRequest, isUnclear } from '../shared/requests/request.ts'
import { ConversationList } from './list/conversation-list.tsx'
import {
  CONVERSATION_FILTERS,
  choose,
  type InboxFilter,
  isMarked,
  MY_CONVERSATION_FILTERS,
  noFilter,
  useConversations,
} from './list/conversations.ts'
import { Opening, Talk } from './talk/talk.tsx'
import { useConversationDetail, useConversationResource, useInbox, useMembers } from './use-inbox.ts'

/** Below this width inbox.css hides the groups, unless the user has opened them. */
const NARROW = 1060

/**
 * Watches the inbox's own width, not the window's: 1059 pixels are narrow, 1060 are not. The
 * returned callback has to be set as the ref of the element to measure.
 */
function useNarrow() {
  const [narrow, setNarrow] = useState(false)
  // Must stay the same function between renders, or React would detach and attach the observer
  // each time.
  const watch = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const look = () => setNarrow(element.clientWidth < NARROW)
    const watcher = new ResizeObserver(look)
    watcher.observe(element)
    // Measures right away instead of waiting for the observer's first report.
    look()
    // React calls this when the element goes away, which ends the observation.
    return () => watcher.disconnect()
  }, [])
  return { narrow, watch }
}

/** All conversations of the shop. Another account remounts the inbox. */
export function ConversationInbox() {
  // Without a user the id is empty, which counts as an account of its own. The key discards the
  // filter, the selection and any open conversation when the account changes, so nothing of one
  // user remains for the next.
  const userId = useSession().user?.id ?? ''
  return <InboxOf key={userId} userId={userId} />
}

function InboxOf({ userId }: { userId: string }) {
  const inbox = useInbox(userId)
  const [filter, setFilter] = useState<InboxFilter>(noFilter)
  const [selected, setSelected] = useState('')
  // True from pressing another row until its conversation may open.
  const [opening, setOpening] = useState(false)
  // Null as long as the user hasn't decided; then the width does. After the first press on the
  // toggle the choice holds at any width.
  const [wanted, setWanted] = useState<boolean | null>(null)
  const { narrow, watch } = useNarrow()
  // Whether the groups can be seen now, which is what the toggle reverses. In a narrow inbox
  // without a choice this is false, although the column is rendered and merely hidden by the
  // styles.
  const groupsShown = wanted ?? !narrow

  const members = useMembers(userId)
  // The user is left out of the colleagues. The memo keeps the array the same between renders, so
  // that the memoized groups column isn't drawn again for nothing.
  const colleagues = useMemo(() => members.filter(({ user_id }) => user_id !== userId), [members, userId])
  const channels = useConversationResource<{ id: string; name: string }>('channel')
  const list = useConversations(userId, filter)
  // The id is held back while a conversation is opening, so its detail is requested after the read
  // mark and not before it.
  const detail = useConversationDetail(opening ? '' : selected, userId)
  // Merges a part into the current filter. The updater form needs no dependency, so the callback
  // never changes and the memoized column can rely on it.
  const change = useCallback((part: Partial<InboxFilter>) => setFilter(current => ({ ...current, ...part })), [])

  const { inTurn, refresh } = inbox
  const mounted = useShown()
  // The row that was pressed last. It is a ref because a waiting task must see the newest press,
  // not the one from the render in which it was created.
  const pressed = useRef<Conversation>(undefined)
  /**
   * Marks the row at once and closes the previous conversation's composer. The conversation itself opens after the
   * running write; if several rows are pressed meanwhile, only the last one opens.
   */
  const open = useCallback(
    (conversation: Conversation) => {
      const { id, version, data } = conversation
      // Pressing the same row again while it is opening would only queue the same work twice.
      if (opening && id === selected) return
      pressed.current = conversation
      setSelected(id)
      // Pressing the conversation that is already open leaves its composer alone. If another one
      // is still opening, the flag stays set until the last pressed row has had its turn.
      setOpening(already => already || id !== selected)
      void inTurn(async () => {
        // Press A and then B while a write is running: A's task finds B in the ref and ends
        // without marking A as read; B's task goes on.
        if (!mounted.current || pressed.current !== conversation) return
        // A conversation without unread messages needs no write and opens as soon as its turn
        // comes.
        if (data.unread_count) {
          const read = { action: 'read', expected_version: version } as const
          // A conversation opens even if it couldn't be marked as read.
          await customerRequest('PUT', `/conversations/${id}/control`, read).catch(() => {})
          // Runs after a failed write too, so the row gets its current state either way.
          refresh()
        }
        // Checked again because another row may have been pressed during the request. That row's
        // own task then ends the opening.
        if (pressed.current === conversation) setOpening(false)
      })
    },
    [inTurn, refresh, mounted, opening, selected],
  )

  // A lost answer doesn't mean that the conversation is gone: the composer stays, with everything in it.
  const isLost = detail.error !== null && (!detail.data || !isUnclear('with time-out', detail.error))
  // Undefined while nothing is selected, while the detail is loading and when it is lost. After an
  // unclear error the last detail that arrived is still used.
  const shown = selected && !isLost ? detail.data : undefined
  // The keys remount the conversation and the customer column for each conversation, so a draft or
  // a half-edited field can't pass to the next one. The two are siblings, hence the prefix that
  // keeps their keys distinct. The groups column is left out only when the user has closed it; in
  // automatic mode the styles decide.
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

/**
 * The counts belong to the conversation groups; colleagues and channels are listed without a
 * number.
 */
type GroupsColumnProps = {
  filter: InboxFilter
  counts: ConversationListPage['counts']
  colleagues: readonly ConsoleMember[]
  channels: readonly { id: string; name: string }[]
  onChoose(part: Partial<InboxFilter>): void
}

/** The groups, colleagues and channels that the list can be narrowed to. */
const GroupsColumn = memo(function GroupsColumn(props: GroupsColumnProps) {
  const { filter, counts, colleagues, channels, onChoose } = props
  // Draws one entry, whose part is what a press merges into the filter. Without a count the number
  // is left out, while a count of 0 is shown.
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
  // Colleagues are chosen by the member's id, not by the user_id that took the user out of the
  // list. A group missing from the counts shows 0.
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

type CustomerColumnProps = {
  detail: ConversationDetail
  /** Fetches the conversation again. */
  onSaved(): unknown
}

/** The customer's identity, fields and tags. */
const CustomerColumn = memo(function CustomerColumn({ detail, onSaved }: CustomerColumnProps) {
  const { conversation, customer, channel } = detail
  const queries = useQueryClient()
  const definitions = useConversationResource<CustomerFieldDefinition>('field')
  const tags = useConversationResource<CustomerTag>('tag')
  const groups = useConversationResource<{ id: string; name: string }>('tag_group')
  // Makes the save handler for an editor: it invalidates one more group of queries, then fetches
  // the conversation again. Fields name the conversation list and tags the customer records, since
  // those show the changed values too. The handler returns the second fetch and doesn't wait for
  // the first.
  const savedBeside =
    (...group: string[]) =>
    () => {
      void queries.invalidateQueries({ queryKey: consoleKey(...group) })
      return onSaved()
    }
  // Both editors get the same conversation and customer, so that their changes concern the same
  // record.
  const widget = { conversationId: conversation.id, customer }
  return (
    <aside className="customer scrolls" aria-label="顾客信息">
      <h2>顾客信息</h2>
      <CustomerIdentity customer={customer}>
        <CopyCustomerIdButton id={customer.id} />
      </CustomerIdentity>
      <DouyinVirtualNumbers customer={customer} />
      <div className="known">
        <dl className="customer-facts">
          <div>
            <dt>接入渠道</dt>
            <dd className="phrases">{channel.name}</dd>
          </div>
          <div>
            <dt>是否客资</dt>
            <dd>{customer.data.is_lead ? '是' : '否'}</dd>
          </div>
        </dl>
        <CustomerFieldEditor {...widget} definitions={definitions} onSaved={savedBeside('conversation', 'list')} />
      </div>
      <CustomerImpression customer={customer} showEmpty />
      <section className="stack">
        <h3>标签</h3>
        <CustomerTagEditor {...widget} tags={tags} groups={groups} onSaved={savedBeside('records', 'customers')} />
      </section>
    </aside>
  )
})
