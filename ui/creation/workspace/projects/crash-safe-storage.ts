import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { createMirroredStorage, type MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { type KeyValueStore, roomyStorage, storageKeys } from '../../model/projects/storage.ts'

export type CrashSafeStorage = KeyValueStore & {
  /** Resolves once writes that a crash has lost are restored. Earlier reads may be stale. */
  ready: Promise<void>
  /** Resolves once everything written so far would survive a crash. */
  settled(): Promise<void>
  /** Reports a message when the journal can't be written, and null when it can again. Returns a function that unsubscribes. */
  onTrouble(listener: (sentence: string | null) => void): () => void
}

/** The key prefix of the journal's entries. Without its last colon it is the key of the write counter. */
export const journalPrefix = 'morvia-recent-writes:v1:'
const countKey = journalPrefix.slice(0, -1)

/** `value`: null when removed. `at`: the write counter. `apart`: only the journal has the current value. */
type Entry = { value: string | null; at: number; apart?: boolean }

/** Batches the journal: writes are gathered for this long. */
const GATHER_MS = 500
const RETRY_MS = 3000
/** How many of the `mayLeave` keys stay in the page's storage: the most recently written ones. */
const MOST_STAYING = 200

const UNWRITTEN = '本机存储暂时无法写入，最近的修改尚未保存。请清理磁盘空间，在此之前不要退出客户端'

const warn = (what: string) => (error: unknown) => console.warn(what, error)

/**
 * `localStorage` with a write-ahead journal in a database. Chromium flushes `localStorage` only after some seconds, at
 * times a minute, and a crash resets all of it to the last flush. The write counter is reset with it: at the next start,
 * journal entries with a higher number are the lost writes. A start on a full disk may even find `localStorage` empty,
 * so the journal keeps the last value of every key.
 *
 * `localStorage` has a quota of some thousand drafts, the journal only that of the disk. Values over the quota, and the
 * oldest of the keys that `mayLeave` names, are held by the journal alone.
 */
export function createCrashSafeStorage(
  storage: KeyValueStore,
  journal: MirroredStorage,
  mayLeave: (key: string) => boolean = () => false,
): CrashSafeStorage {
  const inOrder = serialQueue()
  const waiting = new Map<string, Entry>()
  const listeners = new Set<(sentence: string | null) => void>()
  /** Values that only the journal holds. They never move back, or a crash could leave two conflicting values. */
  const apart = new Map<string, string>()
  const known = Number(storage.getItem(countKey)) || 0
  let count = known
  let isFailing = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const entries = () =>
    journal.keys().map(name => {
      const text = journal.get(name) ?? '{"value":null,"at":0}'
      const entry: Entry = JSON.parse(text)
      return { ...entry, name, text, key: name.slice(journalPrefix.length) }
    })

  function fits(key: string, value: string): boolean {
    try {
      storage.setItem(key, value)
      return true
    } catch {
      return false
    }
  }

  async function recover() {
    await journal.ready
    const all = entries()
    count = Math.max(count, ...all.map(({ at }) => at))
    for (const { key, value, at, apart: isApart } of all) {
      if (waiting.has(key)) continue
      if (isApart && value !== null) {
        storage.removeItem(key)
        apart.set(key, value)
      } else if (at > known) {
        if (value === null) storage.removeItem(key)
        else if (!fits(key, value)) journalWrite(key, value, true)
      }
    }
    fits(countKey, String(count))
  }

  /** Drops entries of removals that were flushed, and adds values that the last run had no time to journal. */
  async function catchUp() {
    for (const { name, key, value, at } of entries()) {
      if (at > known || waiting.has(key) || apart.has(key)) continue
      const stored = storage.getItem(key)
      if (stored !== null && stored !== value) await journal.set(name, JSON.stringify({ value: stored, at }))
      else if (value === null) await journal.remove(name)
    }
  }

  /** Leaves the oldest `mayLeave` values to the journal, one by one and outside the queue: new writes don't wait. */
  async function moveOld() {
    const isStaying = (name: string) => {
      const key = name.slice(journalPrefix.length)
      return mayLeave(key) && !apart.has(key)
    }
    if (journal.keys().filter(isStaying).length <= MOST_STAYING) return
    const staying = entries().filter(({ name }) => isStaying(name))
    for (const { name, text, key, value, at } of staying.sort((a, b) => b.at - a.at).slice(MOST_STAYING)) {
      if (value === null || storage.getItem(key) !== value) continue
      const moved = JSON.stringify({ value, at, apart: true } satisfies Entry)
      await journal.update(name, now => (now === text ? moved : now))
      if (journal.get(name) !== moved || waiting.has(key) || storage.getItem(key) !== value) continue
      apart.set(key, value)
      storage.removeItem(key)
    }
  }

  function writeSoon(ms: number) {
    timer ??= setTimeout(() => writeOut().catch(warn('草稿日志未能写入')), ms)
  }

  function reportTrouble(failing: boolean) {
    if (failing || isFailing) for (const listener of listeners) listener(failing ? UNWRITTEN : null)
    isFailing = failing
  }

  function writeOut(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    return inOrder(async () => {
      const round = [...waiting]
      waiting.clear()
      try {
        await Promise.all(round.map(([key, entry]) => journal.set(journalPrefix + key, JSON.stringify(entry))))
      } catch (cause) {
        for (const [key, entry] of round) if (!waiting.has(key)) waiting.set(key, entry)
        reportTrouble(true)
        writeSoon(RETRY_MS)
        throw new Failure(UNWRITTEN, { cause })
      }
      for (const [key, entry] of round) if (entry.apart && apart.has(key)) storage.removeItem(key)
      reportTrouble(false)
    })
  }

  /** Called after the write to `localStorage`: the counter must never include a write that isn't there. */
  function journalWrite(key: string, value: string | null, isApart = false) {
    if (isApart && value !== null) apart.set(key, value)
    fits(countKey, String(++count))
    waiting.set(key, { value, at: count, ...(isApart && { apart: true }) })
    // `localStorage` survives a normal exit without the journal, so only values outside of it are written at once.
    if (isApart) writeOut().catch(warn('草稿日志未能写入'))
    else writeSoon(GATHER_MS)
  }

  const ready = inOrder(recover).catch(warn('草稿日志未能读取'))
  inOrder(catchUp).then(moveOld).catch(warn('草稿日志未能清理'))

  return {
    ready,
    settled: writeOut,
    onTrouble(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getItem: key => apart.get(key) ?? storage.getItem(key),
    key: index => storage.key(index) ?? [...apart.keys()][index - storage.length] ?? null,
    get length() {
      return storage.length + apart.size
    },
    setItem(key, value) {
      journalWrite(key, value, apart.has(key) || !fits(key, value))
    },
    removeItem(key) {
      apart.delete(key)
      storage.removeItem(key)
      journalWrite(key, null)
    },
  }
}

/** The key prefix of all drafts. */
const DRAFTS = storageKeys.projectDraft('').slice(0, -1)

/** An in-memory `Storage`: the synchronous copy of the journal's database. */
function memoryStorage(): Storage {
  const values = new Map<string, string>()
  return {
    getItem: key => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem: key => void values.delete(key),
    clear: () => values.clear(),
    key: index => [...values.keys()][index] ?? null,
    get length() {
      return values.size
    },
  }
}

let opened: CrashSafeStorage | undefined

/** The one storage for drafts and what belongs to them. */
export function draftStorage(): CrashSafeStorage {
  opened ??= createCrashSafeStorage(
    roomyStorage(localStorage),
    createMirroredStorage(journalPrefix, { storage: memoryStorage() }),
    key => key.startsWith(DRAFTS),
  )
  return opened
}
