import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import type { KeyValueStore } from '../../model/projects/storage.ts'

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

/** Null: the value was removed. */
type Entry = { value: string | null; at: number }

/** How long a write may wait for others to be journalled with. */
const GATHER_MS = 500
const RETRY_MS = 3000

const UNWRITTEN = '本机存储暂时无法写入，最近的修改尚未保存。请清理磁盘空间，在此之前不要退出客户端'

const warn = (what: string) => (error: unknown) => console.warn(what, error)

/**
 * The page's storage with a journal of its latest writes. Chromium keeps the page's storage in memory for some seconds,
 * at times for a minute, before it reaches the disk, and a kill sets all of it back to one earlier moment. The count of
 * writes goes back with it: at the next start, the entries with higher numbers are what was lost. A start on a full
 * disk may find the page's storage empty, so the journal keeps the last value of every key.
 */
export function createCrashSafeStorage(storage: KeyValueStore, journal: MirroredStorage): CrashSafeStorage {
  const inOrder = serialQueue()
  const waiting = new Map<string, Entry>()
  const listeners = new Set<(sentence: string | null) => void>()
  const known = Number(storage.getItem(countKey)) || 0
  let count = known
  let isFailing = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const entries = () =>
    journal.keys().map(name => {
      const entry: Entry = JSON.parse(journal.get(name) ?? '{"value":null,"at":0}')
      return { ...entry, name, key: name.slice(journalPrefix.length) }
    })

  async function recover() {
    await journal.ready
    for (const { key, value, at } of entries()) {
      count = Math.max(count, at)
      if (at <= known || waiting.has(key)) continue
      if (value === null) storage.removeItem(key)
      else storage.setItem(key, value)
    }
    storage.setItem(countKey, String(count))
  }

  /** A removal that has reached the disk needs no entry; a value that the last run didn't journal any more gets its own. */
  async function catchUp() {
    for (const { name, key, value, at } of entries()) {
      if (at > known || waiting.has(key)) continue
      const stored = storage.getItem(key)
      if (stored !== null && stored !== value) await journal.set(name, JSON.stringify({ value: stored, at }))
      else if (value === null) await journal.remove(name)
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
      tell(false)
    })
  }

  /** Comes after the write: the count must never claim one that isn't there. */
  function note(key: string, value: string | null) {
    storage.setItem(countKey, String(++count))
    waiting.set(key, { value, at: count })
    writeSoon(GATHER_MS)
  }

  const ready = inOrder(recover).catch(warn('草稿日志未能读取'))
  inOrder(catchUp).catch(warn('草稿日志未能清理'))

  return {
    ready,
    settled: writeOut,
    onTrouble(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getItem: key => storage.getItem(key),
    key: index => storage.key(index),
    get length() {
      return storage.length
    },
    setItem(key, value) {
      storage.setItem(key, value)
      note(key, value)
    },
    removeItem(key) {
      storage.removeItem(key)
      note(key, null)
    },
  }
}
