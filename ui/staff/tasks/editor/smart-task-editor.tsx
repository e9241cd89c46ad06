/*
 * Edits one smart task in a side sheet, from opening it beside a list to handing the saved record
 * back. `useTaskEditing` holds which task is open, and `SmartTaskEditor` mounts a fresh
 * `TaskSheet` for each opening. The sheet keeps the whole form in one state object that its
 * sections read and change in parts. Saving first adds the pending keyword, then checks the form,
 * converts it to task data and writes it. Until that succeeds the sheet stays open with the reason
 * shown.
 */
import { useState } from 'react'
import { deepEqual } from '#common/deep-equal.ts'
import { cleanBridgeError } from '#common/failure.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useUnsavedTexts } from '#ui/console/shared/editors/unsaved-texts.ts'
import { UnsavedFile, unsavedFile } from '#ui/console/shared/files/unsaved-file.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import {
  Button,
  DialogBody,
  Field,
  Input,
  NativeSelect,
  Segments,
  SideSheet,
  SideSheetContent,
  SideSheetFooter,
  SideSheetTitle,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { TASK_LEAD_SCOPES, TASK_SCOPES } from '#ui/staff/shared/vocabularies.ts'
import { ActionSection } from './action-section.tsx'
import { faultOf, type TaskForm, taskDataFrom, taskFormOf, withWord } from './form.ts'
import { TriggerSection } from './trigger-section.tsx'
import '../tasks.css'
import { offerWritten } from '#ui/console/shared/requests/refused-form.ts'
import { useIdempotentRecordSave } from '#ui/console/shared/requests/use-record-writes.ts'
import { type Catalogue, RecordMultiSelect, useCatalogue } from '../../shared/form.tsx'

const LONGEST_NAME = 30
const nothing = '没有找到选项'

/**
 * The task being edited; without a `record` it is a new one. `opening` counts, so that each opening mounts a new form.
 */
type Editing = { record?: SmartTask; opening: number }

/** The state of the editor beside a list of tasks. */
export function useTaskEditing(initial?: SmartTask) {
  const [editing, setEditing] = useState<Editing | null>(initial ? { record: initial, opening: 0 } : null)
  // Starts at 1 because 0 is taken by a task that is open from the beginning.
  const [opening, setOpening] = useState(1)
  return {
    editing,
    open(record?: SmartTask) {
      // Uses the current number, then raises it for the next call. The first call opens with 1 and
      // leaves 2, so reopening the same record still gets another key and drops the earlier input.
      setEditing({ record, opening })
      setOpening(opening + 1)
    },
    onClose: () => setEditing(null),
  }
}

type SmartTaskEditorProps = {
  /**
   * Null closes the sheet.
   */
  editing: Editing | null
  /** The owner of a custom task. Without it, the task is a public one. */
  staffId?: string
  onClose(): void
  onSaved(record: SmartTask): void
}

/** Edits a task in a side sheet. */
export function SmartTaskEditor({ editing, staffId, onClose, onSaved }: SmartTaskEditorProps) {
  // The last task stays mounted with `open` false once `editing` is null, so the sheet can close
  // with its contents in place. The key then replaces the form at the next opening.
  const shown = useLastShown(editing)
  return (
    shown && (
      <TaskSheet
        key={shown.opening}
        staffId={staffId}
        onClose={onClose}
        onSaved={onSaved}
        {...shown}
        open={editing !== null}
      />
    )
  )
}

/**
 * `record` and `open` are separate here because the record is still shown while the sheet is
 * closed.
 */
type TaskSheetProps = Omit<SmartTaskEditorProps, 'editing'> & { record?: SmartTask; open: boolean }

