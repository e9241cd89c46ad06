import { useCallback, useRef } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff, StaffData } from '#common/staff/records.ts'
import { staffDataOf } from '#common/staff/stored.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { saveRecord, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import type { StaffForm } from '../shared/form.ts'

type Draft = { name: string; data: StaffData }

const draftOf = (record: AiStaff | null): Draft => ({
  name: record?.name ?? '',
  data: staffDataOf(record ?? { data: {} }),
})

/** As it is sent: only complete periods, and none for staff who are always there. */
function withSoundSchedule(data: StaffData): StaffData {
  const schedule = data.schedule
    .map(({ day, periods }) => ({ day, periods: periods.filter(({ start, end }) => start && end) }))
    .filter(({ periods }) => periods.length > 0)
  return { ...data, schedule: data.hours === 'weekly' ? schedule : [] }
}

/** The working copy of a staff member. `onSaved` gets every newer record that the cloud answers with. */
export function useStaffEditor(record: AiStaff, onSaved: (record: AiStaff) => void) {
  const draft = useRecordDraft<AiStaff, Draft>({
    stored: record,
    draftOf,
    contentOf: ({ name, data }) => [name, { ...data, remark: data.remark ?? '' }],
  })
  const latest = useRef(draft.value)
  latest.current = draft.value
  const { busy: saving, alone } = useAlone()

  /** The stored record; null when it isn't stored, or not all that has been typed since. The user has been told. */
  const save = (): Promise<AiStaff | null> =>
    alone(async () => {
      const { base, value: sent } = draft
      if (!base) return null
      const scope = workspaceScopeKey()
      try {
        const saved = await saveRecord<AiStaff['data']>('staff', sent.name, withSoundSchedule(sent.data), base)
        if (scope !== workspaceScopeKey()) return null
        const isWhole = latest.current === sent
        if (isWhole) draft.accept(saved)
        else draft.rebase(saved)
        onSaved(saved)
        if (isWhole) toast.success('已保存')
        else toast.info('已保存提交的内容，之后的修改仍待保存')
        return isWhole ? saved : null
      } catch (error) {
        if (scope === workspaceScopeKey()) toast.error(cleanBridgeError(error, '保存失败'))
        return null
      }
    })
  useGuardedEditor({
    dirty: draft.dirty,
    locked: saving,
    save: async () => (await save()) !== null,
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
    data: draft.value.data,
    change,
    name: draft.value.name,
    saving,
    save,
    /** A record that a dialog or a section has stored by itself: what else is being edited stays to be saved. */
    merge(saved: AiStaff) {
      const { remark = '', task_ids = [] } = saved.data
      draft.rebase(saved, ({ data }) => ({ name: saved.name, data: { ...data, remark, task_ids } }))
      onSaved(saved)
    },
  }
}
