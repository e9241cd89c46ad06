/*
 * Shows the tasks of one staff member and lets the user create, edit, link, view and remove them.
 * `StaffTaskTab` holds the state for three overlays: the editor, the picker for public tasks and
 * the read-only sheet. What a row's menu offers depends on `isPublic`. Linking and unlinking both
 * return a staff record, which goes up through `onStaffSaved` so that the `staff` passed down can
 * be replaced before the next write. Changes to the tasks themselves go through the editor or
 * `deleteRecord`.
 */
import { ChevronDown, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { taskDataOf } from '#common/staff/stored.ts'
import { isTaskLinkedToStaff, type SmartTask } from '#common/staff/tasks.ts'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import { AssetImage } from '#ui/console/shared/files/asset-image.tsx'
import { ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { consoleKey, useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { deleteRecord, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  SideSheet,
  SideSheetContent,
  SideSheetTitle,
  useHeldWork,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { TASK_ACTIONS, TASK_LEAD_SCOPES, TASK_MESSAGE_TYPES, TASK_SCOPES } from '../shared/vocabularies.ts'
import { SmartTaskEditor, useTaskEditing } from './editor/smart-task-editor.tsx'
import { labelIn, messageSummary, SmartTaskTriggerSummary } from './summaries.tsx'
import { type TaskColumn, TaskSearch, TaskTable, taskColumns, useSmartTaskList } from './task-list.tsx'
import { linkPublicTasks, useRemoval } from './writes.ts'

type StaffTaskTabProps = {
  /** As stored. */
  staff: AiStaff
  /** Saves the editor's draft, if it has unsaved changes. */
  saveButton: ReactNode
  /** Linking and unlinking public tasks changes the staff record. */
  onStaffSaved(record: AiStaff): void
  /**
   * Public tasks are not edited in this tab; the parent gets the task and takes over.
   */
  onEditPublic(task: SmartTask): void
}

/**
 * Decides both the category shown in the table and the menu of a row: public tasks can be viewed
 * and unlinked, the others edited and deleted.
 */
const isPublic = ({ data }: SmartTask) => data.type === 'public'

/**
 * Stands outside the component because no cell needs its props or state, so the array stays the
 * same between renders.
 */
const columns: TaskColumn[] = [
  { ...taskColumns.name, width: '16%' },
  { title: '分类', width: '8%', cell: task => (isPublic(task) ? '公共' : '专属') },
  { ...taskColumns.trigger, width: '20%' },
  { ...taskColumns.action, width: '34%' },
  { ...taskColumns.limits, width: '16%' },
]

/** The section "智能任务": a staff member's tasks. Changes are saved immediately, apart from the editor's draft. */
export function StaffTaskTab({ staff, saveButton, onStaffSaved, onEditPublic }: StaffTaskTabProps) {
  // The scope names a staff member but no task type. The rows can be of both kinds, which is why
  // the columns include a category.
  const list = useSmartTaskList({ staff_id: staff.id })
  const { editing, open, onClose } = useTaskEditing()
  const [picking, setPicking] = useState(false)
  // The task in the read-only sheet; null closes it.
  const [viewed, setViewed] = useState<SmartTask | null>(null)
  // One `busy` covers both unlinking and deleting, so the menus of all rows are disabled together.
  const { busy, remove } = useRemoval('操作失败')
  const refresh = useConsoleRefresh()
  // The step to editing a public task is given to the guard as a callback instead of being run
  // directly, since it leads away from this staff member's editor.
  const { navigate } = useEditorGuard()

  // The add button is only outlined if the empty list already offers a create button or if a save
  // button stands beside it, so that it doesn't compete with them. In the menu of a public task,
  // "移除" ends the link of this staff member, whereas "删除" on an exclusive task deletes the record
  // itself. `onStaffSaved` is called only once the unlinking has succeeded, because the `await`
  // comes first.
  return (
    <section className="tasks" aria-label="智能任务">
      <header className="beside">
        <h2>智能任务</h2>
        <Menu>
          <MenuTrigger asChild>
            <Button className="push" variant={list.isEmpty || saveButton ? 'outline' : 'default'}>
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
        {saveButton}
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

/**
 * The limit for one confirmation: 100 tasks pass, 101 disable the button and add the limit to the
 * count.
 */
const MOST = 100

type PickerProps = {
  staff: AiStaff
  onClose(): void
  onSaved(record: AiStaff): void
}

/** Links public tasks to a staff member. */
export function PublicTaskPicker({ open, ...rest }: PickerProps & { open: boolean }) {
  // Shared with the dialog, which ignores requests to close and disables its close control until
  // the save has ended.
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

/**
 * The contents of the dialog. The list, the ticks and the failure text live here, and only
 * `saving` comes from above.
 */
function Picker({ staff, onClose, onSaved, saving, setSaving }: PickerProps & Saving) {
  const list = useSmartTaskList({ task_type: 'public' })
  /** The selected tasks. They stay selected on other pages of the list. */
  const [picked, setPicked] = useState<ReadonlyMap<string, SmartTask>>(new Map())
  const [failure, setFailure] = useState('')
  const refresh = useConsoleRefresh()

  // One ticked task is quickly found again, so work is held only from two on.
  useHeldWork(picked.size > 1)

  // What "select all" can act on: tasks of the page on display that this staff member doesn't have
  // yet.
  const open = list.rows.filter(task => !isTaskLinkedToStaff(task, staff))
  function pick(tasks: readonly SmartTask[], isPicked: boolean) {
    // Works on a copy, because React would take the same map for unchanged state. Keys are task
    // ids, so ticking a task twice keeps one entry, and unticking one that isn't there does
    // nothing.
    const next = new Map(picked)
    for (const task of tasks) {
      if (isPicked) next.set(task.id, task)
      else next.delete(task.id)
    }
    setPicked(next)
  }
  async function confirm() {
    // A second call during a save would link the same tasks again with the same staff record.
    if (saving) return
    // Confirming without a tick simply closes the dialog; no request is sent.
    if (picked.size === 0) return onClose()
    // Taken before the first `await`, so that the comparison below can tell whether the scope
    // changed while the request was under way.
    const scope = workspaceScopeKey()
    setSaving(true)
    setFailure('')
    try {
      // Uses the newest version that the list has shown.
      const tasks = [...picked.values()].map(task => list.rows.find(({ id }) => id === task.id) ?? task)
      const saved = await linkPublicTasks(staff, 'add', tasks)
      // After a change of scope the record is dropped: no `onSaved`, no refresh and no closing.
      // `finally` still clears `saving`.
      if (scope !== workspaceScopeKey()) return
      // The parent gets the new staff record before the refresh, so `isTaskLinkedToStaff` can
      // already work with it when the lists are read again.
      onSaved(saved)
      await refresh()
      onClose()
    } catch (error) {
      // The ticks are kept, so the user can try again. The refresh is not awaited, which lets the
      // message appear at once, and it may bring newer versions of the tasks for the next attempt.
      setFailure(cleanBridgeError(error, '关联失败'))
      void refresh()
    } finally {
      setSaving(false)
    }
  }
  // Built on each render, because the first column depends on the ticks, on `saving` and on the
  // links of `staff`. The header is ticked if every open task of this page is; with no open task,
  // `every` would be true for an empty list, hence the check of the length.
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
        // An existing link counts as ticked and is locked. It is not in `picked`, so it adds
        // nothing to the count or the request.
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
  // Confirming waits until the list has loaded, so that `confirm` can look up the versions of the
  // page on display. The count includes ticks on other pages, which are not visible here.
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

type PublicTaskDetailProps = {
  /** Null if nothing is shown. */
  task: SmartTask | null
  /**
   * Has to lead to a null `task`, since the sheet takes its open state from that prop alone.
   */
  onClose(): void
  onEdit(task: SmartTask): void
}

/** A public task, read-only. */
export function PublicTaskDetail({ task, onClose, onEdit }: PublicTaskDetailProps) {
  // The contents come from `shown` and not from `task`, so they don't depend on the prop that
  // closes the sheet.
  const shown = useLastShown(task)
  return (
    <SideSheet open={task !== null} onOpenChange={next => !next && onClose()}>
      <SideSheetContent className="task-detail" aria-describedby={undefined}>
        <SideSheetTitle className="paper-title">智能任务</SideSheetTitle>
        {shown && <Detail task={shown} onEdit={onEdit} />}
      </SideSheetContent>
    </SideSheet>
  )
}

function Detail({ task, onEdit }: Pick<PublicTaskDetailProps, 'onEdit'> & { task: SmartTask }) {
  // The details are read from the stored data, while the name comes from the task itself.
  const data = taskDataOf(task)
  const { asset_id, advice_text, message_type } = data
  // Message type, contents and supplement make sense only for tasks that send something, so
  // "pause" skips them. An image with an `asset_id` is shown as a picture; all other contents, and
  // an image without an id, go through `messageSummary`.
  return (
    <DialogBody className="task-form">
      <div className="task-notice">
        <p>该任务来自公共任务库，请前往「知识与素材 → 智能任务」编辑内容</p>
        <Button variant="outline" size="sm" onClick={() => onEdit(task)}>
          去编辑
        </Button>
      </div>
      <section className="stack">
        <h3>任务名称</h3>
        <p>{task.name}</p>
      </section>
      <section className="stack">
        <h3>触发条件</h3>
        <SmartTaskTriggerSummary task={task} />
      </section>
      <section className="stack">
        <h3>执行</h3>
        <dl>
          <Fact name="动作类型">{labelIn(TASK_ACTIONS, data.action)}</Fact>
          {data.action !== 'pause' && (
            <>
              <Fact name="消息内容类型">{labelIn(TASK_MESSAGE_TYPES, message_type)}</Fact>
              <Fact name="消息内容">
                {message_type === 'image' && asset_id ? (
                  <AssetImage queryKey={consoleKey('material-image', asset_id)} path={`/material-assets/${asset_id}`} />
                ) : (
                  messageSummary(data)
                )}
              </Fact>
              {advice_text && <Fact name="补充消息">{advice_text}</Fact>}
            </>
          )}
        </dl>
      </section>
      <section className="stack">
        <h3>限制规则</h3>
        <dl>
          <Fact name="渠道账号">{labelIn(TASK_SCOPES, data.scope)}</Fact>
          <Fact name="顾客是否留资">{labelIn(TASK_LEAD_SCOPES, data.lead_scope)}</Fact>
        </dl>
      </section>
    </DialogBody>
  )
}

/**
 * A `div` may group a `dt` with its `dd` inside a `dl`, which allows each pair to be styled as one
 * row.
 */
const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)
