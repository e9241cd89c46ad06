/*
 * Lays out smart tasks as a paged table and supplies the columns that its callers combine.
 * `TaskTable` has two faces: an invitation to create a task when the list is empty, otherwise
 * search, table and paging, with a column of menus after the caller's own columns. Rows, search
 * and paging come from the `list` that the caller got from `useSmartTaskList`, and the menu
 * entries from its `menu` callback.
 */
import { Ellipsis, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SmartTask } from '#common/staff/tasks.ts'
import { type Column, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { Button, EmptyFace, Menu, MenuContent, MenuTrigger } from '#ui/kit/parts/index.ts'
import { SmartTaskActionSummary, SmartTaskLimitSummary, SmartTaskTriggerSummary } from '../summaries.tsx'
import { TaskSearch } from './task-search.tsx'
import type { SmartTaskList } from './use-task-list.ts'

export type TaskColumn = Column<SmartTask>

/**
 * `satisfies` checks each column but keeps the exact keys, so callers can spread
 * `taskColumns.name` and add a width without a check for undefined.
 */
export const taskColumns = {
  name: {
    title: '任务名称',
    cell: ({ name }) => (
      <span className="few-lines" title={name}>
        {name}
      </span>
    ),
  },
  trigger: { title: '触发条件', cell: task => <SmartTaskTriggerSummary task={task} /> },
  action: { title: '执行', cell: task => <SmartTaskActionSummary task={task} /> },
  limits: { title: '限制规则', cell: task => <SmartTaskLimitSummary task={task} /> },
} satisfies Record<string, TaskColumn>

type MenuProps = { task: SmartTask; disabled: boolean; children: ReactNode }
const TaskMenu = ({ task, disabled, children }: MenuProps) => (
  <Menu>
    <MenuTrigger asChild>
      <Button variant="ghost" size="icon" aria-label={`${task.name}操作`} disabled={disabled}>
        <Ellipsis className="icon" />
      </Button>
    </MenuTrigger>
    <MenuContent align="end">{children}</MenuContent>
  </Menu>
)

type TaskTableProps = {
  list: SmartTaskList
  columns: readonly TaskColumn[]
  /** A write is under way that its next one would meet. */
  busy: boolean
  /** Beside the search. */
  action?: ReactNode
  /** The entries of a task's menu. */
  menu(task: SmartTask): ReactNode
  onCreate(): void
}

/** Tasks with the search above them; a shop without any is told how to begin. */
export function TaskTable({ list, columns, busy, action, menu, onCreate }: TaskTableProps) {
  // A search without hits doesn't get here: `isEmpty` requires that no filter is applied, and that
  // the list is neither loading nor failed.
  if (list.isEmpty)
    return (
      <EmptyFace
        title="还没有智能任务哦，快来创建吧"
        action={
          <Button onClick={onCreate}>
            <Plus className="icon" />
            新建智能任务
          </Button>
        }
      />
    )
  const operations: TaskColumn = {
    title: '操作',
    width: '48px',
    cell: task => (
      <TaskMenu task={task} disabled={busy}>
        {menu(task)}
      </TaskMenu>
    ),
  }
  // While an unfiltered list without rows loads or has failed, `isBare` hides the search, but the
  // table and `action` are there.
  return (
    <div className="task-list">
      <header className="beside">
        {!list.isBare && <TaskSearch search={list.search} />}
        {action}
      </header>
      <RecordTable
        label="智能任务"
        list={list}
        columns={[...columns, operations]}
        empty="暂无智能任务数据"
        loadingText="正在加载任务…"
      />
      {list.total > 0 && <ListFoot {...list} />}
    </div>
  )
}