function TaskSheet({ record, staffId, open, onClose, onSaved }: TaskSheetProps) {
  // Computed once per mount and kept as the baseline for unsaved changes. A newer `record`
  // arriving while the sheet is open changes neither the baseline nor the form.
  const [initial] = useState(() => taskFormOf(record, staffId))
  const [form, setForm] = useState(initial)
  const [saving, setSaving] = useState(false)
  const [imageBusy, setImageBusy] = useState(false)
  const [failure, setFailure] = useState('')
  const saveOnce = useIdempotentRecordSave()
  const refreshOf = useConsoleRefreshOf()
  const channels = useCatalogue('channel')
  // While this is true, the sheet can't be closed or cancelled. The contents as a whole become
  // inert only while saving, so other inputs still work during an upload.
  const locked = saving || imageBusy
  // Compares by content, so undoing an edit by hand makes the form unchanged again. `word` counts
  // too: opening the keyword input turns null into '', which is already a change.
  const isTyped = !deepEqual(form, initial)
  useUnsavedTexts(open && isTyped, form, initial)
  function change(part: Partial<TaskForm>) {
    // Merges into the latest state, not into the form of the render that made the callback. A
    // change that arrives late, such as after an upload, therefore doesn't undo edits made
    // meanwhile.
    setForm(current => ({ ...current, ...part }))
    // An edit hides the last message, which may no longer apply.
    setFailure('')
  }

  /** Resolves to true, or to null after showing in the form why it isn't saved. */
  async function save(): Promise<true | null> {
    // Needed beside the busy button, since `useGuardedEditor` gets this function as well and can
    // call it on its own.
    if (saving) return null
    let whole: TaskForm
    try {
      // Includes a keyword that was typed but not confirmed. The result stays local: if saving
      // fails, the form still shows the word in its input.
      whole = withWord(form)
    } catch (error) {
      setFailure(cleanBridgeError(error, '添加失败'))
      return null
    }
    // A running upload is reported ahead of any fault in the form.
    const fault = imageBusy ? unsavedFile.picture : faultOf(whole)
    // An empty fault also clears the message of an earlier attempt.
    setFailure(fault)
    if (fault) return null
    // Remembered because the workspace can change during the request. If it did, the record is
    // written, but `onSaved` isn't called, so it doesn't reach the list of another workspace.
    const scope = workspaceScopeKey()
    setSaving(true)
    try {
      // A new task starts from empty data. For an existing one, members that the form doesn't know
      // are carried over. A given `staffId` makes the task custom, otherwise it is public.
      const data = taskDataFrom(whole, record?.data ?? {}, staffId !== undefined)
      const saved = await saveOnce('smart_task', form.name, data, record)
      if (scope !== workspaceScopeKey()) return null
      onClose()
      onSaved(saved)
      return true
    } catch (error) {
      setFailure(cleanBridgeError(error, '保存失败'))
      offerWritten(error, whole, record)
      // Reloads the list, so that reopening the task shows the newest version.
      void refreshOf('smart-tasks')
      return null
    } finally {
      // Also runs after the early return for a changed workspace, so the sheet doesn't stay
      // locked.
      setSaving(false)
    }
  }
  // Tied to `open` because the sheet stays mounted after closing, and its old edits must not hold
  // up navigation then. A running upload counts as unsaved even if no input has changed.
  useGuardedEditor({ dirty: open && (isTyped || imageBusy), locked: saving, save, discard: onClose })
  const parts = { form, change, locked, channels }
  return (
    <SideSheet open={open} onOpenChange={next => !next && !locked && onClose()}>
      <SideSheetContent className="task-editor" aria-describedby={undefined} closeDisabled={locked} holdsWork={isTyped}>
        <SideSheetTitle className="paper-title">{record || staffId ? '智能任务' : '新建智能任务'}</SideSheetTitle>
        <DialogBody className="task-form" inert={saving}>
          <Field label="任务名称">
            <Input
              maxLength={LONGEST_NAME}
              placeholder="给这个智能任务起个名字"
              value={form.name}
              onChange={event => change({ name: event.target.value })}
            />
            <small className="push">
              {form.name.length}/{LONGEST_NAME}
            </small>
          </Field>
          <TriggerSection {...parts} onFailure={setFailure} />
          <ActionSection {...parts} saving={saving} onBusy={setImageBusy} />
          <LimitSection {...parts} />
          {staffId === undefined && (
            <StaffSection value={form.staff_ids} onChange={staff_ids => change({ staff_ids })} />
          )}
        </DialogBody>
        {failure && (
          <p className="trouble" role="alert">
            {failure}
          </p>
        )}
        <SideSheetFooter>
          {imageBusy && <UnsavedFile />}
          <Button variant="outline" disabled={locked} onClick={onClose}>
            取消
          </Button>
          <Button busy={saving} disabled={imageBusy} onClick={save}>
            {saving ? '保存中…' : '确定'}
          </Button>
        </SideSheetFooter>
      </SideSheetContent>
    </SideSheet>
  )
}

type LimitSectionProps = { form: TaskForm; change(part: Partial<TaskForm>): void; channels: Catalogue }

/**
 * Choosing all channels hides the selection but keeps it in the form, so switching back restores
 * it. `taskDataFrom` saves an empty list unless the scope is 'partial', and `faultOf` then asks
 * for at least one channel.
 */
const LimitSection = ({ form, change, channels }: LimitSectionProps) => (
  <section className="stack">
    <header>
      <h3>限制规则</h3>
      <p className="quiet">设定触发条件的适用范围</p>
    </header>
    <div className="field">
      <b>渠道账号</b>
      <Segments
        label="渠道账号"
        value={form.scope}
        options={TASK_SCOPES.map(([value, label]) => ({ value, label }))}
        onChange={scope => change({ scope })}
      />
      {form.scope === 'partial' && (
        <RecordMultiSelect
          label="接待渠道"
          empty={nothing}
          placeholder="请选择接待渠道"
          catalogue={channels}
          value={form.channel_ids}
          onChange={channel_ids => change({ channel_ids })}
        />
      )}
    </div>
    <Field label="顾客是否留资">
      <NativeSelect
        value={form.lead_scope}
        onChange={event => change({ lead_scope: event.target.value as TaskForm['lead_scope'] })}
      >
        <Options options={TASK_LEAD_SCOPES} />
      </NativeSelect>
    </Field>
  </section>
)

/**
 * Used only for public tasks. With a `staffId`, `taskFormOf` has already set the list to that one
 * owner.
 */
type ChoiceProps = { value: readonly string[]; onChange(ids: string[]): void }

/** The staff who use a public task. */
const StaffSection = (choice: ChoiceProps) => (
  <section className="stack">
    <header>
      <h3>已启用 AI 员工</h3>
      <p className="quiet">选择哪些 AI 员工可以使用这条公共任务</p>
    </header>
    <div className="field">
      <b>AI 员工</b>
      <RecordMultiSelect
        label="AI 员工"
        empty={nothing}
        placeholder="请选择 AI 员工"
        catalogue={useCatalogue('staff')}
        {...choice}
      />
    </div>
  </section>
)
