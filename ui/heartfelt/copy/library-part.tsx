/*
 * Shows the library's heartfelt copies as cards, with a keyword search, categories and paging, and
 * passes a clicked copy to the caller. `useCopySearch` owns the filter and the query, and the
 * header, the cards and the pager all draw on its one result. A change of the filter shows in the
 * controls at once, while the request follows after a short pause; until the answer arrives, the
 * previous cards stay, marked as loading.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Check, ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { HEARTFELT_CATEGORIES } from '#common/heartfelt/styles.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import {
  Button,
  Choices,
  EmptyFace,
  FailedFace,
  LoadingFace,
  oneStop,
  SearchInput,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'

type Props = {
  chosenId: string | undefined
  /** The id of the copy that is loading. */
  openingId: string | undefined
  /**
   * Blocks the cards only: searching, choosing a category and paging still work.
   */
  disabled: boolean
  onOpen(item: LibraryItem): void
}

const categories = ['', ...HEARTFELT_CATEGORIES].map(value => ({ value, label: value || '全部' }))

/** The first half of the page: copies of the library to start from. */
export function LibraryPart(props: Props) {
  // Called once and handed down, because each call of the hook would keep a filter of its own.
  const search = useCopySearch()
  const { filter, narrow, total } = search
  return (
    <section className="sheet heartfelt-library" aria-labelledby="heartfelt-library">
      <header>
        <h2 id="heartfelt-library">选择文案</h2>
        <span className="quiet">{total} 条</span>
        <SearchInput
          aria-label="搜索走心文案"
          placeholder="搜索文案正文"
          maxLength={100}
          value={filter.keyword}
          onChange={event => narrow({ keyword: event.target.value })}
        />
      </header>
      <Choices
        label="文案分类"
        value={filter.category}
        options={categories}
        onChange={category => narrow({ category })}
      />
      <Copies key={`${filter.category}:${filter.offset}`} search={search} {...props} />
      <Paging search={search} />
    </section>
  )
}

/**
 * Takes the first tag that is a known category; an item without one, or without tags, gets the
 * general label.
 */
const categoryOf = ({ tags }: LibraryItem) => tags?.find(tag => HEARTFELT_CATEGORIES.includes(tag)) ?? '走心文案'

/**
 * Its key in the parent holds the category and the offset, so another page or category mounts a
 * new list that starts at the top.
 */
function Copies({ search, chosenId, openingId, disabled, onOpen }: Props & { search: CopySearch }) {
  const { items, loading, error, retry } = search
  // Comes before the items, as a failed refetch of the same search can leave its earlier items in
  // place.
  if (error) return <FailedFace title="文案没有打开" text={error} onRetry={retry} />
  if (!items) return <LoadingFace label="正在加载文案…" />
  // Waits for the end of loading; the empty result of the previous search would otherwise be shown
  // as the answer to the new one.
  if (items.length === 0 && !loading) return <EmptyFace title="暂无匹配文案" text="换一个分类或关键词试试。" />
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
    <div
      ref={oneStop}
      className="copy-cards scrolls"
      role="group"
      aria-label="选择文案"
      aria-busy={loading}
      // Focusable while its buttons are disabled, so that it can be scrolled by keyboard.
      tabIndex={disabled ? 0 : undefined}
    >
      {items.map(item => {
        // If the chosen copy is being opened again, the spinner takes the place of its check mark.
        const isChosen = item.id === chosenId
        return (
          <button
            key={item.id}
            type="button"
            className="choice"
            aria-pressed={isChosen}
            disabled={disabled}
            title={item.title}
            onClick={() => onOpen(item)}
          >
            <small className="quiet">{categoryOf(item)}</small>
            <span>{item.title}</span>
            {item.id === openingId ? <Spinner /> : isChosen && <Check className="icon" />}
          </button>
        )
      })}
    </div>
  )
}

/**
 * `loading` is set by the very click that changes the filter, so a page can't be turned twice
 * before its answer is in.
 */
const Paging = ({ search: { page, pages, isLast, loading, back, forward } }: { search: CopySearch }) => (
  <nav className="pager" aria-label="走心文案分页">
    <Button variant="ghost" size="sm" disabled={page === 1 || loading} onClick={back}>
      <ChevronLeft className="icon" />
      上一页
    </Button>
    <span>
      {page} / {pages}
    </span>
    <Button variant="ghost" size="sm" disabled={isLast || loading} onClick={forward}>
      下一页
      <ChevronRight className="icon" />
    </Button>
  </nav>
)

/**
 * Both the limit of a request and the step of the offset; if the two differed, paging would skip
 * or repeat copies.
 */
const HEARTFELT_PAGE_SIZE = 18
const PAUSE_MS = 250

const everything = { category: '', keyword: '', offset: 0 }

/** Searches the copies of the library; typing is debounced. */
function useCopySearch() {
  const [filter, setFilter] = useState(everything)
  // The filter that the query runs on. It is undefined until the first pause has passed, which
  // keeps the query disabled.
  const [asked, setAsked] = useState<typeof everything>()
  useEffect(() => {
    // Stores the same object as `filter`, because `loading` compares the two by identity. Each
    // change cancels the timer before it, so of five quick keystrokes only the last is asked for.
    const timer = setTimeout(() => setAsked(filter), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [filter])

  const { category, keyword, offset } = asked ?? everything
  const { data, error, isFetching, isPlaceholderData, refetch } = useQuery({
    queryKey: ['heartfelt-copies', accountKey(useSession()), asked],
    // Reads the values from `asked`, in step with the query key, and not from the newer `filter`.
    queryFn: () =>
      cloudApi.libraryItems({
        industry_id: 'heartfelt',
        heartfelt_category: category,
        keyword: keyword.trim(),
        offset,
        limit: HEARTFELT_PAGE_SIZE,
      }),
    enabled: asked !== undefined,
    placeholderData: keepPreviousData,
    networkMode: 'always',
    refetchOnWindowFocus: false,
    retry: false,
    staleTime: 60_000,
  })

  /** The last known total: a failed search doesn't reset it. */
  const [total, setTotal] = useState(0)
  // Setting state while rendering makes React render again at once; the comparison ends this after
  // one round.
  if (data && data.total !== total) setTotal(data.total)
  const turned = (by: number) => () =>
    setFilter({ ...filter, offset: Math.max(0, filter.offset + by * HEARTFELT_PAGE_SIZE) })
  // With a total of 40 there are ceil(40 / 18) = 3 pages. Offset 36 is page 36 / 18 + 1 = 3, and
  // the last one, as 36 + 18 = 54 reaches the total. With a total of 0 the pager shows 1 / 1.
  return {
    filter,
    // Returns to the first page, as the narrower result may not reach the current offset.
    narrow: (change: Partial<typeof everything>) => setFilter({ ...filter, offset: 0, ...change }),
    items: data?.items,
    total,
    page: filter.offset / HEARTFELT_PAGE_SIZE + 1,
    pages: Math.max(1, Math.ceil(total / HEARTFELT_PAGE_SIZE)),
    isLast: filter.offset + HEARTFELT_PAGE_SIZE >= total,
    back: turned(-1),
    forward: turned(1),
    loading: asked !== filter || isFetching || isPlaceholderData,
    error: error && !isFetching ? cleanBridgeError(error, '文案加载失败') : '',
    // `error` is empty while fetching, so a retry replaces the failure with the loading face.
    retry: () => void refetch(),
  }
}

type CopySearch = ReturnType<typeof useCopySearch>
