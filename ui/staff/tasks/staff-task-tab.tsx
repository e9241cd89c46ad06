import { ChevronDown, Plus } from 'lucide-react'
import { useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { deleteRecord } from '#ui/console/shared/requests/request.ts'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import { SmartTaskEditor, useTaskEditing } from './editor/smart-task-editor.tsx'
import { linkPublicTasks } from './link.ts'
import { type TaskColumn, TaskTable, taskColumns } from './list/task-table.tsx'
import { useSmartTaskList } from './list/use-task-list.ts'
import { PublicTaskDetail } from './public-task-detail.tsx'
import { PublicTaskPicker } from './public-task-picker.tsx'
import { useRemoval } from './use-removal.ts'

export type StaffTaskTabProps = {
  /** As stored. */
  staff: AiStaff
  /** The record that linking or unlinking a public task has changed. */
  onStaffSaved(record: AiStaff): void
  onEditPublic(task: SmartTask): void
}

const isPublic = ({ data }: SmartTask) => data.type === 'public'

const columns: TaskColumn[] = [
  { ...taskColumns.name, width: '16%' },
  { title: '分类', width: '8%', cell: task => (isPublic(task) ? '公共' : '专属') },
  { ...taskColumns.trigger, width: '20%' },
  { ...taskColumns.action, width: '34%' },
  { ...taskColumns.limits, width: '16%' },
]

/** What a staff member does when a message fits. Everything here is stored at once. */
export function StaffTaskTab({ staff, onStaffSaved, onEditPublic }: StaffTaskTabProps) {
  const list = useSmartTaskList({ staff_id: staff.id })
  const { editing, open, onClose } = useTaskEditing()
  const [picking, setPicking] = useState(false)
  const [viewed, setViewed] = useState<SmartTask | null>(null)
  const { busy, remove } = useRemoval('操作失败')
  const refresh = useConsoleRefresh()
  const { navigate } = useEditorGuard()

  return (
    <section className="tasks" aria-label="智能任务">
      <header className="beside">
        <h2>智能任务</h2>
        <Menu>
          <MenuTrigger asChild>
            <Button className="push" variant={list.isEmpty ? 'outline' : 'default'}>
              <Plus className="icon" />
              添加任务
              <ChevronDown className="icon" />
            </Button>
          </MenuTrigger>
          <MenuContent align="end" className="task-kinds">
            <MenuItem onSelect={() => open()}>
              <b>新建专属任务</b>
              <span className="small quiet">仅当前 AI 员工可用，适合单独配置任务</span>
            </MenuItem>
            <MenuItem onSelect={() => setPicking(true)}>
              <b>添加公共任务</b>
              <span className="small quiet">从公共任务库选择，可供多个 AI 员工共用</span>
            </MenuItem>
          </MenuContent>
        </Menu>
      </header>
      <TaskTable
        list={list}
        columns={columns}
        busy={busy}
        onCreate={() => open()}
        menu={task =>
          isPublic(task) ? (
            <>
              <MenuItem onSelect={() => setViewed(task)}>查看</MenuItem>
              <MenuItem
                destructive
                onSelect={() => void remove(async () => onStaffSaved(await linkPublicTasks(staff, 'remove', [task])))}
              >
                移除
              </MenuItem>
            </>
          ) : (
            <>
              <MenuItem onSelect={() => open(task)}>编辑</MenuItem>
              <MenuItem destructive onSelect={() => void remove(() => deleteRecord('smart_task', task))}>
                删除
              </MenuItem>
            </>
          )
        }
      />
      <SmartTaskEditor editing={editing} staffId={staff.id} onClose={onClose} onSaved={() => void refresh()} />
      <PublicTaskPicker open={picking} staff={staff} onClose={() => setPicking(false)} onSaved={onStaffSaved} />
      <PublicTaskDetail
        task={viewed}
        onClose={() => setViewed(null)}
        onEdit={task => navigate(() => onEditPublic(task))}
      />
    </section>
  )
}
