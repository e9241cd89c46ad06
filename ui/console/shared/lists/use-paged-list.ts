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

/** What the lists and threads that grow page by page have in common. */

type Pages = InfiniteData<{ items: readonly { id: string }[] }>

/**
 * For `structuralSharing`. One new message moves all rows to other places: each stays the object that it was unless it
 * has changed itself, so that only what is new is drawn.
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

/** Reads a further page at once. That breaks off a refresh, and what it would have brought is read afterwards. */
export async function readFurther({ isFetching, fetchNextPage, refetch }: Growing): Promise<void> {
  await fetchNextPage()
  if (isFetching) await refetch()
}

export type ListState<Row> = {
  rows: readonly Row[]
  total: number
  /** Nothing is there yet. */
  loading: boolean
  /** Why nothing is there. */
  failure: string
  /** Older rows stay on the screen meanwhile. */
  refreshing: boolean
  retry(): void
}

const failureOf = (error: unknown) => (error instanceof Error ? error.message : error ? String(error) : '')

/** A query that gives all its rows at once, as a list with its faces. */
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

/** Typed, and applied by a press or Enter; a new filter begins at the first page. */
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

/** What the field of a filter's name needs; Enter searches. */
export const searchField = (
  { typed, type }: { typed: { q: string }; type(part: { q: string }): void },
  search: () => void,
) => ({
  maxLength: 100,
  value: typed.q,
  onChange: (event: ChangeEvent<HTMLInputElement>) => type({ q: event.target.value }),
  onKeyDown: onEnter(search),
})

type Source<Row, Page extends RecordPage<Row> = RecordPage<Row>> = {
  /** The query's group and everything that changes what it reads. */
  key: readonly unknown[]
  read(offset: number, signal: AbortSignal): Promise<Page>
  size?: number
  enabled?: boolean
  /** By default a failure is told at once. */
  retry?: false | typeof onceMore
}

/** One page at a time, turned by buttons. A page that deletions have emptied gives way to the last one. */
export function usePagedList<Row, Page extends RecordPage<Row> = RecordPage<Row>>({
  key,
  read,
  size = 100,
  enabled,
  retry = false,
  blank = false,
}: Source<Row, Page> & {
  /** Another page is empty until it has come; otherwise the rows before it stay. */
  blank?: boolean
}) {
  const identity = JSON.stringify(key)
  const [place, setPlace] = useState({ identity, offset: 0 })
  const offset = place.identity === identity ? place.offset : 0
  const go = (next: number) => setPlace({ identity, offset: Math.max(0, next) })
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
    /** The whole answer, for what it tells beside the rows. */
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

/** Grows page by page, by a button or by scrolling. A row that moved up between two pages stands there once. */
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
      // A refresh that is under way would be thrown away otherwise, or take this press with it.
      if (query.isFetching) await refetch({ cancelRefetch: false })
      void query.fetchNextPage()
    },
  }
}

/**
 * The row that a question is about, such as the one before a deletion, as its list has it by now: with the version of
 * the press a colleague's change would refuse every further answer. The question ends with the row.
 */
export function useRowInQuestion<Row extends { id: string }>(rows: readonly Row[]) {
  const [id, setId] = useState('')
  const row = rows.find(row => row.id === id) ?? null
  if (id && !row) setId('')
  return [row, (next: Row | null) => setId(next?.id ?? '')] as const
}
