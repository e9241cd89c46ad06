/*
 * Runs the mirrored storage against a fake disk that outlives the page. Each `start(disk)` is a
 * new page load over the same `Disk`, and the tests change its fields between or after loads to
 * play a kill, a lost database, a full browser storage or a database that won't open. What counts
 * afterwards is what the next page reads and what is left in `rows` and `copies`.
 */
import { expect, test } from 'vitest'
import { createMirroredStorage } from './mirrored-storage.ts'

/** What survives a page: the database, which is null when the browser has lost it, and plain browser storage. */
type Disk = { rows: Map<string, string> | null; copies: Map<string, string>; down: boolean; full: boolean }
type Handlers = Partial<Record<'onsuccess' | 'onerror' | 'oncomplete' | 'onupgradeneeded', () => void>>

const diskOf = (more: Partial<Disk> = {}): Disk => ({
  rows: null,
  copies: new Map(),
  down: false,
  full: false,
  ...more,
})

/** A page that starts with this disk. It fakes as much of IndexedDB as the storage uses. */
function start(disk: Disk) {
  const table = {
    put: (value: string, key: string) => void disk.rows?.set(key, value),
    delete: (key: string) => void disk.rows?.delete(key),
    getAllKeys: () => answer([...(disk.rows?.keys() ?? [])]),
    getAll: () => answer([...(disk.rows?.values() ?? [])]),
  }
  function answer(result: unknown) {
    // Answers in a microtask because the storage sets `onsuccess` only after it has been handed
    // the request; calling it at once would find no handler.
    const request: Handlers & { result: unknown } = { result }
    queueMicrotask(() => request.onsuccess?.())
    return request
  }
  const database = {
    createObjectStore: () => table,
    transaction() {
      const transaction: Handlers & { objectStore(): typeof table } = { objectStore: () => table }
      // The storage sets `oncomplete` in the same run in which it opens the transaction, so this
      // later call finds it. Writes have reached `rows` by then.
      queueMicrotask(() => transaction.oncomplete?.())
      return transaction
    },
  }
  function open() {
    const request: Handlers & { result: unknown; error: Error } = { result: database, error: new Error('down') }
    queueMicrotask(() => {
      if (disk.down) return request.onerror?.()
      // Must be read before the next line fills `rows`. The upgrade handler puts the copies into
      // that map, so the map has to exist when it is called.
      const isNew = disk.rows === null
      disk.rows ??= new Map()
      if (isNew) request.onupgradeneeded?.()
      request.onsuccess?.()
    })
    return request
  }
  return createMirroredStorage('orders:', {
    databases: { open } as unknown as IDBFactory,
    storage: {
      getItem: key => disk.copies.get(key) ?? null,
      setItem(key, value) {
        if (disk.full) throw new Error('QuotaExceededError')
        disk.copies.set(key, value)
      },
      removeItem: key => void disk.copies.delete(key),
      key: at => [...disk.copies.keys()][at] ?? null,
      get length() {
        return disk.copies.size
      },
    },
  })
}

test('after a kill the database wins over what browser storage has of an earlier moment', async () => {
  const disk = diskOf({ copies: new Map([['other', 'stays']]) })
  const before = start(disk)
  await before.set('orders:a', '1')
  // Browser storage as of the first write, plus a key that the database never had. On the next
  // start 'orders:a' must go from '1' to '2', 'orders:b' must be added and 'orders:gone' removed,
  // while 'other' lacks the prefix and is left alone.
  const earlier = new Map([...disk.copies, ['orders:gone', 'x']])
  await before.set('orders:a', '2')
  await before.set('orders:b', '1')

  disk.copies = earlier
  const after = start(disk)
  await after.ready
  expect([after.get('orders:a'), after.get('orders:b'), after.keys()]).toEqual(['2', '1', ['orders:a', 'orders:b']])
  expect(Object.fromEntries(disk.copies)).toEqual({ other: 'stays', 'orders:a': '2', 'orders:b': '1' })
})

test('a database that the browser has lost begins again with the copies', async () => {
  const disk = diskOf()
  await start(disk).set('orders:a', '1')
  // Makes the next open count as new, so the upgrade handler fills the table from the copies
  // before the first read.
  disk.rows = null
  const after = start(disk)
  await after.ready
  expect([after.get('orders:a'), disk.rows]).toEqual(['1', new Map([['orders:a', '1']])])
})

test('a full browser storage takes nothing away; a database that fails is heard, and asked again', async () => {
  const disk = diskOf({ full: true })
  const storage = start(disk)
  await storage.set('orders:a', '1')
  // The failed copy is swallowed after the database write has completed, so the value is readable
  // though no copy exists.
  expect([storage.get('orders:a'), disk.copies.size]).toEqual(['1', 0])

  disk.down = true
  const next = start(disk)
  await expect(next.set('orders:a', '2')).rejects.toThrow('down')
  disk.down = false
  // The failed load was forgotten, so this access starts another one. It finds '1': the refused
  // `set` never reached the database.
  await next.ready
  expect(next.get('orders:a')).toBe('1')
})

test('changes are made one after another', async () => {
  const storage = start(diskOf())
  const add = (letter: string) => storage.update('orders:a', value => (value ?? '') + letter)
  // Run side by side, all three would read null and the last write would win with a single letter.
  await Promise.all([add('x'), add('y'), add('z')])
  expect(storage.get('orders:a')).toBe('xyz')
  await storage.update('orders:a', () => null)
  expect(storage.keys()).toEqual([])
})
