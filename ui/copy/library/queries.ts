import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useId, useMemo, useRef, useState } from 'react'
import { matches } from '#common/checks.ts'
import type { LibraryIndustry, LibraryItem, LibraryPage } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi, type Filters } from '#ui/creation/cloud/cloud-api.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'

/** No refetching when the window is focused or online again: the list must not change while it is being read. */
const calm = { networkMode: 'always', refetchOnWindowFocus: false, refetchOnReconnect: false } as const
const noIndustries: readonly LibraryIndustry[] = []

const useLibraryKey = (...what: unknown[]) => ['library', useSession().user?.id, ...what]

export function useLibraryIndustries({ anew = false } = {}) {
  const query = useQuery({
    ...calm,
    queryKey: useLibraryKey('industries'),
    queryFn: cloudApi.libraryIndustries,
    enabled: useSession().user !== null,
    staleTime: anew ? 0 : 60_000,
    retry: 1,
  })
  return { query, industries: query.data ?? noIndustries }
}

type PageOptions = {
  favorites?: boolean
  enabled?: boolean
  retry?: number
  /** Part of the query key: another value shows nothing of an earlier answer. */
  turn?: string
}

/** One page of the library or of the user's favourites. */
function useLibraryPage(filters: Filters, { favorites = false, turn, ...options }: PageOptions = {}) {
  const queryKey = useLibraryKey('page', filters, favorites, turn)
  const queryFn = () => cloudApi.libraryItems(filters, favorites)
  return { queryKey, query: useQuery({ ...calm, queryKey, queryFn, retry: 0, ...(turn && { gcTime: 0 }), ...options }) }
}

/** A copy with its texts, refetched whenever it is opened. While `isFetching` an earlier answer may be shown. */
export function useLibraryDetail(id: string | undefined, { open, retry = 0 }: { open: boolean; retry?: number }) {
  const queryKey = useLibraryKey('detail', id)
  const queryFn = () => cloudApi.libraryDetail(id ?? '')
  return { queryKey, query: useQuery({ ...calm, queryKey, queryFn, enabled: open && id !== undefined, retry }) }
}

const isIndustryId = matches(/^[a-z][a-z0-9-]{0,39}$/)
const preferenceKey = (userId: string | null) => `morvia-agent:industry-preference:v1:${userId ?? 'preview'}`

function storedPreference(key: string): string | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? 'null')
    return isIndustryId(stored) ? stored : null
  } catch {
    return null
  }
}

/** The user's own industry, which is stored on this machine, and its newest copies. */
export function useIndustryPreference(userId: string | null) {
  const key = preferenceKey(userId)
  const stored = useMemo(() => storedPreference(key), [key])
  const [saved, setSaved] = useState<{ key: string; id: string | null }>()
  const preferredIndustryId = saved?.key === key ? saved.id : stored
  const { query: categories, industries } = useLibraryIndustries()
  const { query: latest } = useLibraryPage(
    { industry_id: preferredIndustryId, limit: 10, offset: 0 },
    { enabled: preferredIndustryId !== null, retry: 1 },
  )
  return {
    preferredIndustryId,
    industries,
    categories,
    latest,
    preferredIndustry: industries.find(({ id }) => id === preferredIndustryId),

    /** Returns whether it was stored. */
    savePreference(id: string | null): boolean {
      if (id !== null && !(isIndustryId(id) && industries.some(industry => industry.id === id))) return false
      try {
        localStorage.setItem(key, JSON.stringify(id))
      } catch {
        return false
      }
      setSaved({ key, id })
      return true
    },
  }
}

export type IndustryPreference = ReturnType<typeof useIndustryPreference>

export const LIBRARY_PAGE_SIZE = 20

type LibraryFilter = { industryId: string; keyword: string; opc: boolean; favorites: boolean; offset: number }

/** The offset of the last page. */
export const lastOffset = (total: number) => Math.max(0, Math.ceil(total / LIBRARY_PAGE_SIZE) - 1) * LIBRARY_PAGE_SIZE

/** The state of the library browser: the filter and its page, the opened copy, and the favourites. */
export function useLibraryBrowser(industryId: string) {
  const [filter, setFilter] = useState({ industryId, keyword: '', opc: false, favorites: false, offset: 0, turn: 0 })
  const [opened, setOpened] = useState<{ id?: string; open: boolean }>({ open: false })
  const [saving, setSaving] = useState<string>()
  const [failed, setFailed] = useState<{ turn: number; message: string }>()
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

  /** Changes the filter; without a change it reloads the page. */
  function apply(change: Partial<LibraryFilter> = {}) {
    close()
    setFilter({ ...filter, ...change, turn: turn + 1 })
  }

  const page = list.query.data
  const hasShrunk = offset > 0 && page?.items.length === 0 && page.total <= offset
  if (hasShrunk) apply({ offset: lastOffset(page.total) })

  async function toggleFavorite({ id, favorite: was }: LibraryItem) {
    if (isSaving.current) return
    isSaving.current = true
    setSaving(id)
    setFailed(undefined)
    try {
      const { item_id, favorite } = await cloudApi.libraryFavorite(id, !was)
      if (!isStill()) return
      if (item_id !== id) throw new Error('收藏结果不一致，请刷新后重试')
      const marked = (item: LibraryItem) => (item.id === id ? { ...item, favorite } : item)
      client.setQueryData<LibraryPage>(list.queryKey, shown => shown && { ...shown, items: shown.items.map(marked) })
      client.setQueryData<LibraryItem>(detail.queryKey, shown => shown && marked(shown))
      // Refetches everything that is shown. Running queries are cancelled: their answers may be older than the change.
      const shown = { queryKey: ['library'], predicate: isAboutCopies }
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

const isAboutCopies = ({ queryKey }: { queryKey: readonly unknown[] }) => !queryKey.includes('industries')

export type Browser = ReturnType<typeof useLibraryBrowser>
