import { serialQueue } from '#common/queues.ts'

/**
 * Browser storage whose writes survive a kill. Chromium loses the last seconds of localStorage when it is killed, and a
 * lost idempotency key is a second payment. So every entry is first written to IndexedDB, durably, whose state wins
 * when a page starts. localStorage keeps a copy, from which the database is restored if the browser has lost it.
 */
export type MirroredStorage = {
  /**
   * Resolves once the database has been read; reads before that may be stale. After a failure, the next access tries
   * again.
   */
  readonly ready: Promise<void>
  get(key: string): string | null
  /** Resolves once the entry would survive a kill. */
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
  /** Read-modify-write: `change` gets the value that all earlier changes have left; null removes the entry. */
  update(key: string, change: (value: string | null) => string | null): Promise<void>
  keys(): string[]
}

type Options = {
  storage?: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>
  databases?: IDBFactory
}

const TABLE = 'entries'

const answerOf = <Answer>(request: IDBRequest<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/**
 * `prefix` names the database, and all keys that begin with it belong to this storage. There must be one instance for
 * each prefix and page: use `pageStorage`.
 */
export function createMirroredStorage(
  prefix: string,
  { storage = localStorage, databases = indexedDB }: Options = {},
): MirroredStorage {
  const inOrder = serialQueue()
  let entries: Map<string, string> | undefined
  let connection: Promise<IDBDatabase> | undefined
  let loading: Promise<void> | undefined

  function copies(): Map<string, string> {
    const keys = Array.from({ length: storage.length }, (_, at) => storage.key(at) ?? '')
    return new Map(keys.filter(key => key.startsWith(prefix)).map(key => [key, storage.getItem(key) ?? '']))
  }

  function copy(key: string, value: string | null) {
    try {
      if (value === null) storage.removeItem(key)
      else if (storage.getItem(key) !== value) storage.setItem(key, value)
    } catch {
      // localStorage is full. The entry is safe in the database, which is read first.
    }
  }

  async function connect(): Promise<IDBDatabase> {
    const request = databases.open(`mirror:${prefix}`, 1)
    request.onupgradeneeded = () => {
      const table = request.result.createObjectStore(TABLE)
      for (const [key, value] of entries ?? copies()) table.put(value, key)
    }
    const database = await answerOf(request)
    database.onclose = () => {
      connection = undefined
    }
    return database
  }

  function open(): Promise<IDBDatabase> {
    connection ??= connect().catch(error => {
      connection = undefined
      throw error
    })
    return connection
  }

  async function load(): Promise<void> {
    const table = (await open()).transaction(TABLE).objectStore(TABLE)
    const [keys, values] = await Promise.all([answerOf(table.getAllKeys()), answerOf(table.getAll())])
    entries = new Map(keys.map((key, at) => [String(key), String(values[at])]))
    for (const key of copies().keys()) if (!entries.has(key)) copy(key, null)
    for (const [key, value] of entries) copy(key, value)
  }

  function ready(): Promise<void> {
    loading ??= load().catch(error => {
      loading = undefined
      throw error
    })
    return loading
  }

  async function write(key: string, value: string | null): Promise<void> {
    const transaction = (await open()).transaction(TABLE, 'readwrite', { durability: 'strict' })
    const table = transaction.objectStore(TABLE)
    if (value === null) table.delete(key)
    else table.put(value, key)
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onerror = transaction.onabort = () => reject(transaction.error)
    })
    if (value === null) entries?.delete(key)
    else entries?.set(key, value)
    copy(key, value)
  }

  const get = (key: string) => (entries ? (entries.get(key) ?? null) : storage.getItem(key))

  const update: MirroredStorage['update'] = (key, change) =>
    inOrder(async () => {
      await ready()
      const before = get(key)
      const after = change(before)
      if (after !== before) await write(key, after)
    })

  ready().catch(() => {}) // Later calls load again and get the error.
  return {
    get ready() {
      return ready()
    },
    get,
    set: (key, value) => update(key, () => value),
    remove: key => update(key, () => null),
    update,
    keys: () => [...(entries ?? copies()).keys()],
  }
}

const opened = new Map<string, MirroredStorage>()

/** The page's single storage for the keys that begin with `prefix`. */
export function pageStorage(prefix: string): MirroredStorage {
  const storage = opened.get(prefix) ?? createMirroredStorage(prefix)
  opened.set(prefix, storage)
  return storage
}
