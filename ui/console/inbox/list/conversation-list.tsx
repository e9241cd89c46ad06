/*
 * Draws the conversation list: a header with search and filters, and below it the rows or a face
 * for loading, failure or emptiness. Data, filter and selection come in as props, and changes go
 * back through callbacks. Rows puts only the part near the visible area into the document. A mouse
 * press goes through useAimedPress, which may open another row than the one now under the pointer,
 * while the keyboard uses the row's own click handler.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { AlarmClock, Hourglass, PanelLeftClose, PanelLeftOpen, Pin } from 'lucide-react'
import { memo, useCallback, useRef } from 'react'
import type { Conversation } from '#common/console/conversations.ts'
import {
  Button,
  EmptyFace,
  FailedFace,
  LoadingFace,
  NativeSelect,
  oneStop,
  SearchInput,
  Tool,
} from '#ui/kit/parts/index.ts'
import { Options } from '../../shared/options.tsx'
import { useAimedPress } from './aimed-press.ts'
import { type Conversations, choicesFor, type InboxFilter, useLate } from './conversations.ts'

/** The height of a row in inbox.css. */
const ROW = 68

type ConversationListProps = {
  list: Conversations
  filter: InboxFilter
  /**
   * Gets only the fields that change, such as { q: '林' }, not a whole filter.
   */
  onFilter(part: Partial<InboxFilter>): void
  /**
   * Separate from selected, which marks the current row: this one hides the unread count.
   */
  selected: string
  /** The conversation that is open beside the list. */
  seen: string | undefined
  onOpen(conversation: Conversation): void
  groupsShown: boolean
  onToggleGroups(): void
}

export function ConversationList(props: ConversationListProps) {
  const { list, filter, onFilter, selected, seen, onOpen, groupsShown, onToggleGroups } = props
  const Toggle = groupsShown ? PanelLeftClose : PanelLeftOpen
  return (
    <section className="list" aria-label="聊天列表">
      <header className="stack">
        <div className="beside">
          <Tool label={groupsShown ? '收起分组' : '显示分组'} onClick={onToggleGroups}>
            <Toggle className="icon" />
          </Tool>
          <h2>聊天列表</h2>
          <span className="quiet">{list.total}</span>
        </div>
        <SearchInput
          aria-label="搜索对话"
          placeholder="搜索顾客"
          maxLength={100}
          value={filter.q}
          onChange={event => onFilter({ q: event.target.value })}
        />
        <div className="beside">
          {choicesFor(filter).map(({ label, field, options }) => (
            <NativeSelect
              key={field}
              aria-label={label}
              value={filter[field]}
              onChange={event => onFilter({ [field]: event.target.value })}
            >
              <Options first={label} options={options} />
            </NativeSelect>
          ))}
        </div>
      </header>
      {list.loading ? (
        <LoadingFace label="正在加载对话…" />
      ) : list.failure ? (
        <FailedFace title="对话没有加载出来" text={list.failure} onRetry={list.retry} />
      ) : list.rows.length === 0 ? (
        <EmptyFace title="暂无聊天记录" text="开始新的对话，探索更多可能" />
      ) : (
        // Another filter is another list: it starts at the top.
        <Rows key={JSON.stringify(filter)} list={list} selected={selected} seen={seen} onOpen={onOpen} />
      )}
    </section>
  )
}

