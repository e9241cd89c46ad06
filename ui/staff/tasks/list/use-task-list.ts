import { deepEqual } from '#common/deep-equal.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useFilter, usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest, onceMore, queryOf } from '#ui/console/shared/requests/request.ts'

type TaskFilter = { q: string; action: string; trigger: string }
const noFilter: TaskFilter = { q: '', action: '', trigger: '' }

/** Those of the library, or all that a staff member follows. */
type Scope = { task_type: 'public' } | { staff_id: string }

const SIZE = 100

/** A page of tasks, and the search that the user types and applies. */
export function useSmartTaskList(scope: Scope) {
  const filter = useFilter(noFilter)
  const { task_type, staff_id }: { task_type?: string; staff_id?: string } = scope
  const { q, action, trigger } = filter.applied
  const list = usePagedList<SmartTask>({
    key: ['smart-tasks', task_type, staff_id, q, action, trigger],
    read: offset =>
      customerRequest(
        'GET',
        `/smart-tasks${queryOf({ limit: SIZE, offset, q, task_type, staff_id, action, trigger })}`,
      ),
    size: SIZE,
    // No event of the cloud reads it again: a task that was deleted would stay on the screen.
    retry: onceMore,
  })
  /** Nothing is shown, and no search hides anything. */
  const isBare = list.rows.length === 0 && list.offset === 0 && deepEqual(filter.applied, noFilter)
  return {
    ...list,
    search: {
      typed: filter.typed,
      type: filter.type,
      apply() {
        list.first()
        // Who searches for the same again wants to see what is new.
        if (deepEqual(filter.typed, filter.applied)) list.retry()
        else filter.apply()
      },
      clear() {
        filter.clear()
        list.first()
      },
    },
    isBare,
    /** The cloud has none, whatever is searched for. */
    isEmpty: isBare && !list.loading && !list.failure,
  }
}

export type SmartTaskList = ReturnType<typeof useSmartTaskList>
