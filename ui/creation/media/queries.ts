import { type QueryKey, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { developmentOrigin, getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { signedIn } from '../cloud/account.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { readBrandCatalogCache, writeBrandCatalogCache } from '../model/media/brand-images.ts'
import {
  mergeCachedPreviewUrls,
  readCoverCatalogCache,
  readPackagingCatalogCache,
  writeCoverCatalogCache,
  writePackagingCatalogCache,
} from '../model/media/catalog-cache.ts'

const MINUTE = 60_000
const MOST_FAILED = 500
const failed = new Set<string>()

/** Marks the URL of a preview as broken: the next catalogue then replaces it. */
export function markPreviewUrlFailed(url: string): void {
  failed.add(url)
  const [oldest] = failed
  if (failed.size > MOST_FAILED && oldest !== undefined) failed.delete(oldest)
}

/** Accesses `localStorage` lazily, since that throws where it is blocked: there is no cache then. */
const catalogStorage = {
  getItem: (key: string) => localStorage.getItem(key),
  setItem: (key: string, value: string) => localStorage.setItem(key, value),
}

/** A stable empty list, so that memoised values don't change. */
const none: readonly never[] = []

/**
 * The account of a query's data. `networkMode` is `always`, because cloud calls go through the main process, and the
 * browser's online state doesn't matter.
 */
function useOwner() {
  const { user, generation } = useSession()
  return {
    userId: user?.id,
    generation,
    options: { networkMode: 'always', enabled: user !== null } as const,
    /** Runs `write` if the account is still signed in: an answer must not be cached for another one. */
    async keep(write: (userId: string) => void): Promise<void> {
      if (!user) return
      const expected = { ownerId: user.id, generation }
      const isSame = await signedIn(getDesktopBridge().getSession, { expected }).catch(() => null)
      if (isSame) write(user.id)
    },
  }
}

/** Events that were handled: several lists hear the same event, but share one query. */
const answered = new WeakSet<Event>()

function useReloadOn(event: string, queryKey: QueryKey) {
  const queries = useQueryClient()
  const key = JSON.stringify(queryKey)
  useEffect(() => {
    const reload = (heard: Event) => {
      if (answered.has(heard)) return
      answered.add(heard)
      void queries.invalidateQueries({ queryKey: JSON.parse(key) })
    }
    window.addEventListener(event, reload)
    return () => window.removeEventListener(event, reload)
  }, [event, key, queries])
}

/** The user's library, narrowed to one kind. */
export function useCloudAssets(kind: string) {
  const { userId = 'browser' } = useOwner()
  const queryKey = ['cloud-assets', userId]
  useReloadOn('dovrel-assets-changed', queryKey)
  const { data, error, isLoading, refetch } = useQuery({
    queryKey,
    queryFn: cloudApi.assets,
    staleTime: 30_000,
    networkMode: 'always',
    select: assets => assets.filter(asset => asset.kind === kind),
  })
  return {
    assets: data ?? none,
    error: error ? cleanBridgeError(error, '素材列表加载失败') : '',
    loading: isLoading,
    refresh: () => refetch(),
  }
}

/** The user's brand images, initially from the cache. */
export function useBrandAssets() {
  const { userId, generation, options, keep } = useOwner()
  const queryKey = ['brand-assets', userId ?? 'browser', generation]
  useReloadOn('dovrel-brand-assets-changed', queryKey)
  const { data, error, isLoading, refetch } = useQuery({
    ...options,
    queryKey,
    async queryFn() {
      const { items } = await cloudApi.brandAssets()
      await keep(owner => writeBrandCatalogCache(owner, items, catalogStorage))
      return items
    },
    initialData: () => readBrandCatalogCache(userId, catalogStorage),
    refetchInterval: MINUTE,
  })
  return {
    items: data ?? none,
    error: error ? cleanBridgeError(error, '图片资料读取失败') : '',
    loading: isLoading,
    refresh: () => refetch(),
  }
}

/** The packaging templates of the account. */
export function usePackagingTemplates() {
  const { userId, generation, options, keep } = useOwner()
  const cached = () => (userId ? readPackagingCatalogCache(userId, catalogStorage) : undefined)
  const { data, isLoading, isError, refetch } = useQuery({
    ...options,
    queryKey: ['packaging-templates', userId ?? 'browser', generation],
    async queryFn() {
      const items = await cloudApi.packagingTemplates()
      await keep(owner => writePackagingCatalogCache(owner, items, catalogStorage))
      return items
    },
    initialData: () => cached()?.items,
    initialDataUpdatedAt: () => cached()?.savedAt,
    retry: false,
    refetchInterval: MINUTE,
  })
  return {
    items: data ?? none,
    loading: isLoading,
    error: isError ? '网感包装模板暂不可用，请重新查询' : '',
    refresh: () => refetch({ cancelRefetch: false }),
  }
}

/** The covers of the account. */
export function useCoverCatalog() {
  const { userId, generation, options, keep } = useOwner()
  const cached = () => (userId ? readCoverCatalogCache(userId, catalogStorage, developmentOrigin()) : undefined)
  const { data, isLoading, isError, refetch } = useQuery({
    ...options,
    queryKey: ['static-cover-templates', userId ?? 'browser', generation],
    async queryFn() {
      const fresh = await cloudApi.coverCatalog()
      const before = cached()?.data
      const catalog = before ? mergeCachedPreviewUrls(fresh, before, failed) : fresh
      await keep(owner => writeCoverCatalogCache(owner, catalog, catalogStorage))
      return catalog
    },
    initialData: () => cached()?.data,
    initialDataUpdatedAt: () => cached()?.savedAt,
    retry: false,
    gcTime: 30 * MINUTE,
    refetchInterval: MINUTE,
  })
  return {
    items: data?.items ?? none,
    legacy: data?.legacy ?? none,
    loading: isLoading,
    cached: data !== undefined,
    error: isError ? '原图封面目录暂不可用，请重新查询' : '',
    refresh: () => refetch({ cancelRefetch: false }),
  }
}
