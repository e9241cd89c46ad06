import { useState } from 'react'
import type { ConsoleRecord, RecordKind } from '#common/console/records.ts'
import { mergeChanges } from '#common/merge-changes.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { useConsoleRefresh } from './catalog.ts'
import { toastRefusal } from './refused-form.ts'
import {
  deleteRecord,
  isDeleted,
  isOutdated,
  newRequestKey,
  type OutcomeRule,
  saveMerged,
  saveRecord,
  workspaceScopeKey,
} from './request.ts'
import { usePendingRequest } from './use-pending-request.ts'

/**
 * Idempotency keys by content: the same content is sent under the same key until it is known to be stored, however
 * often it is submitted from this screen.
 */
export function useContentKeys() {
  const [keys] = useState(() => new Map<string, string>())
  return async function sendOnce<Answer>(content: string, send: (key: string) => Promise<Answer>): Promise<Answer> {
    const tried = keys.get(content)
    const key = tried ?? newRequestKey()
    keys.set(content, key)
    const answer = await send(key)
    keys.delete(content)
    // An earlier attempt had succeeded after all, and its record was deleted since: the user wants a new one.
    return tried && isDeleted(answer) ? sendOnce(content, send) : answer
  }
}

/** Saves records. New ones with the same content are created only once, however often the user submits them. */
export function useIdempotentRecordSave() {
  const sendOnce = useContentKeys()
  return async <Data extends object>(
    kind: RecordKind,
    name: string,
    data: Data,
    existing?: Pick<ConsoleRecord, 'id' | 'version'>,
  ): Promise<ConsoleRecord<Data>> => {
    if (existing) return saveRecord(kind, name, data, existing)
    const content = await sha256Hex(new TextEncoder().encode(JSON.stringify([kind, name.trim(), data])))
    return sendOnce(content, key => saveRecord(kind, name, data, undefined, key))
  }
}

type Content = Pick<ConsoleRecord, 'name' | 'data'>
type RecordWrite = Content & {
  kind: RecordKind
  /** The record to update; without it a new one is created. */
  existing?: Pick<ConsoleRecord, 'id' | 'version'>
  /**
   * The content of `existing` when the editing began. For records whose properties are independent: a colleague's newer
   * version is then merged.
   */
  base?: Content
}

type RecordWritesOptions = {
  rule: OutcomeRule
  saved?: string
  deleted?: string
  /** Stays busy after a save until the rows have been refetched: an update of an outdated row would be refused. */
  untilRead?: boolean
}

/** All writes of a page of records, one at a time. A save with an unclear outcome is sent again unchanged. */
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
    /** Returns the stored record, or null after showing why it isn't known to be stored. */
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
    /** Forgets a save with an unclear outcome, and refetches the page to show whether it was stored. */
    forget() {
      if (request.body) void refresh()
      request.forget()
    },
    /** True if the record was deleted. */
    remove: (kind: RecordKind, row: Pick<ConsoleRecord, 'id' | 'version'>) =>
      alone(async () => {
        const scope = workspaceScopeKey()
        try {
          await deleteRecord(kind, row)
        } catch (error) {
          if (scope !== workspaceScopeKey()) return false
          toastFailure(error)
          // It may be deleted all the same, or have a newer version.
          void refresh()
          return false
        }
        void refresh()
        if (deleted) toast.success(deleted)
        return true
      }),
    /** Runs other operations of the page while no write is running. */
    alone,
    /** Runs any other write and then refetches the page, whatever the outcome. */
    run: (work: () => Promise<unknown>) =>
      alone(async () => {
        await work().catch(toastFailure)
        await refresh()
      }),
  }
}

type OpenedRequest<Body, Answer> = {
  rule: OutcomeRule
  /** Shared with the page's other operations, of which only one runs at a time. */
  mutex: ReturnType<typeof useAlone>
  send(body: Body, key: string): Promise<Answer>
  onDone(answer: Answer): void
}

/**
 * The single request that an editor or dialog is opened for. All attempts until it closes share one idempotency key,
 * and while the outcome is unclear the same body is sent again. Use a new component `key` for each opening.
 */
export function useOpenedRequest<Body, Answer>({ rule, mutex, send, onDone }: OpenedRequest<Body, Answer>) {
  const [key] = useState(newRequestKey)
  const refresh = useConsoleRefresh()
  const request = usePendingRequest<Body, Answer>({ rule, send: body => send(body, key) })
  const { unclear } = request
  return {
    unclear,
    locked: mutex.busy || unclear,
    /** True if it was stored; otherwise the user has been shown why not. */
    async submit(body: Body): Promise<boolean> {
      const isDone = await mutex.alone(async () => {
        const outcome = await (unclear ? request.query() : request.send(body))
        if (outcome.state === 'refused' || outcome.state === 'unclear') {
          toastRefusal({ ...outcome, message: outcome.message || '操作失败' }, body)
          // The error asks the user to open the record again, so the newest version is fetched.
          if (isOutdated(outcome)) void refresh()
        }
        if (outcome.state !== 'done') return false
        onDone(outcome.value)
        return true
      })
      return isDone ?? false
    },
  }
}
