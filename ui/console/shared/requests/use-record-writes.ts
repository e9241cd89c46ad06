import { useRef } from 'react'
import type { ConsoleRecord, RecordKind } from '#common/console/records.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { useConsoleRefresh } from './catalog.ts'
import { isOutdated, type OutcomeRule } from './outcome-rules.ts'
import { CustomerRequestError, customerRequest, deleteRecord, workspaceScopeKey } from './request.ts'
import { useIdempotentRecordSave } from './use-idempotent-record-save.ts'
import { usePendingRequest } from './use-pending-request.ts'

type Content = Pick<ConsoleRecord, 'name' | 'data'>
export type RecordWrite = Content & {
  kind: RecordKind
  /** What is changed; none makes a new record. */
  existing?: Pick<ConsoleRecord, 'id' | 'version'>
}

export type RecordWritesOptions = {
  rule: OutcomeRule
  saved?: string
  deleted?: string
  /** Busy after a save until the page has read its rows again: a change of an old one would be refused. */
  untilRead?: boolean
}

/** The cloud counts these by itself. */
const counted = ['usage_count']

/** Whether a stored record holds what was sent; the order of the fields says nothing. */
export function holds(stored: unknown, sent: unknown): boolean {
  if (typeof sent !== 'object' || sent === null) return stored === sent
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored) !== Array.isArray(sent)) return false
  if (Array.isArray(sent) && sent.length !== (stored as unknown[]).length) return false
  return Object.entries(sent).every(
    ([name, value]) =>
      value === undefined || counted.includes(name) || holds((stored as Record<string, unknown>)[name], value),
  )
}

/**
 * Everything that a page of records writes, one thing at a time. A save without a known outcome goes out again as it was;
 * when a change is then told to be out of date, that may be its own first arrival, so the record is read.
 */
export function useRecordWrites({ rule, saved, deleted, untilRead = false }: RecordWritesOptions) {
  const saveOnce = useIdempotentRecordSave()
  const refresh = useConsoleRefresh()
  const { busy, alone } = useAlone()
  const isRepeated = useRef(false)
  const request = usePendingRequest<RecordWrite, ConsoleRecord>({
    rule,
    async send({ kind, name, data, existing }) {
      try {
        return await saveOnce(kind, name, data, existing)
      } catch (error) {
        const mayBeOwn = isRepeated.current && error instanceof CustomerRequestError && error.status === 409
        if (!existing || !mayBeOwn) throw error
        const path = `/records/${kind}/${existing.id}`
        const stored = await customerRequest<ConsoleRecord>('GET', path).catch(() => null)
        if (stored && holds({ name: stored.name, data: stored.data }, { name, data })) return stored
        throw error
      }
    },
  })

  return {
    busy,
    unclear: request.unclear,
    /** The stored record, or null when it isn't known to be stored; the user has been told why. */
    async save(record: RecordWrite) {
      let read = Promise.resolve()
      const stored = await alone(async () => {
        isRepeated.current = request.unclear
        const outcome = await (request.unclear ? request.query() : request.send(record))
        if (outcome.state === 'refused' || outcome.state === 'unclear') {
          toast.error(outcome.message)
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
