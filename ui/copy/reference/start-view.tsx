/*
 * Draws the first view of the reference screen: a search field, the outcome of a search or of a
 * pasted link, and the recommendations for an industry. What is shown comes from the `View` that
 * is passed in; the parts call methods of `screen`, and the changed state returns as new props.
 * The one state held here is the percentage of the progress bar. A single video takes the place of
 * the recommendations for as long as it is open.
 */
import { ArrowRight, CircleCheck, History, Link2, Search, Sparkles } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { pasteShareLink } from '#ui/creation/pieces/reference-video/share-link.ts'
import { Button, Failure, intoView, onEnter, ProductLogo, Progress, StepFooter, Textarea } from '#ui/kit/parts/index.ts'
import type { IndustryPreference } from '../library/queries.ts'
import { IndustryRecommendations } from '../library/recommendations.tsx'
import { isHistoryShown } from './screen/history-list.ts'
import type { View } from './screen/index.ts'
import { nextPercent } from './screen/searching.ts'
import { Trouble } from './waits.tsx'

/**
 * `single` decides the layout. When it is set, `SingleVideo` shows the error beside its
 * transcript, so `Trouble` is told to leave the error out; otherwise it would appear twice. The
 * note about an empty result needs a finished search, a keyword and no items, so it stays away
 * before the first search.
 */
export function StartView({ preference, back, ...view }: View & { preference: IndustryPreference; back: ReactNode }) {
  const { screen, state, status, busy } = view
  const { single, results, transcribing } = state
  return (
    <>
      <div className="beside">{back}</div>
      <div className="reference-start">
        <header>
          <ProductLogo size={56} />
          <h1>将爆款文案，变成你的灵感</h1>
        </header>
        <div className="search-area stack">
          <SearchField {...view} />
          {status === 'loading' && <SearchProgress onStop={screen.stopWaiting} />}
          {status === 'done' && results.keyword && results.items.length === 0 && (
            <p className="quiet" role="status">
              没有找到匹配文案，可以换个关键词。
            </p>
          )}
          <Trouble {...view} withoutError={single !== null} />
          {single && <SingleVideo {...view} url={single.url} />}
        </div>
        {!single && (
          <IndustryRecommendations
            model={preference}
            busy={busy || status === 'loading' || transcribing}
            onSearchIndustry={screen.searchFor}
            onOpenLibrary={() => screen.openLibrary(preference.preferredIndustryId ?? '')}
            onReplicate={replicating => screen.set({ replicating })}
            onSettings={() => screen.set({ preferenceOpen: true })}
          />
        )}
      </div>
    </>
  )
}

function SearchProgress({ onStop }: { onStop(): void }) {
  // The percentage is an estimate driven by a timer and says nothing about the real state of the
  // search. The component is mounted only while the search is loading, so each new wait starts at
  // 8 again.
  const [percent, setPercent] = useState(8)
  useEffect(() => {
    // Passing `nextPercent` itself hands it the latest percentage at each tick. The effect
    // therefore needs no dependencies, and one interval lasts until the component is removed, when
    // the cleanup stops it.
    const timer = setInterval(() => setPercent(nextPercent), 420)
    return () => clearInterval(timer)
  }, [])
  // The message follows the estimate: 39 still shows the first text, 40 the second and 78 the
  // third.
  return (
    <div className="search-progress">
      <p role="status">
        {percent < 40
          ? '正在搜索相关行业视频...'
          : percent < 78
            ? '正在按点赞排序、去重...'
            : '快好了，正在整理视频来源...'}
      </p>
      <Progress value={percent} label="搜索进度" />
      <Button variant="link" size="sm" onClick={onStop}>
        收起搜索等待
      </Button>
    </div>
  )
}

/** The video of a pasted link, with its transcript. */
function SingleVideo({ screen, state, busy, url }: View & { url: string }) {
  const { single, transcript, transcribing, handingOver, error } = state
  // The lock covers the time in which the transcript is being fetched or a text is being written.
  // It keeps the user from editing the transcript or switching to another link meanwhile.
  const isLocked = transcribing || busy
  // Both ways forward need an unlocked transcript with more than blanks in it and the id of the
  // video. A handover that is under way also makes this false, so neither button can start a
  // second one from the ready state.
  const isReady = !isLocked && !handingOver && transcript.trim() !== '' && single?.id !== undefined
  const done = transcript && !error && (
    <span className="beside">
      <CircleCheck className="icon" />
      已提取文案，可编辑后确认
    </span>
  )
  // During a handover `isReady` is false, so the second button excludes that case from `disabled`
  // and shows itself as busy instead. The first button is simply disabled then.
  return (
    <section className="sheet single-video stack" aria-label="单条视频对标">
      <header className="beside">
        <h2>单条视频对标</h2>
        <Link2 className="icon" />
        <span className="quiet cut">{url}</span>
        <Button variant="ghost" size="sm" className="push" disabled={isLocked} onClick={screen.enterAnotherLink}>
          重新输入
        </Button>
      </header>
      <Textarea
        aria-label="提取的视频文案"
        placeholder={error ? undefined : '视频文案提取中'}
        maxLength={3000}
        spellCheck={false}
        value={transcript}
        disabled={isLocked}
        onChange={event => screen.set({ transcript: event.target.value })}
      />
      {error && <Failure title="还没有拿到文案" cause={error} />}
      <StepFooter reason={<span role="status">{transcribing ? '视频文案提取中' : done}</span>}>
        <Button variant="secondary" disabled={!isReady} onClick={screen.rewriteExtraction}>
          <Sparkles className="icon" />
          {busy ? '仿写中...' : '对标仿写'}
        </Button>
        <Button
          busy={handingOver}
          disabled={!isReady && !handingOver}
          onClick={() => screen.enterCopyConfirmation(transcript)}
        >
          {handingOver ? '进入中...' : '进入文案确认'}
          <ArrowRight className="icon" />
        </Button>
      </StepFooter>
    </section>
  )
}

