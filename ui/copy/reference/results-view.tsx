/*
 * Shows the cards found for a keyword beside a column for starting another search. State comes
 * from the screen's store and clicks go back to its actions, so the components keep no state of
 * their own beyond element refs. Only one card is expanded and only one is fetched at a time, both
 * identified by card id. More cards come from the library while a library page is present, and
 * from the wider search after that.
 */
import { ArrowLeft, ArrowRight, ChevronDown, Heart, Plus, Search } from 'lucide-react'
import { memo, useEffect, useRef } from 'react'
import { AddToCalendarButton } from '#ui/companion/index.ts'
import { Button, Failure, onEnter, Progress, Spinner } from '#ui/kit/parts/index.ts'
import { rankOf, titleOf, UNCOUNTED } from '../library/labels.ts'
import { ContextNotice } from '../library/pieces.tsx'
import type { ReferenceTopic } from '../library/topics.ts'
import type { TopicAction } from './screen/generating.ts'
import type { View } from './screen/index.ts'
import { Trouble } from './waits.tsx'

/**
 * Pairs of step and explanation. The step also serves as the React key, so the steps have to
 * differ; the numbers come from the position.
 */
const guide = [
  ['输入行业，按回车', '一次整理近期被点赞验证过的选题。'],
  ['完善我的上下文', '保存你的业务和表达习惯，创作时会参考相关内容。'],
  ['直接使用、仿写或原创', '可以直接使用原文，或按需要仿写、重新创作。'],
]

