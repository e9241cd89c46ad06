import { ArrowRight, ChevronLeft, ChevronRight, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { LibraryIndustry, LibraryItem } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  Button,
  Checkbox,
  classes,
  EmptyFace,
  FailedFace,
  Failure,
  LoadingFace,
  NativeSelect,
  SearchInput,
  Segments,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { DetailDialog, type LibraryUses } from './detail-dialog.tsx'
import { originOf, titleOf } from './labels.ts'
import { FavoriteButton, LibraryMetrics } from './pieces.tsx'
import { useLibraryIndustries } from './queries.ts'
import { type Browser, LIBRARY_PAGE_SIZE, lastOffset, useLibraryBrowser } from './use-browser.ts'

type Shown = { browser: Browser; industries: readonly LibraryIndustry[] }

/** The whole library with its filters and the user's favourites. Another `initialIndustryId` begins it anew. */
export const LibraryBrowser = ({ initialIndustryId = '', ...uses }: LibraryUses & { initialIndustryId?: string }) => (
  <Library key={initialIndustryId} industryId={initialIndustryId} {...uses} />
)

function Library({ industryId, ...uses }: LibraryUses & { industryId: string }) {
  const browser = useLibraryBrowser(industryId)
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
          event.preventDefault()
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

/** Its line stays while a page is on its way, so that nothing below it moves. */
function Paging({ browser: { filter, apply, list } }: { browser: Browser }) {
  const { offset } = filter
  const total = list.isError ? 0 : (list.data?.total ?? 0)
  const pageAt = (at: number) => Math.floor(at / LIBRARY_PAGE_SIZE) + 1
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

function Copies({ browser, industries }: Shown) {
  const { list, filter, apply } = browser
  if (list.isError)
    return (
      <FailedFace
        title="文案库没有打开"
        text={cleanBridgeError(list.error, '文案库加载失败，请重试')}
        onRetry={() => apply()}
      />
    )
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
