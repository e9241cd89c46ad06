/*
 * Reads whole record lists page by page for TanStack Query, and marks cached console data as stale
 * after a write. The keys built here start with the same prefix, which is what lets one
 * invalidation reach the entire console or just a group of it. A catalogue is returned complete or
 * not at all: a change noticed between pages rejects the read.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { ConsoleRecord, RecordKind, RecordPage } from '#common/console/records.ts'
import { listRecords, onceMore, workspaceScopeKey } from './request.ts'

const PAGE = 100
const MOST = 1000

/** Fetches all pages of a list. Fails if the list changes or the enterprise is switched meanwhile. */
export async function fetchCatalogPages<Row extends { id: string }>(
  fetchPage: (offset: number) => Promise<RecordPage<Row>>,
  scopeKey: () => string,
): Promise<RecordPage<Row>> {
  const start = scopeKey()
  const checkScope = () => {
    if (scopeKey() !== start) throw new Error('企业已切换，请重新加载')
  }
  const moved = () => new Error('列表已更新，请重新加载')
  const items: Row[] = []
  const seen = new Set<string>()
  let known: number | null = null
  // With these limits the offsets run from 0 to 900, so ten requests at most.
  for (let offset = 0; offset < MOST; offset += PAGE) {
    checkScope()
    const page = await fetchPage(offset)
    checkScope()
    const { total } = page
    if (!Number.isInteger(total) || total < 0 || total > MOST) throw new Error('记录过多，请缩小搜索范围')
    if (known !== null && known !== total) throw moved()
    known = total
    for (const { id } of page.items) seen.add(id)
    items.push(...page.items)
    // A row that moved to the next page between two requests shows up as a repeated id: 200 items
    // but 199 ids.
    if (page.items.length > PAGE || seen.size !== items.length) throw moved()
    // Has to come before the check for short pages, since the last page may be short: with a total
    // of 250 it has 50 rows.
    if (items.length === total) return { items, total }
    if (page.items.length < PAGE || items.length > total) throw moved()
  }
  throw new Error('记录过多，请缩小搜索范围')
}

export const consoleKey = (...parts: readonly unknown[]) => ['private-customer', ...parts] as const

export const useRecordCatalog = <Row extends ConsoleRecord = ConsoleRecord>(kind: RecordKind, q = '') =>
  useQuery({
    queryKey: consoleKey('catalog', kind, q),
    queryFn: () => fetchCatalogPages(offset => listRecords<Row>(kind, q, offset), workspaceScopeKey),
    retry: onceMore,
  })

/**
 * Invalidates all queries of the console after a write. The promise resolves when the visible ones have been fetched
 * again.
 */
export function useConsoleRefresh(): (options?: { throwOnError: boolean }) => Promise<void> {
  const queries = useQueryClient()
  // Without `throwOnError` the promise also resolves when fetching again has failed.
  return options => queries.invalidateQueries({ queryKey: consoleKey() }, options)
}

/** The same for one group of queries. */
export function useConsoleRefreshOf(): (...group: readonly unknown[]) => Promise<void> {
  const queries = useQueryClient()
  return (...group) => queries.invalidateQueries({ queryKey: consoleKey(...group) })
}
