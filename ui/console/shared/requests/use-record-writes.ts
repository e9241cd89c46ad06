import type { ConsoleRecord, RecordKind } from '#common/console/records.ts'
import { mergeChanges } from '#common/merge-changes.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { toastRefusal } from '../editors/written.ts'
import { useConsoleRefresh } from './catalog.ts'
import { isOutdated, type OutcomeRule } from './outcome-rules.ts'
import { deleteRecord, saveMerged, workspaceScopeKey } from './request.ts'
import { useIdempotentRecordSave } from './use-idempotent-record-save.ts'
import { usePendingRequest } from './use-pending-request.ts'

type Content = Pick<ConsoleRecord, 'name' | 'data'>
export type RecordWrite = Content & {
  kind: RecordKind
  /** What is changed; none makes a new record. */
  existing?: Pick<ConsoleRecord, 'id' | 'version'>
  /**
   * What `existing` held. Where the record's members stand each for itself, a colleague's newer version then keeps those
   * that weren't changed here.
   */
  base?: Content
}

export type RecordWritesOptions = {
  rule: OutcomeRule
  saved?: string
  deleted?: string
  /** Busy after a save until the page has read its rows again: a change of an old one would be refused. */
  untilRead?: boolean
}

/** Everything that a page of records writes, one thing at a time. A save without a known outcome goes out again as it was. */
export function useRecordWrites({ rule, saved, deleted, untilRead = false }: RecordWritesOptions) {
  const saveOnce = useIdempotentRecordSave()
  const refresh = useConsoleRefresh()
  const { busy, alone } = useAlone()
  const request = usePendingRequest<RecordWrite, ConsoleRecord>({
    rule,
    send: ({ kind, name, data, existing, base }) =>
      existing && base
        ? saveMerged(kind, { name, data }, existing, stored =>
            mergeChanges(base, { name, data }, { name: stored.name, data: stored.data }, { parts: ['data'] }),
          )
        : saveOnce(kind, name, data, existing),
  })

  return {
    busy,
    unclear: request.unclear,
    /** The stored record, or null when it isn't known to be stored; the user has been told why. */
    async save(record: RecordWrite) {
      let read = Promise.resolve()
      const stored = await alone(async () => {
        const outcome = await (request.unclear ? request.query() : request.send(record))
        if (outcome.state === 'refused' || outcome.state === 'unclear') {
          toastRefusal(outcome, { name: record.name, data: record.data }, record.existing)
          if (isOutdated(outcome)) void refresh()
        }
        if (outcome.state !== 'done') return null
        read = refresh()
        if (saved) toast.success(saved)
        return outcome.value
      })
      if (stored && untilRead) void alone(() => read)
      return stored
    },
    /** Gives up a save without a known outcome: the page then shows whether it was stored. */
    forget() {
      if (request.body) void refresh()
      request.forget()
    },
    /** True once it is gone. */
    remove: (kind: RecordKind, row: Pick<ConsoleRecord, 'id' | 'version'>) =>
      alone(async () => {
        const scope = workspaceScopeKey()
        try {
          await deleteRecord(kind, row)
        } catch (error) {
          if (scope !== workspaceScopeKey()) return false
          toastFailure(error)
          if (isOutdated(error)) void refresh()
          return false
        }
        void refresh()
        if (deleted) toast.success(deleted)
        return true
      }),
    /** For what else the page does, which waits its turn. */
    alone,
    /** Any other write; whatever becomes of it, the page shows what is stored. */
    run: (work: () => Promise<unknown>) =>
      alone(async () => {
        await work().catch(toastFailure)
        await refresh()
      }),
  }
}
