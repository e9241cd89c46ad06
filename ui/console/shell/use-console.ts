import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { consoleKey } from '../shared/requests/catalog.ts'
import {
  bindUser,
  bindWorkspace,
  CustomerRequestError,
  customerRequest,
  followSession,
  onceMore,
} from '../shared/requests/request.ts'

/** The groups of queries that are refetched after an event of the cloud. */
export const CONSOLE_REFRESH_GROUPS = [
  'channels',
  'settings',
  'team-settings',
  'records',
  'messages',
  'conversation',
  'dashboard',
  'reports',
  'report-resources',
  'roles',
  'members',
  'bootstrap',
  'automation-resources',
  'outreach',
  'customer-exports',
  'comments',
  'usage',
  'usage-exports',
] as const

const EVERY = { access: 30_000, presence: 30_000, events: 3000 }
const kept: readonly unknown[] = ['capability', 'bootstrap']

/** Removes everything that was fetched for another enterprise or account. */
function forget(queries: QueryClient) {
  queries.removeQueries({
    queryKey: consoleKey(),
    predicate: ({ queryKey }) => !kept.includes(queryKey[1]),
  })
}

/** The enterprise was closed, or the user no longer belongs to it. */
const isShutOut = (error: unknown): boolean =>
  error instanceof CustomerRequestError && (error.status === 403 || error.status === 404)

/** Polls whether the user may use the console, and for which enterprise. */
export function useConsole(userId: string) {
  const queries = useQueryClient()
  // During rendering, so that it is done before any child sends a request.
  useState(followSession)
  bindUser(userId)
  // Errors are shown at once instead of after silent retries; the next event refetches the query.
  useState(() =>
    queries.setQueryDefaults(consoleKey(), { refetchOnWindowFocus: false, networkMode: 'always', retry: false }),
  )
  const last = useRef(userId)
  useEffect(() => {
    if (last.current !== userId) forget(queries)
    last.current = userId
  }, [userId, queries])

  const refetchInterval = EVERY.access
  const capability = useQuery({
    // A failure hides the whole workbench, so a single lost answer is retried.
    retry: onceMore,
    refetchInterval,
    queryKey: consoleKey('capability', userId),
    queryFn: () => customerRequest('GET', '/capabilities'),
    enabled: userId !== '',
  })
  const isOpen = userId !== '' && capability.data?.access === 'internal_test' && !capability.isError
  const bootstrapKey = consoleKey('bootstrap', userId)
  const bootstrap = useQuery({
    retry: false,
    refetchInterval,
    queryKey: bootstrapKey,
    queryFn: () => customerRequest('POST', '/bootstrap'),
    enabled: isOpen,
  })
  const workspaceId = bootstrap.data?.workspace.id ?? ''
  if (workspaceId) bindWorkspace(userId, workspaceId)

  useEffect(() => {
    if (isOpen && workspaceId) return keepFresh(queries)
  }, [isOpen, workspaceId, queries])

  /** Synchronous: a render in between would bind the old enterprise again. */
  function choose(id: string) {
    bindWorkspace(userId, id)
    void queries.cancelQueries({ queryKey: consoleKey() })
    forget(queries)
    void queries.resetQueries({ queryKey: bootstrapKey })
  }
  /** Lets the cloud choose another enterprise: one that refuses the user would lock them out of all others. */
  const leave = () => choose('')
  const isGone = bootstrap.data !== undefined && isShutOut(bootstrap.error)
  // A user who has the enterprise open when it ends can read on until they change the page. When the console is opened
  // later, it leaves the enterprise at once.
  const [opened] = useState(Date.now)
  const isOver = isGone && bootstrap.dataUpdatedAt < opened
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once when the enterprise has ended
  useEffect(() => {
    if (isOver) leave()
  }, [isOver])

  const failure = capability.error ?? (bootstrap.data ? null : bootstrap.error)
  return {
    access: capability.isError ? undefined : capability.data?.access,
    isOpen,
    bootstrap: bootstrap.data,
    failure: failure && (failure.message || '请检查网络后重试'),
    retry() {
      if (!isOpen) return void capability.refetch()
      if (isShutOut(bootstrap.error)) leave()
      else void bootstrap.refetch()
    },
    /** Leaves an enterprise that no longer exists; null while it exists. */
    leave: isGone ? leave : null,
    choose,
  }
}

export const useWorkspaces = (userId: string, enabled: boolean) =>
  useQuery({
    queryKey: consoleKey('workspaces', userId),
    queryFn: () => customerRequest('GET', '/workspaces'),
    enabled,
    retry: false,
  })

/** Reports the agent's presence and polls for events; returns a function that stops both. */
function keepFresh(queries: QueryClient): () => void {
  let stopped = false
  let asking = false
  let cursor = 0
  const awaited = new Set<string>()
  const tell = () => void customerRequest('POST', '/presence').catch(() => {})

  async function look() {
    if (asking) return
    asking = true
    try {
      const page = await customerRequest('GET', `/events?after=${cursor}`)
      if (stopped) return
      cursor = page.cursor
      if (page.items.length > 0) refresh(queries, awaited)
    } catch {
      // The next poll asks for the same events again.
    } finally {
      asking = false
    }
  }
  tell()
  const timers = [setInterval(tell, EVERY.presence), setInterval(look, EVERY.events)]
  return () => {
    stopped = true
    for (const timer of timers) clearInterval(timer)
  }
}

/**
 * Refetches without cancelling running fetches: those are awaited and then repeated once, for all events that came
 * meanwhile. On a slow line a long list would otherwise never arrive.
 */
function refresh(queries: QueryClient, awaited: Set<string>) {
  const cache = queries.getQueryCache()
  for (const group of CONSOLE_REFRESH_GROUPS) {
    const running = cache.findAll({ queryKey: consoleKey(group), fetchStatus: 'fetching' })
    void queries.invalidateQueries({ queryKey: consoleKey(group) }, { cancelRefetch: false })
    for (const { queryHash, queryKey, state } of running) {
      if (awaited.has(queryHash)) continue
      awaited.add(queryHash)
      const { dataUpdateCount, errorUpdateCount } = state
      const stop = cache.subscribe(({ query, type }) => {
        if (query.queryKey !== queryKey) return
        const now = query.state
        const isOver = now.dataUpdateCount !== dataUpdateCount || now.errorUpdateCount !== errorUpdateCount
        if (type !== 'removed' && !isOver) return
        stop()
        awaited.delete(queryHash)
        if (type !== 'removed') void queries.invalidateQueries({ queryKey, exact: true })
      })
    }
  }
}
