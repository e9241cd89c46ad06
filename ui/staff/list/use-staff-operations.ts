import { cleanBridgeError, statusOf } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { staffDataOf } from '#common/staff/stored.ts'
import { useConsoleRefresh, useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { deleteRecord, isOutdated, saveRecord, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { useIdempotentRecordSave } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { mayReceive } from '../shared/blanks.ts'
import { copyOf } from './copy.ts'

/** The actions of the list. They run one at a time. */
export function useStaffOperations({ onBlank }: { onBlank(record: AiStaff): void }) {
  const refresh = useConsoleRefresh()
  const refreshOf = useConsoleRefreshOf()
  const saveOnce = useIdempotentRecordSave()
  const { busy, alone } = useAlone()

  /** Resolves to true once the change is saved and the list is up to date. */
  const operate = (work: () => Promise<unknown>, done?: string) =>
    alone(async () => {
      const scope = workspaceScopeKey()
      const isCurrent = () => scope === workspaceScopeKey()
      try {
        await work()
        if (done && isCurrent()) toast.success(done)
        await refresh()
        return true
      } catch (error) {
        if (!isCurrent()) return false
        toast.error(cleanBridgeError(error, '操作失败'))
        if (isOutdated(error)) void refresh()
        return false
      }
    })
  return {
    busy,
    async receive(record: AiStaff, enabled: boolean) {
      if (enabled && !mayReceive(staffDataOf(record), () => onBlank(record))) return
      const isSaved = await operate(() => saveRecord('staff', record.name, { ...record.data, enabled }, record))
      // It may have been stored all the same: the switch must not show "off" while the AI answers.
      if (!isSaved) await refreshOf('catalog', 'staff')
    },
    async copy(record: AiStaff) {
      const { name, data } = copyOf(record)
      const isCopied = await operate(() => saveOnce('staff', name, data), '复制成功')
      // After a lost answer the copy may exist all the same: the reloaded list shows it, and nobody creates a duplicate.
      if (!isCopied) await refreshOf('catalog', 'staff')
    },
    remove: (record: AiStaff) =>
      operate(async () => {
        try {
          await deleteRecord('staff', record)
        } catch (error) {
          // Already deleted, possibly by an earlier request whose answer was lost.
          if (statusOf(error) !== 404) throw error
        }
      }, '删除成功'),
  }
}

export type StaffOperations = ReturnType<typeof useStaffOperations>
