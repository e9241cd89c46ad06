import { Ellipsis, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { deepEqual } from '#common/deep-equal.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { type Column, FilterButtons, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { searchField, useFilter, usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { customerRequest, onceMore, queryOf } from '#ui/console/shared/requests/request.ts'
import { Button, EmptyFace, Input, Menu, MenuContent, MenuTrigger, NativeSelect } from '#ui/kit/parts/index.ts'
import { TASK_ACTIONS, TASK_TRIGGER_TYPES } from '../shared/vocabularies.ts'
import { SmartTaskActionSummary, SmartTaskLimitSummary, SmartTaskTriggerSummary } from './summaries.tsx'

type TaskFilter = { q: string; action: string; trigger: string }
const noFilter: TaskFilter = { q: '', action: '', trigger: '' }

/** All public tasks, or all tasks of a staff member. */
type Scope = { task_type: 'public' } | { staff_id: string }

const SIZE = 100

/** A page of tasks with its filter. */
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
    // No server event refreshes this list, so a failed read is retried: otherwise deleted tasks would stay visible.
    retry: onceMore,
  })
  /** The list is empty, and not because of a filter. */
  const isBare = list.rows.length === 0 && list.offset === 0 && deepEqual(filter.applied, noFilter)
  return {
    ...list,
    search: {
      typed: filter.typed,
      type: filter.type,
      apply() {
        list.first()
        // Applying an unchanged filter reloads the list.
        if (deepEqual(filter.typed, filter.applied)) list.retry()
        else filter.apply()
      },
      clear() {
        filter.clear()
        list.first()
      },
    },
    isBare,
    /** There are no tasks at all. */
    isEmpty: isBare && !list.loading && !list.failure,
  }
}

type SmartTaskList = ReturnType<typeof useSmartTaskList>

type TaskSearchProps = {
  search: SmartTaskList['search']
  /** Only the name can be searched for. */
  plain?: boolean
}

/** Filters apply only after "搜索" or Enter. */
export const TaskSearch = ({ search, plain = false }: TaskSearchProps) => (
  <search className="task-search">
    <Input aria-label="任务名称" placeholder="请输入任务名称" {...searchField(search, search.apply)} />
    {!plain && (
      <>
        <NativeSelect
          aria-label="触发类型"
          value={search.typed.trigger}
          onChange={event => search.type({ trigger: event.target.value })}
        >
          <Options first="请选择触发类型" options={TASK_TRIGGER_TYPES} />
        </NativeSelect>
        <NativeSelect
          aria-label="动作类型"
          value={search.typed.action}
          onChange={event => search.type({ action: event.target.value })}
        >
          <Options first="请选择动作类型" options={TASK_ACTIONS} />
        </NativeSelect>
      </>
    )}
    <span className="beside">
      <FilterButtons onReset={search.clear} onSearch={search.apply} />
    </span>
  </search>
)

export type TaskColumn = Column<SmartTask>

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
  /** A write is running. Another one now would cause a conflict. */
  busy: boolean
  /** Shown beside the search. */
  action?: ReactNode
  /** The items of a task's menu. */
  menu(task: SmartTask): ReactNode
  onCreate(): void
}

/** The list of tasks with its filter, or an invitation to create the first task. */
export function TaskTable({ list, columns, busy, action, menu, onCreate }: TaskTableProps) {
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
