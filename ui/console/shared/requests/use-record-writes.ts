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
 * Sends what makes something new. The same content goes out under the same key until it is known to be stored, however
 * often it is tried from this screen.
 */
export function useContentKeys() {
  const [keys] = useState(() => new Map<string, string>())
  return async function sendOnce<Answer>(content: string, send: (key: string) => Promise<Answer>): Promise<Answer> {
    const tried = keys.get(content)
    const key = tried ?? newRequestKey()
    keys.set(content, key)
    const answer = await send(key)
    keys.delete(content)
    // An earlier try had arrived after all, and what it made was deleted since: the user wants it anew.
    return tried && isDeleted(answer) ? sendOnce(content, send) : answer
  }
}

/** Saves records so that the same new content is made only once, however often its save is tried from this screen. */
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

export type OpenedRequest<Body, Answer> = {
  rule: OutcomeRule
  /** What else the page does meanwhile: it does one thing at a time. */
  one: ReturnType<typeof useAlone>
  send(body: Body, key: string): Promise<Answer>
  onDone(answer: Answer): void
}

/**
 * The one thing that an editor or dialog was opened for. Whatever it sends until it closes carries the same key, and
 * while the outcome is unknown exactly the same goes out again. Another opening needs another component `key`.
 */
export function useOpenedRequest<Body, Answer>({ rule, one, send, onDone }: OpenedRequest<Body, Answer>) {
  const [key] = useState(newRequestKey)
  const refresh = useConsoleRefresh()
  const request = usePendingRequest<Body, Answer>({ rule, send: body => send(body, key) })
  const { unclear } = request
  return {
    unclear,
    locked: one.busy || unclear,
    /** True once it is done; otherwise the user has been told why not. */
    async submit(body: Body): Promise<boolean> {
      const isDone = await one.alone(async () => {
        const outcome = await (unclear ? request.query() : request.send(body))
        if (outcome.state === 'refused' || outcome.state === 'unclear') {
          toastRefusal({ ...outcome, message: outcome.message || '操作失败' }, body)
          // Whoever is told to open it again finds what is stored by now.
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
