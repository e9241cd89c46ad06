import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { AssignedMember, TeamSettings } from '#common/channels/team.ts'
import { consoleKey, useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'

const queryKey = consoleKey('team-settings')
const read = () => customerRequest('GET', '/team/settings')

/**
 * The team's settings and their changes. Each carries the revision that it was made on; after any failure the settings are
 * read again, and only where that fails, too, is it left to the user to ask.
 */
export function useTeamSettings({ busy, alone }: ReturnType<typeof useAlone>) {
  const queries = useQueryClient()
  const refreshOf = useConsoleRefreshOf()
  const query = useQuery({ queryKey, queryFn: read, retry: false })
  const [known, setKnown] = useState(query.data)
  /** As they are shown: what was moved stands there before the cloud has heard of it. */
  const [items, setItems] = useState<readonly AssignedMember[]>(query.data?.items ?? [])
  /** Since when nobody knows whether a change was stored; whatever is read afterwards tells it. */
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

  /** Takes an answer, unless another enterprise is open by now. */
  async function take(answer: Promise<TeamSettings>): Promise<boolean> {
    const scope = workspaceScopeKey()
    const settings = await answer
    // What was asked for before this may still be on its way, and would bring the old state back.
    await queries.cancelQueries({ queryKey })
    if (scope !== workspaceScopeKey()) return false
    adopt(settings)
    return true
  }
  /** Whether it could be read. */
  const readAgain = (): Promise<boolean> =>
    take(read()).then(
      () => true,
      () => false,
    )

  async function change(send: (revision: string) => Promise<TeamSettings>): Promise<boolean> {
    if (!known || unknown) return false
    const isDone = await alone(async () => {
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
    })
    return isDone ?? false
  }

  return {
    settings: known,
    items,
    show: setItems,
    unknown,
    failure: known ? null : query.error,
    retry: () => void query.refetch(),
    /** The press on "查询当前配置". */
    check: () =>
      alone(async () => {
        await take(read()).catch(toastFailure)
      }),
    readAgain,
    rename: (name: string) => change(revision => customerRequest('PUT', '/team/settings', { revision, name })),
    /** How many customers a member is given, or the member's place in the order. */
    assign: (share: { member_id: string } & ({ weight: number } | { position: number })) =>
      change(revision => customerRequest('PUT', '/team/assignment', { revision, ...share })),
  }
}
