import { ArrowLeft, ArrowRight, Plus, Search } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Button, onEnter, Progress, Spinner } from '#ui/kit/parts/index.ts'
import { rankOf } from '../library/labels.ts'
import { ContextNotice } from '../library/pieces.tsx'
import { TopicCard } from './topic-card.tsx'
import type { View } from './view.ts'
import { Trouble } from './waits.tsx'

const guide = [
  ['输入行业，按回车', '一次整理近期被点赞验证过的选题。'],
  ['完善我的上下文', '保存你的业务和表达习惯，创作时会参考相关内容。'],
  ['直接使用、仿写或原创', '可以直接使用原文，或按需要仿写、重新创作。'],
]

/** The cards of a keyword, the most liked first. */
export function ResultsView(view: View) {
  const { screen, state, status, industry, busy } = view
  const { results, appending, expanded, fetching, cardErrors, handingOver } = state
  const { keyword, items, libraryPage, receiptId, hasMore } = results
  const isLibraryShown = libraryPage !== null && libraryPage.offset >= libraryPage.total
  const found = useRef<HTMLElement>(null)
  // The field that began the search is gone: the keyboard goes on from the heading.
  useEffect(() => found.current?.querySelector('h2')?.focus(), [])
  useEffect(() => {
    if (status === 'loading') found.current?.scrollIntoView()
  }, [status])
  return (
    <div className="reference-results">
      <Side {...view} />
      <section ref={found} className="found" aria-label="搜索结果">
        <header className="page-head">
          <h2 className="cut" tabIndex={-1}>
            {keyword || industry}
          </h2>
          <p className="quiet cut">
            {libraryPage && `库内共 ${libraryPage.total} 条 · `}
            {`已显示 ${items.length} 条 · 按点赞从高到低`}
          </p>
          {libraryPage && (
            <Button
              variant="outline"
              className="push"
              busy={appending}
              disabled={busy || isLibraryShown}
              onClick={screen.appendTopics}
            >
              {appending ? '正在加载…' : isLibraryShown ? '已显示全部文案' : '加载更多文案'}
            </Button>
          )}
        </header>
        {status === 'loading' && (
          <p className="sheet reference-note" role="status">
            <Spinner />
            <span className="cut">{`正在搜索“${industry}”，结果返回后会更新下方文案`}</span>
          </p>
        )}
        <Trouble {...view} />
        {appending && !libraryPage ? (
          <div className="face appending">
            <h2 role="status">正在整理近期爆款...</h2>
            <Progress label="追加进度" />
            <Button variant="outline" onClick={screen.stopWaiting}>
              收起追加等待
            </Button>
          </div>
        ) : (
          <div key={keyword} className="topic-cards">
            {items.map((card, index) => (
              <TopicCard
                key={card.id}
                card={card}
                index={index}
                isExpanded={expanded === card.id}
                isFetching={fetching === card.id}
                error={cardErrors[card.id]}
                canOpen={fetching === null}
                canUse={fetching === null && !handingOver && !busy}
                canPlan={fetching === null && !busy}
                onAct={screen.actOnTopic}
              />
            ))}
          </div>
        )}
        {(libraryPage || (receiptId && hasMore)) && (
          <Button
            variant="outline"
            size="lg"
            busy={appending && libraryPage !== null}
            disabled={busy || status === 'loading' || (appending && !libraryPage)}
            onClick={screen.appendTopics}
          >
            {isLibraryShown ? <Search className="icon" /> : <Plus className="icon" />}
            {isLibraryShown && !receiptId ? '继续搜索抖音' : '再追加一批选题'}
          </Button>
        )}
      </section>
    </div>
  )
}

function Side({ screen, state: { typed, appending, transcribing }, busy }: View) {
  const isLocked = busy || appending || transcribing
  return (
    <aside>
      <Button variant="ghost" className="way-back" disabled={busy} onClick={screen.changeIndustry}>
        <ArrowLeft className="icon" />
        换个行业
      </Button>
      <h1>
        <small>近 30 天</small>
        谁在被点赞
      </h1>
      <div className="reference-search">
        <input
          aria-label="更换行业"
          placeholder="换个行业，按回车"
          spellCheck={false}
          maxLength={2000}
          value={typed}
          disabled={isLocked}
          onChange={event => screen.set({ typed: event.target.value })}
          onKeyDown={onEnter(() => void screen.submitSearch())}
        />
        <Button
          size="icon"
          aria-label="搜索新的行业"
          busy={transcribing}
          disabled={isLocked}
          onClick={() => screen.submitSearch()}
        >
          <ArrowRight className="icon" />
        </Button>
      </div>
      {transcribing && <p role="status">视频文案提取中</p>}
      <ContextNotice disabled={busy} />
      <section className="guide">
        <h2>
          新手引导 <small>HOW IT WORKS</small>
        </h2>
        <ol>
          {guide.map(([step, text], index) => (
            <li key={step}>
              <span>{rankOf(index)}</span>
              <b>{step}</b>
              <p className="quiet">{text}</p>
            </li>
          ))}
        </ol>
      </section>
    </aside>
  )
}
