import {
  type InfiniteData,
  keepPreviousData,
  replaceEqualDeep,
  useInfiniteQuery,
  useQuery,
} from '@tanstack/react-query'
import { type ChangeEvent, useMemo, useState } from 'react'
import type { RecordPage } from '#common/console/records.ts'
import { onEnter } from '#ui/kit/parts/index.ts'
import { consoleKey } from '../requests/catalog.ts'
import type { onceMore } from '../requests/request.ts'

/** Helpers for lists and threads that load page by page. */

type Pages = InfiniteData<{ items: readonly { id: string }[] }>

/**
 * For `structuralSharing` of React Query. A new message shifts all rows, but unchanged ones keep their object identity,
 * so that only new and changed rows are rendered.
 */
export function keepRows(before: unknown, now: unknown): unknown {
  const known = new Map((before as Pages | undefined)?.pages.flatMap(({ items }) => items.map(row => [row.id, row])))
  const { pages, pageParams } = now as Pages
  return {
    pageParams,
    pages: pages.map(page => ({ ...page, items: page.items.map(row => replaceEqualDeep(known.get(row.id), row)) })),
  }
}

type Growing = { isFetching: boolean; fetchNextPage(): Promise<unknown>; refetch(): Promise<unknown> }

/** Fetches a further page at once. That cancels a running refetch, which is therefore repeated afterwards. */
export async function readFurther({ isFetching, fetchNextPage, refetch }: Growing): Promise<void> {
  await fetchNextPage()
  if (isFetching) await refetch()
}

export type ListState<Row> = {
  rows: readonly Row[]
  total: number
  /** The first answer is still missing. */
  loading: boolean
  /** Why there are no rows. */
  failure: string
  /** A refetch is running; the old rows stay on the screen. */
  refreshing: boolean
  retry(): void
}

const failureOf = (error: unknown) => (error instanceof Error ? error.message : error ? String(error) : '')

/** The list state of a query that returns all rows at once. */
export const listStateOf = <Row>(
  query: { data: unknown; error: Error | null; isFetching: boolean; refetch(): unknown },
  rows: readonly Row[],
): ListState<Row> => ({
  rows,
  total: rows.length,
  loading: !query.data && !query.error,
  failure: query.data ? '' : failureOf(query.error),
  refreshing: query.isFetching && query.data !== undefined,
  retry: () => void query.refetch(),
})

/** A filter whose input is applied by a button or Enter. */
export function useFilter<Filter extends object>(initial: Filter) {
  const [typed, setTyped] = useState(initial)
  const [applied, setApplied] = useState(initial)
  return {
    typed,
    applied,
    type: (part: Partial<Filter>) => setTyped(current => ({ ...current, ...part })),
    apply: (part: Partial<Filter> = {}) => {
      const next = { ...typed, ...part }
      setTyped(next)
      setApplied(next)
    },
    clear() {
      setTyped(initial)
      setApplied(initial)
    },
  }
}

/** The props of the field that searches by name; Enter applies the filter. */
export const searchField = (
  { typed, type }: { typed: { q: string }; type(part: { q: string }): void },
  search: () => void,
) => ({
  maxLength: 100,
  value: typed.q,
  onChange: (event: ChangeEvent<HTMLInputElement>) => type({ q: event.target.value }),
  onKeyDown: onEnter(search),
})

/** The same for a list without a search button: there, emptying the field ends the search. */
export const searchFieldWithoutButton = (filter: ReturnType<typeof useFilter<{ q: string }>>) => ({
  ...searchField(filter, () => filter.apply()),
  onChange: ({ target: { value: q } }: ChangeEvent<HTMLInputElement>) => (q ? filter.type({ q }) : filter.apply({ q })),
})

