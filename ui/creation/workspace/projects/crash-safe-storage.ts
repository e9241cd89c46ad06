import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { createMirroredStorage, type MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { type KeyValueStore, roomyStorage, storageKeys } from '../../model/projects/storage.ts'

export type CrashSafeStorage = KeyValueStore & {
  /** Resolves once what a kill took is back. Reads before that may be old. */
  ready: Promise<void>
  /** Resolves once everything written until now would survive a kill. */
  settled(): Promise<void>
  /** Hears a sentence whenever the journal can't be written, and null when it can again. Answers how to stop hearing. */
  onTrouble(listener: (sentence: string | null) => void): () => void
}

/** Where the journal's entries lie; the same without the colon counts the writes in the page's storage. */
export const journalPrefix = 'morvia-recent-writes:v1:'
const countKey = journalPrefix.slice(0, -1)

/** Null: the value was removed. `apart`: the page's storage doesn't hold it, and an older value there is void. */
type Entry = { value: string | null; at: number; apart?: boolean }

/** How long a write may wait for others to be journalled with. */
const GATHER_MS = 500
const RETRY_MS = 3000
/** How many of the keys that may leave the page's storage stay there, the ones that were written last. */
const MOST_STAYING = 200

const UNWRITTEN = '本机存储暂时无法写入，最近的修改尚未保存。请清理磁盘空间，在此之前不要退出客户端'

const warn = (what: string) => (error: unknown) => console.warn(what, error)

/**
 * The page's storage with a journal of its latest writes. Chromium keeps the page's storage in memory for some seconds,
 * at times for a minute, before it reaches the disk, and a kill sets all of it back to one earlier moment. The count of
 * writes goes back with it: at the next start, the entries with higher numbers are what was lost. A start on a full
 * disk may find the page's storage empty, so the journal keeps the last value of every key.
 *
 * The page's storage has room for some thousand drafts, the journal for as many as the disk. What finds no room is held
 * by the journal alone, and so are the oldest of the keys that `mayLeave` names.
 */
export function createCrashSafeStorage(
  storage: KeyValueStore,
  journal: MirroredStorage,
  mayLeave: (key: string) => boolean = () => false,
): CrashSafeStorage {
  const inOrder = serialQueue()
  const waiting = new Map<string, Entry>()
  const listeners = new Set<(sentence: string | null) => void>()
  /** What only the journal holds. A key never comes back from there, or a kill could leave two values in dispute. */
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
        else if (!fits(key, value)) note(key, value, true)
      }
    }
    fits(countKey, String(count))
  }

  /** A removal that has reached the disk needs no entry; a value that the last run didn't journal any more gets its own. */
  async function catchUp() {
    for (const { name, key, value, at } of entries()) {
      if (at > known || waiting.has(key) || apart.has(key)) continue
      const stored = storage.getItem(key)
      if (stored !== null && stored !== value) await journal.set(name, JSON.stringify({ value: stored, at }))
      else if (value === null) await journal.remove(name)
    }
  }

  /** One after the other, outside the order: what the user writes meanwhile is journalled in between. */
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

  function tell(failing: boolean) {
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
        tell(true)
        writeSoon(RETRY_MS)
        throw new Failure(UNWRITTEN, { cause })
      }
      for (const [key, entry] of round) if (entry.apart && apart.has(key)) storage.removeItem(key)
      tell(false)
    })
  }

  /** Comes after the write: the count must never claim one that isn't there. */
  function note(key: string, value: string | null, isApart = false) {
    if (isApart && value !== null) apart.set(key, value)
    fits(countKey, String(++count))
    waiting.set(key, { value, at: count, ...(isApart && { apart: true }) })
    // What the page's storage holds outlives an orderly end without the journal.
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
      note(key, value, apart.has(key) || !fits(key, value))
    },
    removeItem(key) {
      apart.delete(key)
      storage.removeItem(key)
      note(key, null)
    },
  }
}

/** The drafts of all projects and users begin like this. */
const DRAFTS = storageKeys.projectDraft('').slice(0, -1)

/** What the journal's database holds, for as long as the page lives. */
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

/** The page's storage for drafts and for what belongs to them; a page has one. */
export function draftStorage(): CrashSafeStorage {
  opened ??= createCrashSafeStorage(
    roomyStorage(localStorage),
    createMirroredStorage(journalPrefix, { storage: memoryStorage() }),
    key => key.startsWith(DRAFTS),
  )
  return opened
}
