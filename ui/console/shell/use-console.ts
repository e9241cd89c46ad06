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

/** What an event of the cloud makes out of date. */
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

/** Everything that was read for another enterprise or account. */
function forget(queries: QueryClient) {
  queries.removeQueries({
    queryKey: consoleKey(),
    predicate: ({ queryKey }) => !kept.includes(queryKey[1]),
  })
}

/** The enterprise is closed, or the user no longer belongs to it. */
const isShutOut = (error: unknown): boolean =>
  error instanceof CustomerRequestError && (error.status === 403 || error.status === 404)

/** Who may use the console, and for which enterprise. */
export function useConsole(userId: string) {
  const queries = useQueryClient()
  const [chosen, setChosen] = useState('')
  const [seen, setSeen] = useState(userId)
  // Before anything below asks the cloud.
  useState(followSession)
  bindUser(userId)
  if (seen !== userId) {
    setSeen(userId)
    setChosen('')
  }
  // What fails is told at once instead of waiting in silence; the next event reads it again.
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
    // It takes the whole workbench off the screen: one lost answer isn't enough for that.
    retry: onceMore,
    refetchInterval,
    queryKey: consoleKey('capability', userId),
    queryFn: () => customerRequest('GET', '/capabilities'),
    enabled: userId !== '',
  })
  const isOpen = userId !== '' && capability.data?.access === 'internal_test' && !capability.isError
  const bootstrap = useQuery({
    retry: false,
    refetchInterval,
    queryKey: consoleKey('bootstrap', userId, chosen),
    queryFn: () => {
      if (chosen) bindWorkspace(userId, chosen)
      return customerRequest('POST', '/bootstrap')
    },
    enabled: isOpen,
  })
  const workspaceId = bootstrap.data?.workspace.id ?? ''
  if (workspaceId) bindWorkspace(userId, workspaceId)

  useEffect(() => {
    if (isOpen && workspaceId) return keepFresh(queries)
  }, [isOpen, workspaceId, queries])

  /** The cloud picks another enterprise: one that refuses the user would lock them out of all others. */
  function leave() {
    const queryKey = consoleKey('bootstrap', userId)
    bindWorkspace(userId, '')
    forget(queries)
    if (!chosen) return void queries.resetQueries({ queryKey })
    queries.removeQueries({ queryKey })
    setChosen('')
  }
  const isGone = bootstrap.data !== undefined && isShutOut(bootstrap.error)
  // Whoever sees it end may read on until they turn to another page; whoever comes later finds nothing there.
  const [opened] = useState(Date.now)
  const isOver = isGone && bootstrap.dataUpdatedAt < opened
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each enterprise that is over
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
    /** The way out of an enterprise that is there no more; null while it is. */
    leave: isGone ? leave : null,
    /** In one turn: a draw in between would bind the old enterprise again. */
    choose(id: string) {
      bindWorkspace(userId, id)
      void queries.cancelQueries({ queryKey: consoleKey() })
      forget(queries)
      setChosen(id)
    },
  }
}

export const useWorkspaces = (userId: string, enabled: boolean) =>
  useQuery({
    queryKey: consoleKey('workspaces', userId),
    queryFn: () => customerRequest('GET', '/workspaces'),
    enabled,
    retry: false,
  })

/** Says that somebody is here, and reads again what has changed. */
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
      // The next look asks for the same again.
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
 * A read that is under way ends first and is then repeated, once for all events of that time: on a slow line a long list
 * would otherwise never arrive.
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
