/*
 * Puts together the open conversation: a bar of actions on top, the messages, and the composer
 * below. `Talk` calls `useControl` once and hands its functions down, so the bar and the composer
 * change the conversation through the same ones. The messages are fetched by `useMessages`, which
 * `Opening` calls with the same id and user while the details are still loading. Times are turned
 * into text here and passed to the message list as a function.
 */
import { Pin, PinOff } from 'lucide-react'
import { memo, useState } from 'react'
import type { ConsoleMember, ConversationDetail } from '#common/console/conversations.ts'
import { NAMESAKE_NOTE, namesakesIn } from '#ui/kit/namesakes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  FailedFace,
  LoadingFace,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Tool,
} from '#ui/kit/parts/index.ts'
import { CustomerBlockButton } from '../../customers/index.ts'
import { useMembersApart } from '../../shared/namesakes.ts'
import { MessageThread, useMessages } from '../../shared/thread/message-thread.tsx'
import { letterOf } from '../list/conversation-list.tsx'
import type { Inbox } from '../use-inbox.ts'
import { Composer } from './composer.tsx'
import { type Control, useControl } from './conversation-actions.ts'

/**
 * `Talk` and `TalkHead` take the same props. Since `Talk` is memoized, it skips a render only
 * while all three keep their identity; `useInbox` makes a new `inbox` object when `busy` changes,
 * so the buttons still follow it.
 */
type TalkProps = { inbox: Inbox; detail: ConversationDetail; members: readonly ConsoleMember[] }

const clock = { hour: '2-digit', minute: '2-digit', hour12: false } as const
/**
 * Both formatters are built once for the module, because constructing an `Intl.DateTimeFormat`
 * costs far more than using it, and a time is formatted for many messages.
 */
const today = new Intl.DateTimeFormat('zh-CN', clock)
const otherDay = new Intl.DateTimeFormat('zh-CN', { month: 'short', day: 'numeric', ...clock })

/** The time of day, with the date for messages of other days. */
function timeOfDay(seconds: number | undefined): string {
  // A missing time and 0 both give an empty text instead of a date in 1970.
  if (!seconds) return ''
  // Times arrive in seconds, while `Date` counts milliseconds.
  const at = new Date(seconds * 1000)
  // Compares calendar days in the browser's time zone, not elapsed hours: at 00:10 a message from
  // 23:50 is twenty minutes old and still gets its date.
  return (at.toDateString() === new Date().toDateString() ? today : otherDay).format(at)
}

/** Shown while a conversation is opening; it already fetches the messages. */
export function Opening({ id, userId }: { id: string; userId: string }) {
  // The result is unused; the call is here only to start loading. Its arguments must stay the same
  // as those in `Thread`.
  useMessages(id, userId)
  return <LoadingFace label="正在加载对话…" />
}

/** The open conversation. */
export const Talk = memo(function Talk({ inbox, detail, members }: TalkProps) {
  const { control, takeOver, ensureManual } = useControl(inbox, detail)
  return (
    <section className="talk" aria-label="对话">
      <TalkHead inbox={inbox} detail={detail} members={members} control={control} />
      <Thread conversation={detail.conversation} userId={inbox.userId} />
      <Composer inbox={inbox} detail={detail} control={control} takeOver={takeOver} ensureManual={ensureManual} />
    </section>
  )
})

