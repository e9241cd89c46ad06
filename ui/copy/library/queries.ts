import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { matches } from '#common/checks.ts'
import type { LibraryIndustry } from '#common/cloud/answers/discovery.ts'
import { cloudApi, type Filters } from '#ui/creation/cloud/cloud-api.ts'
import { useSession } from '#ui/kit/session/session-context.ts'

/** What somebody is reading doesn't change because the window was left for a moment. */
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
  /** Names one asking: under another name nothing of an earlier answer is shown. */
  turn?: string
}

/** One page of the library or of the user's favourites. */
export function useLibraryPage(filters: Filters, { favorites = false, turn, ...options }: PageOptions = {}) {
  const queryKey = useLibraryKey('page', filters, favorites, turn)
  const queryFn = () => cloudApi.libraryItems(filters, favorites)
  return { queryKey, query: useQuery({ ...calm, queryKey, queryFn, retry: 0, ...(turn && { gcTime: 0 }), ...options }) }
}

/** A copy with its texts, fetched anew whenever it is opened. `isFetching`: what is shown may be an earlier answer. */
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

/** The user's own industry, which this machine remembers, and its newest copies. */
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

    /** Answers whether it was stored. */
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
