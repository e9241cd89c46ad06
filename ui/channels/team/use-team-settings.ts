import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import type { AssignedMember, TeamSettings } from '#common/channels/team.ts'
import { consoleKey, useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'

const queryKey = consoleKey('team-settings')
const read = () => customerRequest('GET', '/team/settings')

/** The change that is being saved, perhaps for a page that was left meanwhile. */
let saving: Promise<boolean> | null = null

/**
 * The team's settings with optimistic locking: every change names the current revision. After a failure the settings
 * are loaded again. If that fails, too, the user can retry it.
 */
export function useTeamSettings({ busy, alone }: ReturnType<typeof useAlone>) {
  const queries = useQueryClient()
  const refreshOf = useConsoleRefreshOf()
  const query = useQuery({ queryKey, queryFn: read, retry: false })
  const [known, setKnown] = useState(query.data)
  /** Optimistic update: the order as shown, before the cloud has confirmed it. */
  const [items, setItems] = useState<readonly AssignedMember[]>(query.data?.items ?? [])
  /** When a change's outcome became unclear. Settings loaded after this time resolve it. */
  const [unknownSince, setUnknownSince] = useState(Number.POSITIVE_INFINITY)
  const unknown = query.dataUpdatedAt <= unknownSince && Number.isFinite(unknownSince)

  function adopt(settings: TeamSettings) {
    setKnown(settings)
    setItems(settings.items)
    setUnknownSince(Number.POSITIVE_INFINITY)
    queries.setQueryData(queryKey, settings)
  }
  const [seen, setSeen] = useState(query.data)
  if (query.data && query.data !== seen && !busy) {
    setSeen(query.data)
    setKnown(query.data)
    setItems(query.data.items)
  }

  /** Adopts the settings in an answer, unless the enterprise has changed. */
  async function take(answer: Promise<TeamSettings>): Promise<boolean> {
    const scope = workspaceScopeKey()
    const settings = await answer
    // Requests from before this change could still return the old state.
    await queries.cancelQueries({ queryKey })
    if (scope !== workspaceScopeKey()) return false
    adopt(settings)
    return true
  }
  /** Resolves to true if the settings could be loaded. */
  const readAgain = (): Promise<boolean> =>
    take(read()).then(
      () => true,
      () => false,
    )

  async function store(known: TeamSettings, send: (revision: string) => Promise<TeamSettings>): Promise<boolean> {
    const scope = workspaceScopeKey()
    try {
      const isTaken = await take(send(known.revision))
      if (!isTaken) return false
      void refreshOf('bootstrap')
      void refreshOf('members')
      toast.success('修改成功')
      return true
    } catch (error) {
      if (scope !== workspaceScopeKey()) return false
      toastFailure(error)
      if (!(await readAgain())) {
        setUnknownSince(Date.now())
        setItems(known.items)
      }
      return false
    }
  }
  async function change(send: (revision: string) => Promise<TeamSettings>): Promise<boolean> {
    if (!known || unknown) return false
    const isDone = await alone(() => {
      saving = store(known, send).finally(() => {
        saving = null
      })
      return saving
    })
    return isDone ?? false
  }
  // A user who left the page during a change and has come back waits for it, since the next one names its revision.
  const waitForEarlier = useEffectEvent(() => {
    const earlier = saving
    if (earlier) void alone(() => earlier)
  })
  useEffect(() => waitForEarlier(), [])

  return {
    settings: known,
    items,
    show: setItems,
    unknown,
    failure: known ? null : query.error,
    retry: () => void query.refetch(),
    /** Reloads the settings after an unclear outcome. */
    check: () =>
      alone(async () => {
        await take(read()).catch(toastFailure)
      }),
    readAgain,
    rename: (name: string) => change(revision => customerRequest('PUT', '/team/settings', { revision, name })),
    /** Changes a member's weight or position. */
    assign: (share: { member_id: string } & ({ weight: number } | { position: number })) =>
      change(revision => customerRequest('PUT', '/team/assignment', { revision, ...share })),
  }
}
