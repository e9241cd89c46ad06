/*
 * Shows the filterable list of copies, its page buttons and a detail dialog, all driven by one
 * browser object that `Library` creates and hands down. The parts keep no filter of their own:
 * they call `apply`, which closes the detail and raises `turn`, so that the list is queried afresh
 * under a new key. A card only passes its id to `open`; the dialog then reads the separate detail
 * query, not the item of the list. The industries come from a query of their own, so when it fails
 * the list still works and just the choice of industries suffers.
 */
import { ArrowRight, ChevronLeft, ChevronRight, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { LibraryIndustry, LibraryItem } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  Button,
  Checkbox,
  classes,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  Failure,
  LoadingFace,
  NativeSelect,
  SearchInput,
  Segments,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { formatUnixTime, isUsable, originOf, sourceLinkLabel, titleOf } from './labels.ts'
import { FavoriteButton, LibraryMetrics } from './pieces.tsx'
import { type Browser, LIBRARY_PAGE_SIZE, lastOffset, useLibraryBrowser, useLibraryIndustries } from './queries.ts'

type Shown = { browser: Browser; industries: readonly LibraryIndustry[] }

/** The whole library, with its filters and the user's favourites. Another `initialIndustryId` remounts it. */
export const LibraryBrowser = ({ initialIndustryId = '', ...uses }: LibraryUses & { initialIndustryId?: string }) => (
  <Library key={initialIndustryId} industryId={initialIndustryId} {...uses} />
)

/**
 * `useLibraryBrowser` takes `industryId` merely as the first value of its filter state. That is
 * why `LibraryBrowser` also passes it as the key: without the remount, a later id would change
 * nothing.
 */
function Library({ industryId, ...uses }: LibraryUses & { industryId: string }) {
  const browser = useLibraryBrowser(industryId)
  // With `anew` the industries count as stale at once, so mounting refetches their names and
  // counts. Cached ones are shown meanwhile, and an old error is hidden while a retry runs.
  const { query: categories, industries } = useLibraryIndustries({ anew: true })
  return (
    <section className="library-browser" aria-label="行业文案库">
      <Filters browser={browser} industries={industries} />
      {categories.isError && !categories.isFetching && (
        <Failure
          title="暂时不能按行业筛选"
          cause={cleanBridgeError(categories.error, '行业分类加载失败')}
          action={
            <Button variant="outline" size="sm" onClick={() => categories.refetch()}>
              重试分类
            </Button>
          }
        />
      )}
      {browser.favoriteError && <Failure title="收藏没有保存" cause={browser.favoriteError} />}
      <Paging browser={browser} />
      <Copies key={browser.filter.turn} browser={browser} industries={industries} />
      <DetailDialog browser={browser} industries={industries} {...uses} />
    </section>
  )
}

const shelves = [
  { value: 'all', label: '全部文案' },
  { value: 'favorites', label: '我的收藏' },
] as const

/**
 * The keyword stays local until the form is submitted, so typing starts no query, while the other
 * controls apply at once. A change of filter also sends offset 0, because an offset such as 40 may
 * lie beyond the end of the new result. The refresh button passes nothing and so reloads the same
 * page.
 */
function Filters({ browser: { filter, apply }, industries }: Shown) {
  const [keyword, setKeyword] = useState('')
  return (
    <div className="library-filters">
      <Segments
        label="文案范围"
        options={shelves}
        value={filter.favorites ? 'favorites' : 'all'}
        onChange={shelf => apply({ favorites: shelf === 'favorites', offset: 0 })}
      />
      <Button variant="ghost" size="sm" onClick={() => apply()}>
        <RefreshCw className="icon" />
        刷新
      </Button>
      <form
        className="beside"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // the state.
          event.preventDefault()
          // Typed text that was not submitted is not part of the filter: when another control
          // applies, the last submitted keyword still holds.
          apply({ keyword: keyword.trim(), offset: 0 })
        }}
      >
        <NativeSelect
          aria-label="行业分类"
          value={filter.industryId}
          onChange={event => apply({ industryId: event.target.value, offset: 0 })}
        >
          <option value="">全部行业</option>
          {industries.map(({ id, name, count }) => (
            <option key={id} value={id}>{`${name}（${count}）`}</option>
          ))}
        </NativeSelect>
        <SearchInput
          aria-label="关键词"
          placeholder="搜索标题、作者或正文"
          maxLength={100}
          value={keyword}
          onChange={event => setKeyword(event.target.value)}
        />
        <Button type="submit" variant="secondary">
          搜索
        </Button>
        <Checkbox label="仅 OPC" checked={filter.opc} onChange={opc => apply({ opc, offset: 0 })} />
      </form>
    </div>
  )
}

