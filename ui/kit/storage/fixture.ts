import { serialQueue } from '#common/queues.ts'
import type { MirroredStorage } from './mirrored-storage.ts'

/** An in-memory storage for tests. Its entries can be passed on to a later one; while `full` is set, writes fail. */
export function memoryStorage(entries = new Map<string, string>()) {
  const inOrder = serialQueue()
  const update: MirroredStorage['update'] = (key, change) =>
    inOrder(async () => {
      const value = change(entries.get(key) ?? null)
      await Promise.resolve()
      if (storage.full) throw new Error('QuotaExceededError')
      if (value === null) entries.delete(key)
      else entries.set(key, value)
    })
  const storage: MirroredStorage & { entries: typeof entries; full: boolean } = {
    entries,
    full: false,
    ready: Promise.resolve(),
    get: key => entries.get(key) ?? null,
    set: (key, value) => update(key, () => value),
    remove: key => update(key, () => null),
    update,
    keys: () => [...entries.keys()],
  }
  return storage
}