function Thread({ conversation, userId }: Pick<ConversationDetail, 'conversation'> & { userId: string }) {
  const { id, name } = conversation
  const read = useMessages(id, userId)
  const { messages, pageCount, error, again } = read
  // Users who have scrolled up are taken to the end only by messages of the shop's own agents, not by those of
  // customers.
  const byTeam = !['user', 'assistant'].includes(messages.at(-1)?.role ?? '')
  // An error takes the place of the thread only when no page has been loaded. With messages on
  // hand they stay visible, and the same error goes to the thread as `trouble` with the same
  // retry.
  if (pageCount === 0)
    return error ? (
      <FailedFace title="消息没有加载出来" text={error.message} onRetry={again} />
    ) : (
      <LoadingFace label="正在加载对话…" />
    )
  // `follows` is true only while at most one page is loaded and the last role is neither 'user'
  // nor 'assistant'. Once older messages have been fetched, say with `pageCount` 2, it is false
  // whoever wrote last, so someone reading back isn't moved. An empty list counts as `byTeam`.
  return (
    <MessageThread
      messages={messages}
      conversationId={id}
      customer={name}
      time={timeOfDay}
      follows={pageCount <= 1 && byTeam}
      hasOlder={read.hasOlder}
      loadingOlder={read.loadingOlder}
      onOlder={read.older}
      trouble={error ? { text: error.message, retry: again } : undefined}
    />
  )
}

/** The customer's name, and actions on the whole conversation. */
export function TalkHead({ inbox, detail, members, control }: TalkProps & { control: Control }) {
  const { busy, userId } = inbox
  const { name, status, data } = detail.conversation
  const [ending, setEnding] = useState(false)
  // A conversation without an assignee is treated as the current user's, which keeps them out of
  // their own list.
  const holder = data.assigned_to || userId
  // Filtered before the hook, so that it sees only the members on offer. As a hook it has to run
  // on every render, also for a closed conversation whose menu isn't drawn.
  const others = useMembersApart(members.filter(({ online, user_id }) => online && user_id !== holder))
  const PinIcon = data.pinned ? PinOff : Pin
  const end = async () => {
    // The popover closes only on success; otherwise the question stays for another try.
    if (await control('end')) setEnding(false)
  }
  /** Shows a toast, since nothing else on the screen tells who has the conversation now. */
  const pass = async (member_id: string, to: string) => {
    // `to` is the name exactly as the menu item showed it, so the toast matches what was chosen.
    if (await control('assign', { member_id })) toast.success(`已转接给${to}`)
  }
  // Blocking and pinning remain for a closed conversation, while passing on and ending disappear.
  // The notes in the menu are disabled items, so they can't be chosen as members.
  return (
    <header className="beside">
      <span className="avatar" aria-hidden="true">
        {letterOf(name)}
      </span>
      <h2 className="cut" title={name}>
        {name}
      </h2>
      <span className="push" />
      <CustomerBlockButton conversationId={detail.conversation.id} customer={detail.customer} onSaved={inbox.refresh} />
      <Tool
        label={data.pinned ? '取消置顶' : '置顶'}
        disabled={busy}
        onClick={() => void control(data.pinned ? 'unpin' : 'pin')}
      >
        <PinIcon className="icon" />
      </Tool>
      {status !== 'closed' && (
        <>
          <Menu>
            <MenuTrigger asChild>
              <Button variant="outline" size="sm" disabled={busy}>
                转接
              </Button>
            </MenuTrigger>
            <MenuContent align="end">
              {others.map(({ id, name }) => (
                <MenuItem key={id} onSelect={() => void pass(id, name)}>
                  {name}
                </MenuItem>
              ))}
              {others.length === 0 && <MenuItem disabled>暂无在线客服</MenuItem>}
              {namesakesIn(others).length > 0 && <MenuItem disabled>{NAMESAKE_NOTE}</MenuItem>}
            </MenuContent>
          </Menu>
          <Popover open={ending} onOpenChange={setEnding}>
            <PopoverTrigger asChild>
              <Button variant="outline" size="sm" disabled={busy}>
                结束
              </Button>
            </PopoverTrigger>
            <PopoverContent aria-label="确认结束对话">
              <h3>确认结束对话</h3>
              <p>确定要结束与{name}的对话吗？</p>
              <div className="actions">
                <Button variant="ghost" size="sm" onClick={() => setEnding(false)}>
                  取消
                </Button>
                <Button size="sm" disabled={busy} onClick={end}>
                  确认结束
                </Button>
              </div>
            </PopoverContent>
          </Popover>
        </>
      )}
    </header>
  )
}
