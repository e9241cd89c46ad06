/*
 * Manages the library of public tasks: a paged table with creating, editing and deleting. The
 * list, the staff names, the editor's state and the removal come from separate hooks, which this
 * component connects. `open()` without a task starts a new one, `open(task)` edits that one, and a
 * save in the editor leads to `refresh`. `busy` from the removal hook disables the menus of the
 * rows.
 */
import { Plus } from 'lucide-react'
import { taskDataOf } from '#common/staff/stored.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { deleteRecord } from '#ui/console/shared/requests/request.ts'
import { Button, MenuItem } from '#ui/kit/parts/index.ts'
import { useCatalogue } from '../shared/form.tsx'
import { SmartTaskEditor, useTaskEditing } from './editor/smart-task-editor.tsx'
import { type TaskColumn, TaskTable, taskColumns, useSmartTaskList } from './task-list.tsx'
import { useRemoval } from './writes.ts'

type PublicTaskListProps = {
  /** A task to edit at once. */
  initialEdit?: SmartTask
}

/** The library of public tasks, which all AI staff can use. */
export function PublicTaskList({ initialEdit }: PublicTaskListProps) {
  const list = useSmartTaskList({ task_type: 'public' })
  const staff = useCatalogue('staff')
  const { editing, open, onClose } = useTaskEditing(initialEdit)
  const { busy, remove } = useRemoval('删除失败')
  const refresh = useConsoleRefresh()

  function namesOf(task: SmartTask): string {
    const { staff_ids = [] } = taskDataOf(task)
    // Filtering the catalogue instead of mapping the ids gives the names in catalogue order and
    // drops ids that it doesn't contain.
    const names = staff.items.filter(({ id }) => staff_ids.includes(id)).map(({ name }) => name)
    // Two matches named A and B give "A、B". Without a match, "…" appears if the task has ids and
    // the staff are still loading; otherwise it is "-", also for ids that remain unknown after
    // loading.
    return names.join('、') || (staff.loading && staff_ids.length > 0 ? '…' : '-')
  }
  const columns: TaskColumn[] = [
    { ...taskColumns.name, width: '15%' },
    { ...taskColumns.trigger, width: '20%' },
    { ...taskColumns.action, width: '30%' },
    { ...taskColumns.limits, width: '16%' },
    {
      title: 'AI 员工',
      width: '13%',
      cell: task => (
        <span className="few-lines" title={namesOf(task)}>
          {namesOf(task)}
        </span>
      ),
    },
  ]
  return (
    <section className="tasks" aria-label="智能任务">
      <TaskTable
        list={list}
        columns={columns}
        busy={busy}
        onCreate={() => open()}
        action={
          <Button className="push" onClick={() => open()}>
            <Plus className="icon" />
            新建智能任务
          </Button>
        }
        menu={task => (
          <>
            <MenuItem onSelect={() => open(task)}>编辑</MenuItem>
            <MenuItem destructive onSelect={() => void remove(() => deleteRecord('smart_task', task))}>
              删除
            </MenuItem>
          </>
        )}
      />
      <SmartTaskEditor editing={editing} onClose={onClose} onSaved={() => void refresh()} />
    </section>
  )
}