/** The page buttons. Their line is reserved while a page loads, so that nothing below moves. */
function Paging({ browser: { filter, apply, list } }: { browser: Browser }) {
  const { offset } = filter
  // A total of 0 hides the buttons. That covers a failed query and also the first load of a new
  // turn, which has no data yet; the spinner beside the buttons therefore appears only when a page
  // already shown is refetched, as after a change of favourites.
  const total = list.isError ? 0 : (list.data?.total ?? 0)
  // Pages count from 1. With 20 to a page and a total of 45, `lastOffset` gives 40 and this gives
  // page 3.
  const pageAt = (at: number) => Math.floor(at / LIBRARY_PAGE_SIZE) + 1
  // The lower end is held here, the upper end by the disabled button: at offset 40 of 45, 40 + 20
  // reaches the total and there is no next page.
  const turn = (pages: number) => () => apply({ offset: Math.max(0, offset + pages * LIBRARY_PAGE_SIZE) })
  return (
    <div className="library-paging beside">
      {total > 0 && (
        <>
          <p className="quiet">{`共 ${total} 条 · 第 ${pageAt(offset)} / ${pageAt(lastOffset(total))} 页`}</p>
          {list.isFetching && (
            <p className="beside quiet" role="status">
              <Spinner />
              正在加载文案库...
            </p>
          )}
          <Button variant="ghost" size="sm" className="push" disabled={offset === 0} onClick={turn(-1)}>
            <ChevronLeft className="icon" />
            上一页
          </Button>
          <Button variant="ghost" size="sm" disabled={offset + LIBRARY_PAGE_SIZE >= total} onClick={turn(1)}>
            下一页
            <ChevronRight className="icon" />
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * Keyed by `turn` in `Library`, so each `apply` builds it anew and no scroll position carries over
 * from the earlier list.
 */
function Copies({ browser, industries }: Shown) {
  const { list, filter, apply } = browser
  // Checked before the data, since a failed refetch can leave an older answer in `data`. The retry
  // goes through `apply`, which keeps the filter but asks under a new key.
  if (list.isError)
    return (
      <FailedFace
        title="文案库没有打开"
        text={cleanBridgeError(list.error, '文案库加载失败，请重试')}
        onRetry={() => apply()}
      />
    )
  // Only a first load ends here. During a background refetch the data remains and the cards stay
  // in place.
  if (!list.data) return <LoadingFace label="正在加载文案库..." />
  if (list.data.items.length === 0)
    return filter.favorites ? (
      <EmptyFace title="暂无符合条件的收藏" text="可调整筛选条件，或在全部文案中收藏内容。" />
    ) : (
      <EmptyFace title="暂无符合条件的文案" text="可调整筛选条件；尚未采集的行业会保持为空。" />
    )
  return (
    <div className="library-cards scrolls">
      {list.data.items.map(item => (
        <Card key={item.id} item={item} browser={browser} industries={industries} />
      ))}
    </div>
  )
}

/**
 * Tags serve as React keys, so repeated ones are dropped first: a, b, a becomes a, b. The badge
 * follows `can_reference` alone, whereas the dialog also asks `isUsable` for a script that isn't
 * blank.
 */
const Card = ({ item, browser, industries }: Shown & { item: LibraryItem }) => (
  <article className="sheet library-card">
    <h3 title={item.title}>{titleOf(item)}</h3>
    <div className="beside">
      <p className="quiet cut">{originOf(item, industries)}</p>
      <FavoriteButton item={item} browser={browser} />
    </div>
    <LibraryMetrics item={item} />
    <footer className="beside">
      <ul>
        {[...new Set(item.tags)].map(tag => (
          <li key={tag} className="badge">
            {tag}
          </li>
        ))}
      </ul>
      <span className={classes('badge', item.can_reference && 'done')}>
        {item.can_reference ? '可引用二创' : '正文尚未就绪'}
      </span>
      <Button variant="link" onClick={() => browser.open(item.id)}>
        查看详情
        <ArrowRight className="icon" />
      </Button>
    </footer>
  </article>
)

/** The actions for a copy of the library. */
type LibraryUses = {
  /**
   * While true, the dialog can be read and favourites can be changed, but the buttons that use the
   * copy are disabled.
   */
  busy: boolean
  /**
   * Receives the copy from the detail query; the dialog closes right after the call.
   */
  onGenerate(item: LibraryItem, action: 'rewrite' | 'structured'): void
  /**
   * Without it the button for direct use is not rendered. The dialog doesn't close itself after
   * this call.
   */
  onUseOriginal?(item: LibraryItem): void
}

type DetailProps = LibraryUses & { browser: Browser; industries: readonly LibraryIndustry[] }

/** Everything that the library knows of one copy. */
function DetailDialog({ browser, industries, busy, onGenerate, onUseOriginal }: DetailProps) {
  // `close` keeps the opened id and only clears the open flag, so the content doesn't lose its
  // copy at the moment of closing.
  const { detail, isOpen, close, favoriteError } = browser
  // After a failed refetch the older answer is ignored, so that the failure and its retry are
  // shown instead.
  const item = detail.isError ? undefined : detail.data
  // The one gate for every action on the copy. A running fetch closes it too, because reopening a
  // copy may first show an earlier answer, whose text could differ from the one on its way.
  const usable = item && !busy && !detail.isFetching && isUsable(item) ? item : undefined
  // Called while rendering, it returns the click handler for one action.
  const generate = (action: 'rewrite' | 'structured') => () => {
    if (usable) onGenerate(usable, action)
    close()
  }
  return (
    <Dialog open={isOpen} onOpenChange={close}>
      <DialogContent className="library-detail">
        <DialogHeader>
          <DialogTitle>{item?.title || '文案详情'}</DialogTitle>
          <DialogDescription>{item && originOf(item, industries)}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {item ? (
            <Detail item={item} />
          ) : detail.isFetching ? (
            <LoadingFace label="正在加载详情..." />
          ) : (
            <FailedFace
              title="这条文案没有打开"
              text={cleanBridgeError(detail.error, '文案详情加载失败，请重试')}
              retryLabel="重试详情"
              onRetry={() => detail.refetch()}
            />
          )}
        </DialogBody>
        {favoriteError && <Failure title="收藏没有保存" cause={favoriteError} />}
        <DialogFooter>
          <div className="note">{item && <FavoriteButton item={item} browser={browser} />}</div>
          <Button variant="ghost" onClick={close}>
            关闭
          </Button>
          {onUseOriginal && (
            <Button variant="outline" disabled={!usable} onClick={() => usable && onUseOriginal(usable)}>
              直接使用
            </Button>
          )}
          <Button variant="secondary" disabled={!usable} onClick={generate('rewrite')}>
            引用仿写
          </Button>
          <Button disabled={!usable} onClick={generate('structured')}>
            引用原创
          </Button>
        </DialogFooter>
        {item && !isUsable(item) && <p className="quiet unusable">可用的转写或整理文案尚未就绪，暂不能引用二创。</p>}
      </DialogContent>
    </Dialog>
  )
}

function Detail({ item }: { item: LibraryItem }) {
  const link = sourceLinkLabel(item.source_url)
  // Each row is a name, a value and perhaps a note. The name is also the React key, so the names
  // must differ from one another; an empty value is shown as a dash.
  const facts = [
    ['来源 ID', item.source_id],
    [link.label, item.source_url, link.note],
    ['发布时间', formatUnixTime(item.published_at)],
    ['采集时间', formatUnixTime(item.captured_at)],
    ['指标采集时间', formatUnixTime(item.metrics_captured_at)],
    ['版本', item.version],
  ]
  // Both versions of the text are listed here, while `scriptOf` picks just one. Text of nothing
  // but whitespace counts as absent and gives way to the third entry.
  const texts = [
    ['原始转写', item.transcript, '暂无原始转写'],
    ['整理文案', item.clean_script, '暂无整理文案'],
    ['OCR文字', item.ocr, '暂无OCR文字'],
  ]
  return (
    <>
      <LibraryMetrics item={item} />
      <dl className="facts">
        {facts.map(([name, value, note]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value || '—'}</dd>
            {note && <dd className="quiet">{note}</dd>}
          </div>
        ))}
      </dl>
      <div className="texts stack">
        {texts.map(([name, words, none]) => (
          <section key={name}>
            <h3>{name}</h3>
            <p className={words?.trim() ? 'spoken-copy' : 'quiet'}>{words?.trim() || none}</p>
          </section>
        ))}
      </div>
    </>
  )
}