/** Virtual scrolling: a shop may have a thousand open conversations. */
function Rows({ list, selected, seen, onOpen }: Pick<ConversationListProps, 'list' | 'selected' | 'seen' | 'onOpen'>) {
  const { rows, pages, hasMore, loadingMore, moreFailed, more } = list
  const late = useLate(pages)
  const scroller = useRef<HTMLDivElement>(null)
  // Works out from the scroll position which rows to draw, plus six beyond each edge, so the
  // number of elements stays small however long the list is.
  const drawn = useVirtualizer({
    count: rows.length,
    // Read through a function, because the ref is still null during the first render.
    getScrollElement: () => scroller.current,
    // No row is measured afterwards, so this estimate is final and the rows must really have this
    // height. Row 10 starts at 10 × 68 = 680, and useAimedPress relies on the same number: a
    // pointer 700 pixels below the list's top gives floor(700 / 68) = 10.
    estimateSize: () => ROW,
    // Memoised: another function would measure all rows again.
    getItemKey: useCallback((at: number) => rows[at]?.id ?? at, [rows]),
    overscan: 6,
  })
  // The ul and not the scroller: its top edge moves up as the user scrolls, so the pointer's
  // distance from it gives the place without adding scrollTop.
  const places = useRef<HTMLUListElement>(null)
  // Takes all rows and not just the drawn ones, because places are counted from the start of the
  // list.
  const aimed = useAimedPress({ rows, height: ROW, list: places, onPress: onOpen })
  // One ref callback for two uses: it keeps the element for useAimedPress and passes it to
  // oneStop, whose result goes back to React. Memoised, because React detaches and attaches again
  // a ref callback that changes between renders.
  const listed = useCallback((element: HTMLUListElement | null) => {
    places.current = element
    return oneStop(element)
  }, [])
  // The handlers for press, release and click run in the capture phase on the scroller, so they
  // come before a row's onClick and can stop it.
  return (
    <div ref={scroller} className="rows scrolls" {...aimed}>
      <ul ref={listed} style={{ height: drawn.getTotalSize() }}>
        {drawn.getVirtualItems().map(({ index, key, start }) => {
          // An index past the end of rows gives undefined, and then nothing is drawn for it.
          const conversation = rows[index]
          // Only part of the list is in the document, so aria-setsize and aria-posinset tell the
          // full length and the true place. useAimedPress finds the button to focus by data-row.
          return (
            conversation && (
              <li
                key={key}
                data-row={conversation.id}
                aria-setsize={rows.length}
                aria-posinset={index + 1}
                style={{ top: start }}
              >
                <ConversationRow
                  conversation={conversation}
                  open={conversation.id === selected}
                  seen={conversation.id === seen}
                  late={late.has(conversation.id)}
                  onOpen={onOpen}
                />
              </li>
            )
          )
        })}
      </ul>
      {moreFailed && (
        <p className="small trouble" role="alert">
          {moreFailed}
        </p>
      )}
      {hasMore && (
        <Button variant="ghost" size="sm" busy={loadingMore} onClick={() => void more()}>
          {loadingMore ? '加载中…' : '加载更多'}
        </Button>
      )}
    </div>
  )
}

/**
 * Spreading splits by code points, so '🥐店' gives '🥐' and not half of a surrogate pair. A missing
 * or empty name gives an empty string.
 */
export const letterOf = (name: string | undefined): string => [...(name ?? '')][0] ?? ''

type ConversationRowProps = {
  conversation: Conversation
  open: boolean
  /** The conversation is open, so its unread count is hidden. */
  seen: boolean
  /**
   * Worked out for the whole list by useLate, so a row needs no clock of its own.
   */
  late: boolean
  onOpen(conversation: Conversation): void
}

/**
 * Scrolling renders Rows again, but memo skips a row whose props are all the same. That needs a
 * stable onOpen: a new function at each render would draw every visible row again.
 */
export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { conversation, open, seen, late, onOpen } = props
  const { name, data, response_reminder } = conversation
  // The phase picks only the icon and its label; whether they appear is up to late.
  const isFirst = response_reminder?.phase === 'first'
  const Late = isFirst ? AlarmClock : Hourglass
  const lateLabel = isFirst ? '首次响应超时' : '回复超时'
  // After a mouse press that useAimedPress has settled, the click is stopped before it gets here,
  // so the row isn't opened twice. Boolean around the unread count matters: a bare 0 before &&
  // would be printed as text.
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