/** The large search field of the first view, with the search history below it. */
function SearchField({ screen, state, status, busy }: View) {
  const { typed, history, historyStatus, highlight, transcribing } = state
  const id = useId()
  const isShown = isHistoryShown(state, busy)
  // A highlight of -1 selects nothing, as `history[-1]` is undefined. With the list hidden nothing
  // counts as highlighted either, so Enter can't choose an entry that the user doesn't see.
  const highlighted = isShown ? history[highlight] : undefined
  const isRunning = status === 'loading' || transcribing

  function press(event: KeyboardEvent) {
    if (event.key === 'Escape') screen.set({ historyOpen: false })
    if ((event.key === 'ArrowDown' || event.key === 'ArrowUp') && history.length > 0) {
      // Without this the arrow keys would also move the caret in the field. When the history is
      // empty they keep their usual effect.
      event.preventDefault()
      screen.moveHighlight(event.key === 'ArrowDown' ? 1 : -1)
    }
    // `onEnter` returns a key handler, which is called at once with this event. Enter takes the
    // highlighted entry if there is one, and otherwise submits the typed text.
    onEnter(() => void (highlighted ? screen.chooseHistoryEntry(highlighted) : screen.submitSearch()))(event)
  }

  // The focus stays in the input while the list is used: the options can't be reached by Tab, and
  // `aria-activedescendant` names the highlighted one. Its value must match the option's id, which
  // is the list's id followed by the index. Losing the focus closes the list, so the mouse press
  // is kept from moving it; otherwise the list could vanish before the click arrives. Keywords
  // serve as keys, so the history must hold no duplicates.
  return (
    <div className="reference-search" data-onboarding="industry">
      <Search className="icon" />
      <input
        role="combobox"
        aria-label="行业搜索关键词"
        aria-autocomplete="list"
        aria-expanded={isShown}
        aria-controls={id}
        aria-activedescendant={highlighted && id + highlight}
        placeholder="输入关键词或粘贴抖音视频链接"
        autoComplete="off"
        spellCheck={false}
        maxLength={2000}
        value={typed}
        disabled={busy || transcribing}
        onFocus={() => screen.set({ historyOpen: true, highlight: -1 })}
        onClick={() => screen.set({ historyOpen: true })}
        onBlur={() => screen.set({ historyOpen: false })}
        onPaste={pasteShareLink}
        onChange={event => screen.set({ typed: event.target.value, historyOpen: true, highlight: -1 })}
        onKeyDown={press}
      />
      <Button
        size="icon"
        variant={state.single ? 'secondary' : 'default'}
        aria-label="提交行业搜索"
        busy={isRunning}
        disabled={busy}
        onClick={() => screen.submitSearch()}
      >
        <ArrowRight className="icon" />
      </Button>
      {isShown && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere in the list leaves the focus in the field
        <div className="menu search-history" onMouseDown={event => event.preventDefault()}>
          <p className="label beside">
            <span>
              历史搜索 <span>最近 {history.length} 条</span>
            </span>
            <span className="push" role="status">
              {historyStatus === 'loading' && '正在加载历史搜索...'}
              {historyStatus === 'failed' && '历史搜索加载失败，显示本机记录'}
            </span>
          </p>
          <div id={id} role="listbox" aria-label="历史搜索">
            {history.map((keyword, index) => (
              <button
                key={keyword}
                ref={index === highlight ? intoView : undefined}
                id={id + index}
                type="button"
                role="option"
                className="row"
                tabIndex={-1}
                aria-selected={index === highlight}
                onClick={() => screen.chooseHistoryEntry(keyword)}
              >
                <History className="icon" />
                <span className="cut">{keyword}</span>
              </button>
            ))}
          </div>
        </div>
      )}
    </div>
  )
}