/** The cards of a keyword, the most liked first. */
export function ResultsView(view: View) {
  const { screen, state, status, industry, busy } = view
  // The expanded and fetching fields hold a card's id or null. A single fetch therefore locks the
  // buttons of all cards, not just its own.
  const { results, appending, expanded, fetching, cardErrors, handingOver } = state
  const { keyword, items, libraryPage, receiptId, hasMore } = results
  // The page's offset is how far the library has been read. With a total of 130, an offset of 120
  // leaves ten to load and 130 means that all are shown. Without a library page this is false.
  const isLibraryShown = libraryPage !== null && libraryPage.offset >= libraryPage.total
  const found = useRef<HTMLElement>(null)
  // The search field was unmounted: the keyboard focus goes to the heading.
  useEffect(() => found.current?.querySelector('h2')?.focus(), [])
  // A new search keeps the old cards until its answer comes, so the section is scrolled into view
  // to make the loading note visible. It depends on the status alone, so later changes to the
  // cards do not move the page.
  useEffect(() => {
    if (status === 'loading') found.current?.scrollIntoView()
  }, [status])
  // Appending from the library leaves the cards in place and shows progress on the buttons;
  // appending from the wider search replaces them with a waiting panel that can be dismissed. The
  // header button stops once the library is exhausted, but the lower one stays usable and goes on
  // to the wider search. The keyword as key rebuilds the card list for a new search.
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
                canOpen={fetching === null && !busy}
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
  // The search field is locked by more than the way back: appending and transcribing block a new
  // search, but only generation blocks leaving for another industry.
  const isLocked = busy || appending || transcribing
  // The typed text lives in the screen's store. Enter and the arrow button therefore submit the
  // same value without passing it along.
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

/**
 * The permissions are worked out by the parent, because they depend on what happens to other
 * cards. Using a copy is the strictest: it is also refused during a handover, when opening and
 * planning are still allowed.
 */
type CardProps = {
  card: ReferenceTopic
  index: number
  isExpanded: boolean
  isFetching: boolean
  /**
   * Set when fetching this card's copy failed. It turns the open button into a retry and replaces
   * the text in the opened sheet.
   */
  error?: string
  canOpen: boolean
  canUse: boolean
  canPlan: boolean
  /**
   * Without an action the call is about viewing the original; with one it uses the copy in that
   * way. The function should keep its identity between renders, since the memoised card compares
   * props shallowly.
   */
  onAct(card: ReferenceTopic, action?: TopicAction): void
}

/**
 * The order is that of the buttons. "as const" keeps the literal types, so the first entry fits
 * TopicAction and the third a button variant.
 */
const actions = [
  ['original', '直接使用', 'outline'],
  ['rewrite', '仿写', 'secondary'],
  ['structured', '原创', 'outline'],
] as const

/** One found work. Its copy opens below the whole row, so that no card moves under the pointer. */
const TopicCard = memo((props: CardProps) => {
  const { card, index, isExpanded, isFetching, error, canOpen, canUse, canPlan, onAct } = props
  // Two labels stand for a missing count. Both are displayed as UNCOUNTED, without the heart or
  // the unit.
  const isCounted = card.likes !== UNCOUNTED && card.likes !== '--'
  // `aria-disabled`, so that a pressed button keeps the focus while its copy is fetched.
  const act = (isAllowed: boolean, action?: TopicAction) => ({
    'aria-disabled': !isAllowed,
    // aria-disabled does not stop clicks as the disabled attribute does, so the handler has to
    // refuse them itself.
    onClick: () => isAllowed && onAct(card, action),
  })
  // The spinner in the likes row is for a collapsed card that has no copy yet, as when a copy is
  // used without being opened first. An expanded card shows its progress in the sheet below. The
  // calendar entry refers to the library id if there is one, then to the source address, and last
  // to the card's own id.
  return (
    <article className="topic-card">
      <div className="sheet">
        <span className="rank">{rankOf(index)}</span>
        <h3 title={card.title}>{titleOf(card)}</h3>
        <p className="likes">
          {isCounted && <Heart className="icon" />}
          {isCounted ? <b>{card.likes}</b> : UNCOUNTED}
          {isCounted && '赞'}
          {isFetching && !isExpanded && !card.sourceCopy && (
            <span className="beside push" role="status">
              <Spinner />
              视频文案提取中
            </span>
          )}
          {card.sourceCopy && (
            <AddToCalendarButton
              title={card.title}
              text={card.sourceCopy}
              sourceRefs={[card.libraryId ? `library:${card.libraryId}` : card.sourceUrl || card.id]}
              disabled={!canPlan}
            />
          )}
        </p>
        <footer className="beside">
          <Button variant="ghost" size="sm" aria-expanded={isExpanded} {...act(canOpen)}>
            {error ? '重新提取原文' : isExpanded ? '收起原文案' : '查看原文案'}
            {!error && <ChevronDown className="icon" />}
          </Button>
          {actions.map(([action, label, variant]) => (
            <Button key={action} variant={variant} size="sm" {...act(canUse, action)}>
              {label}
            </Button>
          ))}
        </footer>
      </div>
      {isExpanded && <OriginalCopy {...props} />}
    </article>
  )
})

/**
 * An error takes precedence over any copy, and a copy of blanks alone counts as none. What remains
 * is either a fetch under way or a work without usable text.
 */
function OriginalCopy({ card, error, isFetching }: CardProps) {
  // Used to scroll the sheet into view when it opens and again when its text arrives. "nearest"
  // moves the page no further than needed and leaves it alone if the sheet is already fully
  // visible.
  const sheet = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it grows when its copy comes
  useEffect(() => void sheet.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }), [card.sourceCopy])
  return (
    <section ref={sheet} className="sheet original-copy">
      <header>
        <h4>ORIGINAL COPY</h4>
        <p>{card.title}</p>
      </header>
      {error ? (
        <Failure title="原文案没有取到" cause={error} />
      ) : card.sourceCopy.trim() ? (
        <p className="spoken-copy">{card.sourceCopy}</p>
      ) : (
        <p className="beside quiet" role="status">
          {isFetching && <Spinner />}
          {isFetching ? '视频文案提取中' : '该作品暂无可使用的原文案'}
        </p>
      )}
    </section>
  )
}
