/*
 * Plays kills by handing one journal to several storages in turn: the page's storage is rebuilt
 * from an earlier copy or left empty, while the journal's map lives on. Recovery and journal
 * writes are queued, so results count only once `settled` or `ready` has resolved.
 */
import { expect, test, vi } from 'vitest'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { storageWith } from '../fixture.ts'
import { createCrashSafeStorage, journalPrefix } from './crash-safe-storage.ts'

function journalWith(map = new Map<string, string>()) {
  const journal: MirroredStorage = {
    ready: Promise.resolve(),
    get: key => map.get(key) ?? null,
    set: async (key, value) => void map.set(key, value),
    remove: async key => void map.delete(key),
    update: async () => {},
    keys: () => [...map.keys()],
  }
  return { journal, map }
}

test('what a kill took from the page’s storage is back at the next start, and nothing newer is undone', async () => {
  const page = storageWith({ old: '1', gone: '1' })
  const { journal, map: entries } = journalWith()
  const first = createCrashSafeStorage(page.storage, journal)
  first.setItem('kept', '1')
  await first.settled()
  // This copy holds write count 1; the three writes below get the numbers 2 to 4 and are what the
  // kill takes.
  const onDisk = Object.fromEntries(page.map)
  first.setItem('kept', '2')
  first.setItem('kept', '3')
  first.removeItem('gone')
  await first.settled()

  const afterKill = storageWith(onDisk)
  const second = createCrashSafeStorage(afterKill.storage, journal)
  // Comes before the queued recovery gets past `journal.ready`, so it takes number 2; recovery
  // then raises the count to 4.
  second.setItem('old', '2')
  await second.settled()
  expect([second.getItem('kept'), second.getItem('gone'), second.getItem('old')]).toEqual(['3', null, '2'])

  const third = createCrashSafeStorage(afterKill.storage, journal)
  // Bypasses the wrapper, so the count stays at 4 and the journalled '3' isn't put back. The
  // clean-up journals this value instead and drops the entry of 'gone'.
  afterKill.storage.setItem('kept', 'by another screen')
  await third.settled()
  expect(third.getItem('kept')).toBe('by another screen')
  expect([...entries.keys()]).toEqual([`${journalPrefix}kept`, `${journalPrefix}old`])

  // An empty storage has count 0, so what the journal still holds is all newer and comes back.
  const wiped = createCrashSafeStorage(storageWith().storage, journal)
  await wiped.ready
  expect(['kept', 'gone', 'old'].map(wiped.getItem)).toEqual(['by another screen', null, '2'])
})

test('a journal that can’t be written says so to whoever needs it, and keeps trying', async () => {
  const { journal, map } = journalWith()
  const write = vi.spyOn(journal, 'set').mockRejectedValueOnce(new Error('disk'))
  const storage = createCrashSafeStorage(storageWith().storage, journal)
  storage.setItem('a', '1')
  await expect(storage.settled()).rejects.toThrow('本机存储暂时无法写入')
  // The failed entry went back to waiting, so this writes it without another `setItem`.
  await storage.settled()
  expect(write).toHaveBeenCalledTimes(2)
  expect(map.get(`${journalPrefix}a`)).toContain('"1"')
})
