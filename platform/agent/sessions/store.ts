import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LogEntry, LogEvent } from '#common/agent/events.ts'
import type { SessionRow } from '#common/agent/wire.ts'
import { isRecord, matches } from '#common/checks.ts'
import { singleFlight } from '#common/queues.ts'
import { privateFolder, writeAtomic } from '#platform/node/index.ts'
import type { Session } from '../contract.ts'
import { RemoteError } from '../remote.ts'
import { createLogFile, type LogFile, readLogFile } from './log-file.ts'
import { closing, emptyState, fold, HOST_STOPPED, type SessionState } from './state.ts'

export const isSessionId = matches(/^[A-Za-z0-9_-]{1,160}$/)

export type LiveSession = Session & {
  readonly state: SessionState
  readonly events: readonly LogEvent[]
  /** Appends to the log atomically: readers in this process and the disk see all entries or none. */
  append(entries: readonly LogEntry[]): void
  flush(): Promise<void>
}

/** The session's row in the list, cached beside the log; `bytes` is the length of the log that it describes. */
type Stored = Pick<SessionRow, 'updatedAt' | 'workspaceId' | 'blank'> & { bytes: number; title: string; preset: string }

const RETRY_MS = 10_000

type StoreListener = { event(id: string, event: LogEvent): void; row(id: string): void }

export const missing = () => new RemoteError('session/not-found', '这段对话不存在')

