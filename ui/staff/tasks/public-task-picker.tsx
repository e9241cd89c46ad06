/*
 * Lets the user tick public tasks on several pages of the library and link them to one staff
 * member with a single request. `PublicTaskPicker` owns the dialog and the `saving` flag; `Picker`
 * holds the list, the ticked tasks and the failure text. `confirm` sends the tasks, hands the
 * returned staff record to `onSaved`, waits for the refresh and then closes. After a failure the
 * dialog stays open with the ticks intact.
 */
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { isTaskLinkedToStaff, type SmartTask } from '#common/staff/tasks.ts'
import { ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  useHeldWork,
} from '#ui/kit/parts/index.ts'
import { linkPublicTasks } from './link.ts'
import { TaskSearch } from './list/task-search.tsx'
import { type TaskColumn, taskColumns } from './list/task-table.tsx'
import { useSmartTaskList } from './list/use-task-list.ts'

/**
 * Exactly 100 ticked tasks can be confirmed; with 101 the button is disabled and the count adds
 * the limit.
 */
const MOST = 100

type PickerProps = {
  staff: AiStaff
  onClose(): void
  onSaved(record: AiStaff): void
}

/** Picks tasks of the library for a staff member. */
export function PublicTaskPicker({ open, ...rest }: PickerProps & { open: boolean }) {
  // Lives above `Picker` because the dialog needs it too: while a save runs, requests to close are
  // ignored.
  const [saving, setSaving] = useState(false)
  return (
    <Dialog open={open} onOpenChange={next => !next && !saving && rest.onClose()}>
      <DialogContent className="task-picker" aria-describedby={undefined} closeDisabled={saving}>
        <DialogTitle>添加公共任务</DialogTitle>
        <Picker {...rest} saving={saving} setSaving={setSaving} />
      </DialogContent>
    </Dialog>
  )
}

function Picker({ staff, onClose, onSaved, saving, setSaving }: PickerProps & Saving) {
  const list = useSmartTaskList({ task_type: 'public' })
  /** As they were when they were ticked; they outlive their page. */
  const [picked, setPicked] = useState<ReadonlyMap<string, SmartTask>>(new Map())
  const [failure, setFailure] = useState('')
  const refresh = useConsoleRefresh()

  // Applies from the second tick on; a single one does not count as work to hold.
  useHeldWork(picked.size > 1)

  // Only the tasks of the current page that can still be linked. "Select all" works on these, so
  // ticks from other pages are left alone.
  const open = list.rows.filter(task => !isTaskLinkedToStaff(task, staff))
  function pick(tasks: readonly SmartTask[], isPicked: boolean) {
    // A new map is needed, since React compares state by identity and would not render after a
    // change to the old one.
    const next = new Map(picked)
    for (const task of tasks) {
      if (isPicked) next.set(task.id, task)
      else next.delete(task.id)
    }
    setPicked(next)
  }
  async function confirm() {
    if (saving) return
    if (picked.size === 0) return onClose()
    // Compared again after the request: if the key has changed by then, the answer belongs to
    // another scope and must not reach `onSaved`.
    const scope = workspaceScopeKey()
    setSaving(true)
    setFailure('')
    try {
      // Whoever has a newer version before their eyes means that one.
      const tasks = [...picked.values()].map(task => list.rows.find(({ id }) => id === task.id) ?? task)
      // Sends the version of each task and that of `staff` along with the ids.
      const saved = await linkPublicTasks(staff, 'add', tasks)
      if (scope !== workspaceScopeKey()) return
      onSaved(saved)
      await refresh()
      onClose()
    } catch (error) {
      setFailure(cleanBridgeError(error, '关联失败'))
      void refresh()
    } finally {
      // Runs after the early return as well, so the dialog never stays locked.
      setSaving(false)
    }
  }
  const columns: TaskColumn[] = [
    {
      id: 'pick',
      width: '48px',
      title: (
        <Checkbox
          label={<span className="only-spoken">选择全部未关联任务</span>}
          checked={open.length > 0 && open.every(({ id }) => picked.has(id))}
          disabled={open.length === 0 || saving}
          onChange={isPicked => pick(open, isPicked)}
        />
      ),
      cell: task => {
        // Linked tasks appear ticked but cannot be changed, because this dialog only adds links.
        const isLinked = isTaskLinkedToStaff(task, staff)
        return (
          <Checkbox
            label={<span className="only-spoken">选择{task.name}</span>}
            checked={isLinked || picked.has(task.id)}
            disabled={isLinked || saving}
            onChange={isPicked => pick([task], isPicked)}
          />
        )
      },
    },
    { ...taskColumns.name, width: '24%' },
    { ...taskColumns.trigger, width: '34%' },
    { ...taskColumns.action, title: '执行内容' },
  ]
  return (
    <>
      <TaskSearch plain search={list.search} />
      <DialogBody className="task-list">
        <RecordTable label="公共任务" list={list} columns={columns} empty="暂无公共任务数据" loadingText="加载中…" />
      </DialogBody>
      {list.total > 0 && <ListFoot {...list} />}
      {failure && (
        <p className="trouble" role="alert">
          {failure}
        </p>
      )}
      <DialogFooter>
        {picked.size > 0 && (
          <p className="note small">
            已选 {picked.size} 条{picked.size > MOST && `，一次最多${MOST}条`}
          </p>
        )}
        <Button variant="outline" disabled={saving} onClick={onClose}>
          取消
        </Button>
        <Button busy={saving} disabled={list.loading || picked.size > MOST} onClick={confirm}>
          {saving ? '保存中…' : '确认'}
        </Button>
      </DialogFooter>
    </>
  )
}

type Saving = { saving: boolean; setSaving(saving: boolean): void }
