/*
 * Holds the state behind the library browser: the current filter, its page of copies, the opened
 * copy and the saving of favourites. A change of filter closes the opened copy and raises a turn
 * number, which goes into the list query and also dates error messages. A saved favourite is first
 * written into the cached answers shown and then confirmed by fetching them again.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useId, useRef, useState } from 'react'
import type { LibraryItem, LibraryPage } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { useLibraryDetail, useLibraryPage } from './queries.ts'

export const LIBRARY_PAGE_SIZE = 20

/**
 * The offset counts copies, not pages, and moves in steps of the page size.
 */
export type LibraryFilter = { industryId: string; keyword: string; opc: boolean; favorites: boolean; offset: number }

/** Where the last page of `total` copies begins. */
export const lastOffset = (total: number) => Math.max(0, Math.ceil(total / LIBRARY_PAGE_SIZE) - 1) * LIBRARY_PAGE_SIZE

/** The filter of the library, the page that it finds, the opened copy and the favourites. */
export function useLibraryBrowser(industryId: string) {
  const [filter, setFilter] = useState({ industryId, keyword: '', opc: false, favorites: false, offset: 0, turn: 0 })
  // Closing keeps the id, so the detail query still points at the same copy while the dialog goes
  // away.
  const [opened, setOpened] = useState<{ id?: string; open: boolean }>({ open: false })
  const [saving, setSaving] = useState<string>()
  // The turn is stored with the message, so an error vanishes as soon as another search is
  // applied.
  const [failed, setFailed] = useState<{ turn: number; message: string }>()
  // A ref changes at once, whereas the saving state shows up only in the next render. Without it
  // two quick clicks could both send a request.
  const isSaving = useRef(false)
  const { isStill } = useAccountWork()
  const client = useQueryClient()

  const { keyword, opc, favorites, offset, turn } = filter
  const list = useLibraryPage(
    { industry_id: filter.industryId, keyword, opc: opc || undefined, limit: LIBRARY_PAGE_SIZE, offset },
    { favorites, turn: useId() + turn },
  )
  const detail = useLibraryDetail(opened.id, opened)
  const close = () => setOpened(({ id }) => ({ id, open: false }))

  /** Without a change it asks for the same again. */
  function apply(change: Partial<LibraryFilter> = {}) {
    close()
    // The turn rises even when nothing else changes, which is what makes an empty change ask
    // again.
    setFilter({ ...filter, ...change, turn: turn + 1 })
  }

  const page = list.query.data
  // The list can get shorter while a later page is open. With offset 40 and a total of 40 the page
  // is empty, and lastOffset(40) gives 20.
  const hasShrunk = offset > 0 && page?.items.length === 0 && page.total <= offset
  // This sets state during the render. It does not loop on the same answer, because the new offset
  // is either 0 or below that total.
  if (hasShrunk) apply({ offset: lastOffset(page.total) })

  async function toggleFavorite({ id, favorite: was }: LibraryItem) {
    // One lock covers all copies: a click on another heart is also ignored until the current
    // request ends.
    if (isSaving.current) return
    isSaving.current = true
    setSaving(id)
    setFailed(undefined)
    try {
      const { item_id, favorite } = await cloudApi.libraryFavorite(id, !was)
      // An answer that no longer belongs to the current work is dropped before it touches the
      // cache. The finally block still releases the lock.
      if (!isStill()) return
      if (item_id !== id) throw new Error('收藏结果不一致，请刷新后重试')
      const marked = (item: LibraryItem) => (item.id === id ? { ...item, favorite } : item)
      // The cached page and detail are patched with the answer's own value, so the mark changes
      // without waiting for the refetch. Empty caches stay empty.
      client.setQueryData<LibraryPage>(list.queryKey, shown => shown && { ...shown, items: shown.items.map(marked) })
      client.setQueryData<LibraryItem>(detail.queryKey, shown => shown && marked(shown))
      // Whatever is on the screen by now; an answer that is under way may be older than the change.
      const shown = { queryKey: ['library'], predicate: isAboutCopies }
      // Cancelling has to finish first, or an older answer could land after the patch and undo it
      // on the screen.
      void client.cancelQueries(shown).then(() => client.invalidateQueries(shown))
    } catch (error) {
      setFailed({ turn, message: cleanBridgeError(error, '收藏更新失败，请重试') })
    } finally {
      isSaving.current = false
      setSaving(undefined)
    }
  }

  return {
    filter,
    apply,
    list: list.query,
    detail: detail.query,
    isOpen: opened.open,
    close,
    saving,
    toggleFavorite,
    open: (id: string) => setOpened({ id, open: true }),
    favoriteError: failed?.turn === turn ? failed.message : '',
  }
}

/**
 * Used together with the "library" key prefix: it spares the list of industries, which a favourite
 * does not alter.
 */
const isAboutCopies = ({ queryKey }: { queryKey: readonly unknown[] }) => !queryKey.includes('industries')

export type Browser = ReturnType<typeof useLibraryBrowser>