/** The conversations of one account. Each has a log file, which is loaded at its first use and then stays in memory. */
export function createSessionStore({
  folder,
  workspaceOf,
  modelOf,
  created,
  report,
}: {
  folder: string
  workspaceOf(workspaceId: string): string
  modelOf(): { provider: string; model: string }
  /** Called for every session that is created or loaded. */
  created(session: LiveSession): void
  report(message: string, error: unknown): void
}) {
  const rows = new Map<string, Stored>()
  const loaded = new Map<string, LiveSession>()
  const loading = singleFlight()
  const listeners = new Set<StoreListener>()
  const saving = new Map<string, Promise<void>>()
  /** Sessions whose latest events couldn't be written. */
  const unsaved = new Set<string>()
  let retry: ReturnType<typeof setTimeout> | null = null

  const logPath = (id: string) => join(folder, `${id}.jsonl`)
  const rowPath = (id: string) => join(folder, `${id}.row.json`)

  /** Saves a session's row. Changes during a write go with the next one. */
  function saveRow(id: string, file: LogFile, state: SessionState) {
    const stored = (): Stored => ({
      bytes: file.bytes,
      updatedAt: state.updatedAt,
      title: state.title,
      preset: state.preset,
      workspaceId: state.workspaceId,
      blank: state.requestIds.size === 0,
    })
    rows.set(id, stored())
    if (saving.has(id)) return
    const write = async () => {
      for (let last = ''; last !== JSON.stringify(stored()); ) {
        last = JSON.stringify(stored())
        await writeAtomic(rowPath(id), last)
      }
    }
    const run = write()
      .catch(error => report(`The row of ${id} was not saved`, error))
      .finally(() => saving.delete(id))
    saving.set(id, run)
  }

  const tellRow = (id: string) => {
    for (const listener of listeners) listener.row(id)
  }

  /** Retries failed writes after a while: a full disk may have room by then, and no further message may come. */
  function retryUnsaved() {
    retry ??= setTimeout(() => {
      retry = null
      const refused = [...unsaved].flatMap(id => loaded.get(id) ?? [])
      // A flush that fails again schedules the next retry itself.
      void Promise.allSettled(refused.map(session => session.flush()))
    }, RETRY_MS).unref()
  }

  function live(id: string, file: LogFile, events: LogEvent[]): LiveSession {
    const state = emptyState()
    for (const event of events) fold(state, event)
    const session: LiveSession = {
      id,
      state,
      events,
      get workspace() {
        return workspaceOf(state.workspaceId)
      },
      snapshotEvents: () => events.slice(),
      requestHeader: () => ({ config: modelOf() }),
      append(entries) {
        const time = Date.now()
        const added = entries.map((entry, at) => ({ ...entry, seq: events.length + 1 + at, time }) as LogEvent)
        events.push(...added)
        for (const event of added) fold(state, event)
        file.add(added)
        for (const listener of listeners) {
          for (const event of added) listener.event(id, event)
          listener.row(id)
        }
      },
      async flush() {
        try {
          await file.flush()
        } catch (error) {
          unsaved.add(id)
          tellRow(id)
          retryUnsaved()
          throw error
        }
        if (unsaved.delete(id)) tellRow(id)
        saveRow(id, file, state)
      },
    }
    return session
  }

  function adopt(session: LiveSession) {
    loaded.set(session.id, session)
    created(session)
    tellRow(session.id)
    return session
  }

  async function read(id: string): Promise<LiveSession> {
    const { events, file } = await readLogFile(logPath(id))
    if (!events.length) {
      rows.delete(id)
      throw missing()
    }
    const session = live(id, file, events)
    // The process that ran an open turn is gone: the turn ends as failed and its model calls aren't repeated.
    const end = closing(session.state, HOST_STOPPED, { abandoned: session.state.inbox })
    if (end.length) {
      session.append(end)
      await session.flush()
    } else saveRow(id, file, session.state)
    return adopt(session)
  }

  function load(id: string): Promise<LiveSession> {
    const there = loaded.get(id)
    if (there) return Promise.resolve(there)
    if (!isSessionId(id) || !rows.has(id)) return Promise.reject(missing())
    return loading(id, () => read(id))
  }

  async function readRow(id: string): Promise<Stored> {
    const none = { bytes: -1, updatedAt: 0, title: '', preset: 'standard', workspaceId: 'default', blank: false }
    const row: unknown = await readFile(rowPath(id), 'utf8')
      .then(JSON.parse)
      .catch(() => null)
    return isRecord(row) ? { ...none, ...row } : none
  }

  return {
    /**
     * Reads the rows. A log whose length differs from its row's was cut off by the last end: loading it repairs both.
     */
    async start() {
      await privateFolder(folder)
      const ids = (await readdir(folder)).flatMap(name => (name.endsWith('.jsonl') ? [name.slice(0, -6)] : []))
      await Promise.all(
        ids.filter(isSessionId).map(async id => {
          const row = await readRow(id)
          rows.set(id, row)
          if (row.bytes !== (await stat(logPath(id))).size)
            await load(id).catch(error => report(`The conversation ${id} can't be read`, error))
        }),
      )
    },
    has: (id: string) => rows.has(id),
    load,
    loaded: (id: string) => loaded.get(id),
    list: () => [...loaded.values()],
    ids: () => [...rows.keys()],

    async create(id: string, entries: readonly LogEntry[]): Promise<LiveSession> {
      const session = live(id, await createLogFile(logPath(id)), [])
      session.append(entries)
      await session.flush()
      return adopt(session)
    },

    /** The session's row in the list; undefined for an unknown id. */
    row(id: string): Omit<SessionRow, 'draft' | 'pinned' | 'archived'> | undefined {
      const state = loaded.get(id)?.state
      const stored = rows.get(id)
      if (!state && !stored) return undefined
      return {
        sessionId: id,
        updatedAt: state?.updatedAt ?? stored?.updatedAt ?? 0,
        running: state !== undefined && (state.open || state.inbox.length > 0),
        waiting: state !== undefined && state.interactions.size > 0,
        blank: state ? state.requestIds.size === 0 : (stored?.blank ?? false),
        workspaceId: state?.workspaceId ?? stored?.workspaceId ?? 'default',
        ...(unsaved.has(id) && { unsaved: true }),
        projections: {
          values: {
            agentPreset: state?.preset ?? stored?.preset ?? 'standard',
            title: state?.title ?? stored?.title ?? '',
            inbox: { 'next-turn': [], 'next-step': [] },
          },
        },
      }
    },

    /** Announces a row that has changed without a change of the log. */
    touch: tellRow,
    listen(listener: StoreListener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    async close() {
      if (retry) clearTimeout(retry)
      await Promise.all([...loaded.values()].map(session => session.flush().catch(error => report(session.id, error))))
      await Promise.all(saving.values())
    },
  }
}

export type SessionStore = ReturnType<typeof createSessionStore>
