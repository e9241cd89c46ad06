import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** Links or unlinks public tasks. Resolves to the updated staff record. */
export const linkPublicTasks = (
  staff: AiStaff,
  action: 'add' | 'remove',
  tasks: readonly Pick<SmartTask, 'id' | 'version'>[],
): Promise<AiStaff> =>
  customerRequest('PUT', `/staff/${staff.id}/public-tasks`, {
    task_versions: Object.fromEntries(tasks.map(({ id, version }) => [id, version])),
    staff_version: staff.version,
    action,
  })

/** Removes tasks, one at a time. The lists are refreshed even after a failure. */
export function useRemoval(otherwise: string) {
  const { busy, alone } = useAlone()
  const refresh = useConsoleRefresh()

  const remove = (work: () => Promise<unknown>) =>
    alone(async () => {
      const scope = workspaceScopeKey()
      try {
        await work()
      } catch (error) {
        if (scope === workspaceScopeKey()) toast.error(cleanBridgeError(error, otherwise))
      }
      // Awaited, because the next removal needs the new versions.
      await refresh()
    })
  return { busy, remove }
}