type Source<Row, Page extends RecordPage<Row> = RecordPage<Row>> = {
  /** The query key: its group and all parameters of the request. */
  key: readonly unknown[]
  read(offset: number, signal: AbortSignal): Promise<Page>
  size?: number
  enabled?: boolean
  /** By default a failure is shown without a retry. */
  retry?: false | typeof onceMore
}

/**
 * A list with pages, which are turned by buttons. If deletions have emptied the present page, it goes to the last one.
 */
export function usePagedList<Row, Page extends RecordPage<Row> = RecordPage<Row>>({
  key,
  read,
  size = 100,
  enabled,
  retry = false,
  blank = false,
}: Source<Row, Page> & {
  /** Clears the list while another page is loading; otherwise the old rows stay. */
  blank?: boolean
}) {
  const identity = JSON.stringify(key)
  const [place, setPlace] = useState({ identity, offset: 0 })
  const go = (next: number) => setPlace({ identity, offset: Math.max(0, next) })
  // Another filter or page size, also a former one, begins at the first page.
  if (place.identity !== identity) go(0)
  const offset = place.identity === identity ? place.offset : 0
  const query = useQuery({
    queryKey: consoleKey(...key, offset),
    queryFn: ({ signal }) => read(offset, signal),
    placeholderData: (previous, before) =>
      !blank && before && JSON.stringify(before.queryKey.slice(1, -1)) === identity
        ? keepPreviousData(previous)
        : undefined,
    enabled,
    retry,
  })
  const { data } = query
  const total = data?.total ?? 0
  if (data && !query.isPlaceholderData && data.items.length === 0 && offset > 0)
    go(Math.min(offset, Math.ceil(total / size) * size) - size)
  return {
    ...listStateOf(query, data?.items ?? []),
    /** The whole answer, which may contain more than rows. */
    answer: data,
    total,
    offset,
    size,
    hasNext: offset + size < total,
    first: () => go(0),
    next: () => go(offset + size),
    previous: () => go(offset - size),
  }
}

/** A list that grows page by page, by a button or by scrolling. A row that moved between two pages is listed once. */
export function useGrowingList<Row extends { id: string }, Page extends RecordPage<Row> & { has_more?: boolean }>({
  key,
  read,
  size = 100,
  enabled,
  retry = false,
}: Source<Row, Page>) {
  const query = useInfiniteQuery({
    queryKey: consoleKey(...key),
    queryFn: ({ pageParam, signal }) => read(pageParam, signal),
    initialPageParam: 0,
    getNextPageParam: (last: Page, pages) => {
      const count = pages.reduce((sum, page) => sum + page.items.length, 0)
      return last.items.length > 0 && (last.has_more ?? count < last.total) ? count : undefined
    },
    structuralSharing: keepRows,
    enabled,
    retry,
  })
  const { data, error, refetch } = query
  const rows = useMemo(
    () => [...new Map(data?.pages.flatMap(({ items }) => items).map(row => [row.id, row])).values()],
    [data],
  )
  return {
    ...listStateOf(query, rows),
    total: data?.pages[0]?.total ?? 0,
    size,
    pages: data?.pages ?? [],
    hasMore: query.hasNextPage,
    loadingMore: query.isFetchingNextPage,
    moreFailed: query.isFetchNextPageError ? failureOf(error) : '',
    async more() {
      if (!query.hasNextPage || query.isFetchingNextPage) return
      // Fetching the next page would cancel a running refetch, or be cancelled by it.
      if (query.isFetching) await refetch({ cancelRefetch: false })
      void query.fetchNextPage()
    },
  }
}

/**
 * The row that a confirmation is about, in its newest version from the list: with an outdated version a colleague's
 * change would have every attempt refused. The confirmation closes when the row disappears.
 */
export function useRowInQuestion<Row extends { id: string }>(rows: readonly Row[]) {
  const [id, setId] = useState('')
  const row = rows.find(row => row.id === id) ?? null
  if (id && !row) setId('')
  return [row, (next: Row | null) => setId(next?.id ?? '')] as const
}
