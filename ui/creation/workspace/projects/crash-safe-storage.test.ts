/*
 * Plays through crashes, full disks and restarts of the crash-safe storage. A page storage and a
 * journal, both in memory, outlive the storage objects: creating another one over the same pair is
 * a new start, and a copy of the page's map taken earlier is what a crash leaves behind.
 * `settled()` has to be awaited before such a start, or the journal would lack the latest writes.
 */
import { expect, test, vi } from 'vitest'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import type { KeyValueStore } from '../../model/projects/storage.ts'
import { storageWith } from '../fixture.ts'
import { createCrashSafeStorage, journalPrefix } from './crash-safe-storage.ts'

function journalWith(map = new Map<string, string>()) {
  const journal: MirroredStorage = {
    ready: Promise.resolve(),
    get: key => map.get(key) ?? null,
    set: async (key, value) => void map.set(key, value),
    remove: async key => void map.delete(key),
    // A change that returns null leaves the entry as it is.
    update: async (key, change) => {
      const value = change(map.get(key) ?? null)
      if (value !== null) map.set(key, value)
    },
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
  // Copied with the write counter at 1. The later writes get 2, 3 and 4, so the journal's entries
  // for `kept` (3) and `gone` (4) are newer than this copy and are replayed.
  const onDisk = Object.fromEntries(page.map)
  first.setItem('kept', '2')
  first.setItem('kept', '3')
  first.removeItem('gone')
  await first.settled()

  const afterKill = storageWith(onDisk)
  const second = createCrashSafeStorage(afterKill.storage, journal)
  // Written before recovery has run, and must not be overwritten by it.
  second.setItem('old', '2')
  await second.settled()
  expect([second.getItem('kept'), second.getItem('gone'), second.getItem('old')]).toEqual(['3', null, '2'])

  const third = createCrashSafeStorage(afterKill.storage, journal)
  // The counter has caught up with the journal by now, so a differing value in the page's storage
  // is the newer one, and the journal adopts it. The flushed removal of `gone` loses its entry.
  afterKill.storage.setItem('kept', 'by another screen')
  await third.settled()
  expect(third.getItem('kept')).toBe('by another screen')
  expect([...entries.keys()]).toEqual([`${journalPrefix}kept`, `${journalPrefix}old`])

  // With an empty page storage the counter starts at 0, so every journal entry counts as lost and
  // is restored.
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
  // The failed entry went back to the waiting ones, and this call writes it at once instead of
  // waiting for the retry timer.
  await storage.settled()
  expect(write).toHaveBeenCalledTimes(2)
  expect(map.get(`${journalPrefix}a`)).toContain('"1"')
})

test('what the page’s storage has no room for is kept by the journal, over every start to come', async () => {
  const page = storageWith({ draft: 'old' })
  const { journal } = journalWith()
  const start = async () => {
    const storage = createCrashSafeStorage(page.storage, journal)
    await storage.ready
    return storage
  }
  const keysOf = ({ length, key }: KeyValueStore) => Array.from({ length }, (_, index) => key(index))
  page.full.room = 60
  const first = await start()
  // 5 characters times 20 make 100, more than the room of 60, so only the journal takes the value.
  first.setItem('draft', '写了一下午'.repeat(20))
  first.setItem('small', '1')
  expect(first.getItem('draft')).toHaveLength(100)
  await first.settled()

  // There would be room again, but a value that the journal holds alone never moves back, not even
  // the short one written below.
  page.full.room = 1000
  const second = await start()
  expect([second.getItem('draft')?.length, second.getItem('small'), page.map.has('draft')]).toEqual([100, '1', false])
  expect(keysOf(second).filter(key => key === 'draft')).toHaveLength(1)
  second.setItem('draft', 'new')
  await second.settled()
  const third = await start()
  expect(third.getItem('draft')).toBe('new')
  // The removal is journaled too, or the next start would bring the draft back.
  third.removeItem('draft')
  await third.settled()
  expect((await start()).getItem('draft')).toBeNull()
})

test('drafts untouched for long make room and stay readable, also one that is written at that moment', async () => {
  const page = storageWith()
  const { journal, map } = journalWith()
  const mayLeave = (key: string) => key.startsWith('draft')
  const before = createCrashSafeStorage(page.storage, journal)
  before.setItem('settings', '1')
  // 205 drafts are five more than may stay. This storage has no `mayLeave`, so nothing moves until
  // the next start.
  for (let n = 0; n < 205; n++) before.setItem(`draft${n}`, `${n}`)
  await before.settled()

  const after = createCrashSafeStorage(page.storage, journal, mayLeave)
  const { update } = journal
  // The five oldest are moved newest first, so the first update is for `draft4`. Typing into it
  // right after its entry was marked must cancel its move: only `draft0` to `draft3` leave, and
  // 201 stay.
  vi.spyOn(journal, 'update').mockImplementationOnce(async (...given) => {
    await update(...given)
    after.setItem('draft4', 'typed')
  })
  const there = () => [...page.map.keys()].filter(mayLeave)
  // Moving runs outside the write queue, so `settled()` alone wouldn't wait for it.
  await vi.waitFor(() => expect(there()).toHaveLength(201))
  await after.settled()
  const next = createCrashSafeStorage(page.storage, journal, mayLeave)
  await next.ready
  expect(['settings', 'draft0', 'draft4', 'draft204'].map(next.getItem)).toEqual(['1', '0', 'typed', '204'])
  expect(page.map.has('draft0')).toBe(false)
  // The journal still has all 205 drafts and `settings`, wherever their values are read from.
  expect(map.size).toBe(206)
})
