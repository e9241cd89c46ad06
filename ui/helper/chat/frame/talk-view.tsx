import { ArrowDown } from 'lucide-react'
import { type DragEvent, type MouseEvent, useCallback, useEffect, useState } from 'react'
import { Spinner } from '#ui/kit/parts/buttons.tsx'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { useStore } from '#ui/kit/store.ts'
import { attachFiles } from '../composer/attach.ts'
import { Composer } from '../composer/composer.tsx'
import { TalkItem } from '../items/index.tsx'
import { useConversations, usePage } from '../services/use-page.ts'
import type { Talk } from '../talk/talk.ts'
import { Hero } from './hero.tsx'
import { TalkHead } from './talk-head.tsx'
import { useFollowing } from './use-following.ts'
import { useOlder } from './use-older.ts'
import { useResting } from './use-resting.ts'

function Lost() {
  const connected = useConversations(state => state.connected)
  const [shown, setShown] = useState(false)
  useEffect(() => {
    if (connected) return setShown(false)
    // A moment's loss mends itself before anybody has read about it.
    const timer = setTimeout(() => setShown(true), 700)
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

const isBlank = ({ store }: Talk) => {
  const { phase, items } = store.read()
  return phase === 'ready' && items.length === 0
}

/** One conversation: its head, the talk, and the composer below. */
export function TalkView({ talk }: { talk: Talk }) {
  const { conversations, drafts, remote } = usePage()
  const { phase, failure, items, running, hasOlder, loadingOlder } = useStore(talk.store)
  const blank = isBlank(talk)
  const { scrollRef, contentRef, isAtBottom, scrollToBottom, stopScroll } = useFollowing(() => isBlank(talk))
  const older = useOlder({ items, hasOlder }, scrollRef, talk.loadOlder)
  useResting(older.list, items)
  const [dropping, setDropping] = useState(false)
  const asked = items.find(item => item.kind === 'asked' && !item.answer)

  const drag = (event: DragEvent, over: boolean) => {
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault()
    setDropping(over)
  }
  /** What is unfolded should stay under the pointer. */
  const unfold = useCallback(
    ({ target }: MouseEvent) => {
      if (target instanceof Element && target.closest('summary')) stopScroll()
    },
    [stopScroll],
  )

  return (
    <main
      className="talk sheet"
      data-dropping={dropping || undefined}
      onDragOver={event => drag(event, true)}
      onDragLeave={event => event.currentTarget.contains(event.relatedTarget as Node | null) || drag(event, false)}
      onDrop={event => {
        drag(event, false)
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
        {phase !== 'failed' && (
          <Composer
            talk={talk}
            running={running}
            asked={asked?.kind === 'asked' ? asked : undefined}
            onSent={() => void scrollToBottom()}
          />
        )}
        <p className="small quiet note">内容由 AI 生成，重要信息请核对</p>
      </footer>
    </main>
  )
}
