/*
 * Lays out the page around one value, the active id in the conversation store. It selects the talk
 * to show, is provided to everything below through `SessionProvider`, and decides whether the
 * opened file may appear. The state of the panes adds the drawer with its shade, which closes the
 * list when clicked.
 */
import { Suspense } from 'react'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { Toaster } from '#ui/kit/parts/over/toaster.tsx'
import { TooltipProvider } from '#ui/kit/parts/over/tooltips.tsx'
import { FilePane } from '../files/file-pane.tsx'
import { SessionProvider, useConversations, usePage, usePanes } from '../services/use-page.ts'
import { Settings } from '../settings/settings.tsx'
import { ConversationList } from './conversation-list.tsx'
import { TalkView } from './talk-view.tsx'

/** The page: list of conversations, the open conversation, and an open file. */
export function PageFrame() {
  const { conversations, panes } = usePage()
  const phase = useConversations(state => state.phase)
  const failure = useConversations(state => state.failure)
  const activeId = useConversations(state => state.activeId)
  const opened = usePanes(state => state.file)
  // Only a file of the open conversation: on a narrow page any other would cover it.
  const file = opened?.sessionId === activeId ? opened : null
  const list = usePanes(state => state.list)
  // Without an active conversation there is no talk. The main area then shows the failure with a
  // retry, or the loading face in any other phase.
  const talk = activeId ? conversations.talkOf(activeId) : undefined

  // The keys on the talk and the file pane force a remount when another conversation or file is
  // opened, so that no local state carries over from the one before.
  return (
    <TooltipProvider>
      <SessionProvider value={activeId ?? ''}>
        <div className="page" data-list={list || undefined} data-file={file ? '' : undefined}>
          <ConversationList />
          {list && (
            <button
              type="button"
              className="drawer-shade"
              aria-label="关闭对话列表"
              onClick={() => panes.set({ list: false })}
            />
          )}
          {talk ? (
            <TalkView key={talk.sessionId} talk={talk} />
          ) : (
            <main className="talk sheet">
              {phase === 'failed' ? (
                <FailedFace title="生意帮手没有打开" text={failure} onRetry={conversations.load} />
              ) : (
                <LoadingFace label="正在打开生意帮手" />
              )}
            </main>
          )}
          {file && talk && <FilePane key={`${file.sessionId}/${file.path}`} file={file} talk={talk} />}
        </div>
        <Suspense>
          <Settings />
        </Suspense>
        <Toaster position="top-center" />
      </SessionProvider>
    </TooltipProvider>
  )
}
