import type { AiStaff } from '#common/staff/records.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'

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
