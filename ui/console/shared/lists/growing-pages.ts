import { type InfiniteData, replaceEqualDeep } from '@tanstack/react-query'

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
