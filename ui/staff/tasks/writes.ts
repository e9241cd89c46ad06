import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** Lets a staff member follow tasks of the library, or no longer; answers with the newer staff record. */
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

/** One removal at a time. Whatever becomes of it, the lists show what is stored. */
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
      // The next one names the versions that this one has left.
      await refresh()
    })
  return { busy, remove }
}
