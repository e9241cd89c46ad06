import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { mergeChanges } from '#common/merge-changes.ts'
import type { AiStaff, StaffData } from '#common/staff/records.ts'
import { staffDataOf } from '#common/staff/stored.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { toastRefusal } from '#ui/console/shared/requests/refused-form.ts'
import { customerRequest, saveMerged, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { isWholePeriod, tellUnfinished, type Unfinished } from '../shared/blanks.ts'
import type { StaffForm } from '../shared/form.tsx'

type Draft = { name: string; data: StaffData }

const draftOf = (record: AiStaff | null): Draft => ({
  name: record?.name ?? '',
  data: { remark: '', ...staffDataOf(record ?? { data: {} }) },
})

/** The draft as it is sent: without incomplete periods, and without a schedule for staff who work all day. */
function asSent({ name, data }: Draft): Draft {
  const schedule = data.schedule
    .map(({ day, periods }) => ({ day, periods: periods.filter(isWholePeriod) }))
    .filter(({ periods }) => periods.length > 0)
  return { name, data: { ...data, schedule: data.hours === 'weekly' ? schedule : [] } }
}

/**
 * `hours` and `schedule` are merged as one, because the schedule only counts with weekly hours. The base is normalised
 * as it was sent: otherwise incomplete periods, which saving drops, would look like a colleague's change.
 */
const merge = (base: Draft, mine: Draft, theirs: Draft) =>
  mergeChanges(asSent(base), mine, theirs, { parts: ['data'], together: [['hours', 'schedule']] })

/**
 * The newest stored version. A colleague may save while the editor is open, or a save whose answer was lost may have
 * succeeded. With the version from the opening, all further saves would be refused.
 */
function useNewest(record: AiStaff) {
  const { data, refetch } = useQuery({
    queryKey: consoleKey('records', 'edited-staff', record.id),
    queryFn: () => customerRequest('GET', `/records/staff/${record.id}`),
    retry: false,
  })
  // Unlinking a public task changes the record's `task_ids`, but not its version.
  return { newest: data && data.version >= record.version ? data : record, refetch }
}

type StaffEditorOptions = {
  record: AiStaff
  /** Called with every newer version of the record. */
  onSaved(record: AiStaff): void
  /** Leads to what has to be filled in before the draft can be saved. */
  seek(missing: readonly Unfinished[]): void
}

/** The editor's draft. */
export function useStaffEditor({ record, onSaved, seek }: StaffEditorOptions) {
  const { newest, refetch } = useNewest(record)
  const draft = useRecordDraft<AiStaff, Draft>({ stored: newest, draftOf, merge })
  const { busy: saving, alone } = useAlone()

  /**
   * Unfinished settings can be saved while they have no effect. Otherwise the user is led to what is missing: other ways
   * there would ask him to save first.
   */
  function maySave({ data }: Draft): boolean {
    const missing = data.enabled ? tellUnfinished(data) : []
    if (missing.length > 0) seek(missing)
    return missing.length === 0
  }

  /**
   * Resolves to the stored record, or to null if it failed or newer changes are still unsaved. Either way, the user has
   * been notified.
   */
  const save = (): Promise<AiStaff | null> =>
    alone(async () => {
      const { base, value: sent } = draft
      if (!base || !maySave(sent)) return null
      const scope = workspaceScopeKey()
      try {
        const saved = await saveMerged<AiStaff['data']>('staff', asSent(sent), base, stored => {
          const merged = merge(draftOf(base), sent, draftOf(stored))
          return merged && maySave(merged) ? asSent(merged) : null
        })
        if (scope !== workspaceScopeKey()) return null
        const isWhole = draft.settle(sent, saved)
        onSaved(saved)
        if (isWhole) toast.success('已保存')
        else toast.info('已保存提交的内容，之后的修改仍待保存')
        return isWhole ? saved : null
      } catch (error) {
        if (scope !== workspaceScopeKey()) return null
        toastRefusal({ message: cleanBridgeError(error, '保存失败'), status: statusOf(error) }, sent, base)
        void refetch()
        return null
      }
    })
  useGuardedEditor({
    dirty: draft.dirty,
    locked: saving,
    save: async () => (maySave(draft.value) ? (await save()) !== null : null),
    discard: draft.reset,
  })

  const changeDraft = draft.change
  const change = useCallback<StaffForm['change']>(
    (key, value) =>
      changeDraft(({ data }) => ({
        data: { ...data, [key]: typeof value === 'function' ? value(data[key]) : value },
      })),
    [changeDraft],
  )
  return {
    /** The newest stored version. The draft may be based on an older one if a colleague has changed the same text. */
    record: newest,
    data: draft.value.data,
    change,
    name: draft.value.name,
    dirty: draft.dirty,
    saving,
    save,
    /** Takes over a record that a dialog or a section has saved on its own. Other changes in the draft stay unsaved. */
    merge(saved: AiStaff) {
      const { remark = '', task_ids = [] } = saved.data
      // Doesn't become the base of the draft: a text that a colleague has changed, too, must still cause a conflict.
      changeDraft(({ data }) => ({ name: saved.name, data: { ...data, remark, task_ids } }))
      onSaved(saved)
    },
  }
}
