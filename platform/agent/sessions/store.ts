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
  /** Adds to the log in one piece: readers in this process and the disk see all of it or nothing. */
  append(entries: readonly LogEntry[]): void
  flush(): Promise<void>
}

/** The side file of a session: its row, and how long the log was that it was made from. */
type Stored = { bytes: number; updatedAt: number; title: string; preset: string; blank: boolean }

const SAVE_AGAIN_MS = 10_000

type StoreListener = { event(id: string, event: LogEvent): void; row(id: string): void }

export const missing = () => new RemoteError('session/not-found', '这段对话不存在')

/** The conversations of one account: a log file each, read when it is needed and kept in memory from then on. */
export function createSessionStore({
  folder,
  workspaceOf,
  modelOf,
  created,
  report,
  clock = Date.now,
}: {
  folder: string
  workspaceOf(workspaceId: string): string
  modelOf(): { provider: string; model: string }
  /** Told of every session that is made or loaded. */
  created(session: LiveSession): void
  report(message: string, error: unknown): void
  clock?: () => number
}) {
  const rows = new Map<string, Stored>()
  const loaded = new Map<string, LiveSession>()
  const loading = singleFlight()
  const listeners = new Set<StoreListener>()
  const saving = new Map<string, Promise<void>>()
  /** Sessions whose newest events the disk has refused. */
  const unsaved = new Set<string>()
  let again: ReturnType<typeof setTimeout> | null = null

  const logPath = (id: string) => join(folder, `${id}.jsonl`)
  const rowPath = (id: string) => join(folder, `${id}.row.json`)

  /** One write at a time a session; what changes meanwhile is in the next. */
  function saveRow(id: string, file: LogFile, state: SessionState) {
    const stored = (): Stored => ({
      bytes: file.bytes,
      updatedAt: state.updatedAt,
      title: state.title,
      preset: state.preset,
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

  /** A full disk gets room again, and nothing else may be said in the conversation before the program ends. */
  function saveAgain() {
    again ??= setTimeout(() => {
      again = null
      const refused = [...unsaved].flatMap(id => loaded.get(id) ?? [])
      // One that is refused once more is tried again in its turn.
      void Promise.allSettled(refused.map(session => session.flush()))
    }, SAVE_AGAIN_MS).unref()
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
        const time = clock()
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
          saveAgain()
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
    // The process that was answering is gone, and nothing is ever asked of a model again.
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
    const none: Stored = { bytes: -1, updatedAt: 0, title: '', preset: 'standard', blank: false }
    const row: unknown = await readFile(rowPath(id), 'utf8')
      .then(JSON.parse)
      .catch(() => null)
    return isRecord(row) ? { ...none, ...row } : none
  }

  return {
    /** Reads the rows. A log that is longer than its row says was being written when the process ended: it is put in order. */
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

    /** What the list shows; nothing for an unknown id. */
    row(id: string): Omit<SessionRow, 'pinned' | 'archived'> | undefined {
      const state = loaded.get(id)?.state
      const stored = rows.get(id)
      if (!state && !stored) return undefined
      return {
        sessionId: id,
        updatedAt: state?.updatedAt ?? stored?.updatedAt ?? 0,
        running: state !== undefined && (state.open || state.inbox.length > 0),
        waiting: state !== undefined && state.interactions.size > 0,
        blank: state ? state.requestIds.size === 0 : (stored?.blank ?? false),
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

    /** Its row has changed for another reason than its log. */
    touch: tellRow,
    listen(listener: StoreListener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    async close() {
      if (again) clearTimeout(again)
      await Promise.all([...loaded.values()].map(session => session.flush().catch(error => report(session.id, error))))
      await Promise.all(saving.values())
    },
  }
}

export type SessionStore = ReturnType<typeof createSessionStore>
