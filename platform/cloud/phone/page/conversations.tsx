/*
 * Shows the recent conversations, each linked to the helper's page, with a menu for one of them at
 * a time. The list is polled while a computer is online, and each answer replaces it as a whole. A
 * rename, pin or removal is sent first and then reloads the list through the same function, so a
 * row shows what was answered and not a local guess. The menu keeps its own pending state and
 * failure message, apart from those of the list.
 */
import { Ellipsis, Pin } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { messageOf } from '#common/failure.ts'
import { HELPER_PATH, type PhoneConversation } from '#common/phone/calls.ts'
import { client, useAction, usePolling } from './client.ts'
import { personaNames } from './task-form.tsx'

/**
 * Takes milliseconds since 1970 and uses the phone's time zone: 0 becomes 08:00 on 1 January in
 * China. The year is left out.
 */
const timeOf = (ms: number) =>
  new Date(ms).toLocaleString('zh-CN', { month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' })

/** Renames, pins or removes a conversation, and switches its web search. */
function ConversationMenu({ conversation, onDone }: { conversation: PhoneConversation; onDone(): Promise<void> }) {
  const { sessionId, title, pinned } = conversation
  // The title only seeds the field when the menu opens. Later polls pass a new conversation object
  // but leave a half-typed name alone.
  const [name, setName] = useState(title ?? '')
  // Null until the first read is answered, which keeps the switch disabled. If that read fails it
  // stays null, and opening the menu again is the way to retry.
  const [search, setSearch] = useState<boolean | null>(null)
  const [removing, setRemoving] = useState(false)
  const { busy, failure, run } = useAction()

  // The reload is awaited inside the action, so the buttons stay disabled until it has ended. A
  // failed request skips the reload and shows its message in the menu.
  const change = (method: string, more: object = {}) =>
    run(async () => {
      await client.serve(`morviaMobileConversations/${method}`, { sessionId, ...more })
      await onDone()
    })
  // The switch takes its position from the answer, not from the tap. After a failure it therefore
  // still shows the last confirmed setting.
  const switchSearch = async (method: string, more: object = {}) => {
    const answer = await client.serve(`morviaMobileSearch/${method}`, { sessionId, ...more })
    setSearch((answer as { enabled: boolean }).enabled)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once, when it is opened
  useEffect(() => void run(() => switchSearch('read')), [])

  return (
    <div className="tidy stack">
      <form
        className="beside"
        onSubmit={event => {
          event.preventDefault()
          void change('rename', { title: name })
        }}
      >
        <input className="input" aria-label="名称" value={name} onChange={event => setName(event.target.value)} />
        <button type="submit" className="button outline" disabled={busy}>
          重命名
        </button>
      </form>
      <label className="check">
        <input
          type="checkbox"
          role="switch"
          aria-checked={search ?? false}
          checked={search ?? false}
          disabled={busy || search === null}
          onChange={event => void run(() => switchSearch('configure', { enabled: event.target.checked }))}
        />
        智能搜索
      </label>
      {failure && <p className="trouble">{failure}</p>}
      {removing && <p>移除这段对话？做好的文件仍然保留。</p>}
      <div className="beside">
        {removing ? (
          <>
            <button type="button" className="button outline" disabled={busy} onClick={() => setRemoving(false)}>
              取消
            </button>
            <button
              type="button"
              className="button destructive push"
              disabled={busy}
              aria-busy={busy}
              onClick={() => void change('remove')}
            >
              移除
            </button>
          </>
        ) : (
          <>
            <button
              type="button"
              className="button outline"
              disabled={busy}
              onClick={() => void change('pin', { pinned: !pinned })}
            >
              {pinned ? '取消置顶' : '置顶'}
            </button>
            <button type="button" className="button outline" disabled={busy} onClick={() => setRemoving(true)}>
              从列表移除
            </button>
          </>
        )}
      </div>
    </div>
  )
}

/**
 * The pause between polls, not the distance between their starts: after a poll of 2 s, the next
 * one starts 10 s after the first.
 */
const READ_MS = 8000

export function Conversations({ online }: { online: boolean }) {
  // Null means not loaded yet and shows the spinner; an empty array means there are no
  // conversations and shows the hint.
  const [list, setList] = useState<PhoneConversation[] | null>(null)
  const [failure, setFailure] = useState('')
  // Holds a session id and not a position, so the menu stays with its conversation when a poll
  // returns another order.
  const [opened, setOpened] = useState<string | null>(null)

  // Must keep its identity between renders: the polling effect depends on it, so a new function
  // after each state change would restart the poll at once, without the pause.
  const load = useCallback(async () => {
    try {
      setList((await client.history()).conversations)
      setFailure('')
    } catch (error) {
      // The error is caught here because the polling discards rejections. The old list stays on
      // screen, and the next successful load clears the message.
      setFailure(messageOf(error))
    }
  }, [])
  usePolling(load, READ_MS, online)
  // While briefly offline the list stays, and with it a half-typed name.
  if (!online && !list) return null

  return (
    <section className="sheet">
      <h2>最近对话</h2>
      {!list && !failure && (
        <p role="status" className="beside quiet">
          <span className="spinner" />
          正在打开电脑上的生意帮手…
        </p>
      )}
      {failure && online && <p className="trouble">{failure}</p>}
      {list?.length === 0 && !failure && <p className="quiet">还没有对话。写下第一个任务，电脑会马上开始。</p>}
      <ul>
        {list?.map(conversation => {
          const { sessionId, persona, title, sessionRunning, updatedAt, pinned } = conversation
          const isOpen = opened === sessionId
          return (
            <li key={sessionId}>
              <div className="beside">
                <a className="row" href={`${HELPER_PATH}?morvia_session=${encodeURIComponent(sessionId)}`}>
                  <span>
                    <b className="cut">{title ?? '新对话'}</b>
                    <small className="quiet">
                      {personaNames[persona]} · {timeOf(updatedAt)}
                    </small>
                  </span>
                  {pinned && <Pin className="icon" aria-label="已置顶" />}
                  {sessionRunning && <span className="badge now">进行中</span>}
                </a>
                <button
                  type="button"
                  className="tool"
                  aria-label={`管理“${title ?? '新对话'}”`}
                  aria-expanded={isOpen}
                  onClick={() => setOpened(isOpen ? null : sessionId)}
                >
                  <Ellipsis className="icon" />
                </button>
              </div>
              {isOpen && <ConversationMenu conversation={conversation} onDone={load} />}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
