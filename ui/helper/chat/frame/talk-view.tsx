/*
 * Renders the open conversation and ties its parts together. `TalkView` takes messages and phase
 * from the talk's own store, while titles, presets and folders come from the store shared by all
 * conversations. A blank talk shows `Hero` with its choices, any other its items, and both share
 * one scroll area. The scrolling hooks are linked by refs: the one for the scroll area also serves
 * the loading of older turns, and the one for the item list also serves skipped rendering.
 */
import { ArrowDown, Check, ChevronDown, Folder, FolderPlus, PanelLeft } from 'lucide-react'
import { type DragEvent, type MouseEvent, useCallback, useEffect, useState } from 'react'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Spinner } from '#ui/kit/parts/buttons.tsx'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { oneStop } from '#ui/kit/parts/fields/one-stop.ts'
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { useStore } from '#ui/kit/store.ts'
import { attachFiles, changeFolder } from '../composer/attach.ts'
import { Composer, focusComposer } from '../composer/composer.tsx'
import type { DesktopGlobals } from '../contract.ts'
import { TalkItem } from '../items/index.tsx'
import { Slot, Slots } from '../services/slots.tsx'
import { useConversations, useInConversation, usePage } from '../services/use-page.ts'
import { isEmptyTalk, isOwnConversation } from '../talk/conversations.ts'
import type { Talk } from '../talk/talk.ts'
import { useAutoScroll, useOlderTurns, useSkippedRendering } from './talk-scrolling.ts'

function Lost() {
  const connected = useConversations(state => state.connected)
  const [shown, setShown] = useState(false)
  useEffect(() => {
    // A restored connection hides the notice at once and starts no timer, so there is nothing to
    // clean up.
    if (connected) return setShown(false)
    // Short interruptions aren't shown.
    const timer = setTimeout(() => setShown(true), 700)
    // Runs when the connection returns or the view goes away. After an interruption of 300 ms the
    // timer is cancelled before it fires, and the notice never appears.
    return () => clearTimeout(timer)
  }, [connected])
  return (
    shown && (
      <p className="lost" role="status">
        <Spinner />
        连接断开了，正在重新连接…
      </p>
    )
  )
}

/** The open conversation: header, messages and composer. */
export function TalkView({ talk }: { talk: Talk }) {
  const { conversations, drafts, remote } = usePage()
  const { phase, failure, items, running, hasOlder, loadingOlder } = useStore(talk.store)
  const blank = isEmptyTalk(talk)
  // Asks the store at each call instead of using `items`, which would stay as they were at the
  // first render.
  const { scrollRef, contentRef, isAtBottom, scrollToBottom, stopScroll } = useAutoScroll(
    () => talk.store.read().items.length === 0,
  )
  // `loadOlder` is passed without its object, so it must work without `this`. It is also a
  // dependency of the observing effect: a new function at each render would set up the observer
  // again each time.
  const older = useOlderTurns({ items, hasOlder }, scrollRef, talk.loadOlder)
  useSkippedRendering(older.list, items)
  const [dropping, setDropping] = useState(false)

  const drag = (event: DragEvent, over: boolean) => {
    // Dragged text or links keep the browser's own behaviour. For files, the default has to be
    // prevented while they are over the page, or the browser wouldn't allow the drop.
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault()
    setDropping(over)
  }
  /** Stops the auto-scroll when details are unfolded, so that they stay under the pointer. */
  const unfold = useCallback(
    ({ target }: MouseEvent) => {
      // Listens in the capture phase, so the scrolling stops before the browser unfolds the
      // details and the content grows. The click may hit an element inside the summary, hence
      // `closest`.
      if (target instanceof Element && target.closest('summary')) stopScroll()
    },
    [stopScroll],
  )

  // Moving onto a child also fires a leave event, but `contains` recognises it and the highlight
  // stays. When the pointer leaves the window, the related target is null, `contains` gives false,
  // and the highlight ends. The composer is left out only after a failure, so one can already
  // write while the messages load.
  return (
    <main
      className="talk sheet"
      data-dropping={dropping || undefined}
      onDragOver={event => drag(event, true)}
      onDragLeave={event => event.currentTarget.contains(event.relatedTarget as Node | null) || drag(event, false)}
      onDrop={event => {
        drag(event, false)
        // The file list is copied into an array while the event is still being handled. A drop
        // without files passes on an empty array.
        void attachFiles([...event.dataTransfer.files], talk.sessionId, { drafts, remote })
      }}
    >
      <TalkHead sessionId={talk.sessionId} />
      <div className="talk-scroll" ref={scrollRef}>
        <div className="talk-column" ref={contentRef} onClickCapture={unfold}>
          {phase === 'loading' && <LoadingFace label="正在打开对话" />}
          {phase === 'failed' && (
            <FailedFace
              title="对话没有打开"
              text={failure}
              onRetry={() => void conversations.openTalk(talk.sessionId)}
            />
          )}
          {blank && <Hero talk={talk} />}
          {!blank && phase === 'ready' && (
            <>
              <div ref={older.top} className="older">
                {loadingOlder && <Spinner />}
              </div>
              <div ref={older.list} className="talk-items" role="log" aria-label="对话内容" aria-live="off">
                {items.map((item, at) => (
                  <TalkItem key={item.key} item={item} isLast={at === items.length - 1} />
                ))}
              </div>
            </>
          )}
        </div>
      </div>
      <footer className="talk-foot">
        {!isAtBottom && !blank && (
          <Tool label="回到最新" className="to-end" variant="outline" onClick={() => void scrollToBottom()}>
            <ArrowDown className="icon" />
          </Tool>
        )}
        <Lost />
        {phase !== 'failed' && <Composer talk={talk} running={running} showEnd={() => void scrollToBottom()} />}
        <p className="small quiet note">内容由 AI 生成，重要信息请核对</p>
      </footer>
    </main>
  )
}

