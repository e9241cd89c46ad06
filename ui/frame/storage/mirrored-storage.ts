import type { PendingRequest, PendingStore } from '#common/send-once.ts'

/**
 * Browser storage whose writes survive a kill. Chromium loses the last seconds of plain browser storage when it is
 * killed, and a lost idempotency key is a second payment. So every entry is also written to an indexed database,
 * durably and first, and at the start of a page the database's state wins.
 */
export type MirroredStorage = {
  /** Resolves once browser storage has the database's state. Reads before that may be old. */
  ready: Promise<void>
  get(key: string): string | null
  /** Resolves once the entry would survive a kill. */
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
  keys(): string[]
}

const TABLE = 'entries'

/** All keys that begin with `prefix` belong to this storage: `prefix` names its database, too. */
export function createMirroredStorage(
  prefix: string,
  { storage = localStorage, databases = indexedDB }: { storage?: Storage; databases?: IDBFactory } = {},
): MirroredStorage {
  const database = new Promise<IDBDatabase>((resolve, reject) => {
    const request = databases.open(`mirror:${prefix}`, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(TABLE)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

  async function change(work: (table: IDBObjectStore) => void): Promise<void> {
    const transaction = (await database).transaction(TABLE, 'readwrite', { durability: 'strict' })
    work(transaction.objectStore(TABLE))
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onerror = transaction.onabort = () => reject(transaction.error)
    })
  }

  const keys = () => {
    const all = Array.from({ length: storage.length }, (_, at) => storage.key(at) ?? '')
    return all.filter(key => key.startsWith(prefix))
  }

  async function restore(): Promise<void> {
    const entries = await new Promise<Map<string, string>>((resolve, reject) => {
      database.then(open => {
        const found = new Map<string, string>()
        const cursor = open.transaction(TABLE).objectStore(TABLE).openCursor()
        cursor.onerror = () => reject(cursor.error)
        cursor.onsuccess = () => {
          const at = cursor.result
          if (!at) return resolve(found)
          found.set(String(at.key), String(at.value))
          at.continue()
        }
      }, reject)
    })
    for (const key of keys()) if (!entries.has(key)) storage.removeItem(key)
    for (const [key, value] of entries) if (storage.getItem(key) !== value) storage.setItem(key, value)
  }

  return {
    ready: restore(),
    get: key => storage.getItem(key),
    async set(key, value) {
      await change(table => table.put(value, key))
      storage.setItem(key, value)
    },
    async remove(key) {
      await change(table => table.delete(key))
      storage.removeItem(key)
    },
    keys,
  }
}

/** Keeps the page's open orders where a kill can't take them. */
export function browserPendingStore(storage: MirroredStorage, prefix: string): PendingStore {
  return {
    async read(slot) {
      await storage.ready
      const text = storage.get(prefix + slot)
      return text === null ? null : (JSON.parse(text) as PendingRequest)
    },
    write: (slot, entry) => storage.set(prefix + slot, JSON.stringify(entry)),
    remove: slot => storage.remove(prefix + slot),
  }
}
