/*
 * Renders the search row above a list of tasks: a name field and, unless `plain` is set, selects
 * for trigger and action type. It keeps no state of its own. Input is stored as a draft in
 * `search.typed`; `search.apply`, which the name field and the search button share, makes it the
 * filter of the list, and `search.clear` resets it.
 */
import { FilterButtons } from '#ui/console/shared/lists/record-table.tsx'
import { searchField } from '#ui/console/shared/lists/use-paged-list.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Input, NativeSelect } from '#ui/kit/parts/index.ts'
import { TASK_ACTIONS, TASK_TRIGGER_TYPES } from '#ui/staff/shared/vocabularies.ts'
import type { SmartTaskList } from './use-task-list.ts'

type TaskSearchProps = {
  /**
   * Derived from what the hook returns, so a change there is checked against this form.
   */
  search: SmartTaskList['search']
  /** Only by name. */
  plain?: boolean
}

/** Nothing is searched for before "搜索" or Enter. */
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