export function TalkHead({ sessionId }: { sessionId: string }) {
  const { panes } = usePage()
  // Undefined while the store has no row; the heading then shows the placeholder and has no
  // tooltip.
  const title = useConversations(({ rows }) => rows[sessionId]?.projections.values.title)
  const inConversation = useInConversation(sessionId)
  return (
    <header className="talk-head">
      <Tool label="对话列表" className="opens-list" onClick={() => panes.set({ list: true })}>
        <PanelLeft className="icon" />
      </Tool>
      <h1 className="cut" title={title}>
        {title || '新对话'}
      </h1>
      <div className="beside push">
        <Slots name="conversation.session.header.actions" props={inConversation} />
      </div>
    </header>
  )
}

/** The start of a blank conversation, with the choice of the assistant. */
export function Hero({ talk }: { talk: Talk }) {
  const { sessionId } = talk
  const { conversations, panes } = usePage()
  const presets = useConversations(state => state.presets)
  const chosen = useConversations(({ rows }) => rows[sessionId]?.projections.values.agentPreset)
  const inConversation = useInConversation(sessionId)
  // Sends the choice and then moves the focus to the composer, so that the user can type right
  // away. After a failure the focus stays where it is, and a toast tells why.
  const choose = (agentPreset: string) =>
    conversations.change(sessionId, { agentPreset }).then(focusComposer, toastFailure)
  // A single preset leaves nothing to choose, so the group needs at least two, and a conversation
  // that `isOwnConversation` accepts. A click on the chosen one is ignored and doesn't move the
  // focus either.
  return (
    <section className="hero" aria-label="新对话">
      <Slot name="conversation.hero.brand.mark" props={{}} otherwise={<h2>想办什么事？直接说</h2>} />
      {presets.length > 1 && isOwnConversation(sessionId) && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
        <div ref={oneStop} className="presets" role="group" aria-label="和谁聊">
          {presets.map(({ id, name, description }) => (
            <button
              key={id}
              type="button"
              className="choice"
              aria-pressed={id === chosen}
              onClick={() => id !== chosen && choose(id)}
            >
              <b>{name}</b>
              <small className="quiet">{description}</small>
            </button>
          ))}
        </div>
      )}
      <WorkspaceMenu sessionId={sessionId} />
      <Slots name="settings.onboarding" props={{ close: () => panes.set({ settings: null }) }} />
      <Slots name="conversation.hero.options" props={inConversation} />
    </section>
  )
}

/** Selects the working folder of a new conversation. The phone can't add folders: with only one it has no menu. */
function WorkspaceMenu({ sessionId }: { sessionId: string }) {
  const page = usePage()
  const workspaces = useConversations(state => state.workspaces)
  const chosen = useConversations(({ rows }) => rows[sessionId]?.workspaceId)
  const { __VAV_DIRECTORY_PICKER__: picker } = globalThis as DesktopGlobals
  // Comes after the hooks, since React needs the same hooks in the same order at each render.
  if (!picker && workspaces.length < 2) return null

  // A missing id counts as `default`, which has a fixed name even if the list holds another for
  // it. An id that isn't in the list, or has an empty name, falls back to the same text.
  const nameOf = (id = 'default') =>
    (id !== 'default' && workspaces.find(({ workspaceId }) => workspaceId === id)?.name) || '默认文件夹'
  // Choosing the current folder again changes nothing. Being `async`, it returns a promise in that
  // case, too, which the `catch` in the menu relies on.
  const change = async (id: string) => id !== chosen && changeFolder(sessionId, id, page)
  const pick = async () => {
    // Without a path, for example after the picker was dismissed, everything stays as it is.
    // Otherwise the folder is added first, since `change` needs the id that this returns.
    const path = await picker?.pick()
    if (path) await change(await page.conversations.addFolder(path))
  }
  // Closing the menu puts the focus into the composer. Failures of both kinds of items end in a
  // toast, and the item for another folder exists only where there is a picker.
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="sm">
          <Folder className="icon" />
          <span className="cut">{nameOf(chosen)}</span>
          <ChevronDown className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent onCloseAutoFocus={focusComposer}>
        {workspaces.map(({ workspaceId }) => (
          <MenuItem key={workspaceId} onSelect={() => change(workspaceId).catch(toastFailure)}>
            <Folder className="icon" />
            <span className="cut">{nameOf(workspaceId)}</span>
            {workspaceId === chosen && <Check className="icon push" aria-label="当前" />}
          </MenuItem>
        ))}
        {picker && (
          <>
            <MenuSeparator />
            <MenuItem onSelect={() => pick().catch(toastFailure)}>
              <FolderPlus className="icon" />
              选择其他文件夹…
            </MenuItem>
          </>
        )}
      </MenuContent>
    </Menu>
  )
}
