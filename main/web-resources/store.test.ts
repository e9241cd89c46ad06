/*
 * Tests how the store chooses the interface for a window, through trials, fall-backs, damaged
 * files and pruning. Every test gets its own feed and temporary folder from setUp. A published
 * release goes through check, begin and confirm, in this order, before it becomes active. Another
 * store opened on the same folder plays the restarted program, because it shares the files but not
 * the reference counts in memory.
 */
import disk, { mkdir, readdir, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { encodeManifest, sha } from './contract.ts'
import { manifestOf } from './fixture.ts'
import { type Files, setUp } from './store/fixture.ts'

/** Makes reading files with this in their path fail, until the returned function is called or the test ends. */
function tooManyOpen(part: string): () => void {
  // The original is taken before the spy replaces it, or the mock would call itself for all other
  // paths.
  const { readFile } = disk
  const spy = vi.spyOn(disk, 'readFile').mockImplementation(async (...all) => {
    if (String(all[0]).includes(part)) throw Object.assign(new Error('EMFILE: too many open files'), { code: 'EMFILE' })
    return readFile(...all)
  })
  // Updates the named imports of this module.
  syncBuiltinESMExports()
  const end = () => {
    // The original must be back before the sync, which copies whatever the module object holds at
    // that moment into the named imports.
    spy.mockRestore()
    syncBuiltinESMExports()
  }
  onTestFinished(end)
  return end
}

type Place = Awaited<ReturnType<typeof setUp>>

/** Publishes a release and confirms it after its trial. */
async function adopt({ publish, feed }: Place, store: Place['store'], sequence: number, files?: Files) {
  // The begin below also pins the revision, so an adopted release leaves here with a reference
  // count of 1.
  publish(sequence, files ?? { 'index.html': `page ${sequence}` })
  const { id } = await store.check(feed)
  expect(await store.begin()).toMatchObject({ id, trial: true })
  return store.confirm(id)
}
/**
 * With stableOnly, a pending release stays untouched, files get the fast check, and an error in
 * the store's folder leads to the built-in interface instead of a rejection.
 */
const start = (store: Place['store']) => store.begin({ stableOnly: true })

test('a release runs in a window only after its trial, and a restart keeps it', async () => {
  const place = await setUp()
  const { store, open, publish, feed } = place
  publish(2, { 'index.html': 'two' })
  const { id } = await store.check(feed)
  // Being pending isn't enough: confirm needs the attempted mark, which begin sets.
  await expect(store.confirm(id)).rejects.toThrow('NO_PENDING_TRIAL')
  expect(await start(store)).toMatchObject({ id: 'builtin', revision: 'builtin', trial: false })
  expect(await store.begin()).toMatchObject({ id, revision: 'r2', trial: true })
  // A deferred release is tried again later.
  await store.defer(id)
  // Without the defer, this begin would find the attempted mark, take it for a crash and
  // quarantine r2.
  expect((await store.begin()).trial).toBe(true)
  expect(await store.confirm(id)).toEqual({ active: 'r2', pending: null, highest: 2, quarantined: [] })
  expect(await start(open())).toMatchObject({ id, trial: false, root: join(place.epoch, 'revisions/r2') })
  expect(await open().begin({ stableOnly: true, builtinOnly: true })).toMatchObject({ id: 'builtin' })

  await store.restoreBuiltin()
  // r2 is now among the previous releases, but they are searched only when an active release is
  // damaged. With none active, the built-in one is taken directly.
  expect(await start(open())).toMatchObject({ id: 'builtin' })
})

test('a trial that took the program down is not repeated', async () => {
  const { store, open, publish, feed } = await setUp()
  publish(2, { 'index.html': 'two' })
  await store.check(feed)
  await store.begin()
  // The first begin saved the attempted mark before it returned, and neither confirm nor defer has
  // cleared it, so this store sees a crashed trial.
  const next = open()
  expect(await next.begin()).toMatchObject({ id: 'builtin', trial: false })
  expect(await next.status()).toMatchObject({ pending: null, quarantined: ['r2'] })
  // The ban goes by revision, so a higher sequence doesn't lift it.
  publish(3, { 'index.html': 'two' }, { revision: 'r2' })
  await expect(next.check(feed)).rejects.toThrow('QUARANTINED_RELEASE')
})

test('whatever is damaged, the interface before it runs, and two fall-backs are really two', async () => {
  const place = await setUp()
  const { store, open, epoch } = place
  // Leaves r4 active and r3, r2 as the previous releases.
  for (const sequence of [2, 3, 4]) await adopt(place, store, sequence)
  const lose = (revision: string) => rm(join(epoch, 'revisions', revision), { recursive: true })
  await lose('r4')
  expect((await start(store)).revision).toBe('r3')
  // r3 is active here and still first among the previous ones. Without the removal of duplicates
  // in retire, the two places would go to r3 twice and r2 would be lost.
  await adopt(place, store, 5)
  await lose('r5')
  await lose('r3')
  // r5 is banned as the damaged active release, r3 is passed over without a ban, and r2 becomes
  // active.
  expect((await start(open())).revision).toBe('r2')
  // A page reports a damaged script itself, since a start verifies the entry page alone.
  await store.reject((await start(store)).id)
  // The reject bans r2 and makes r3 active, the first previous release without a ban. Its folder
  // is gone, so this start bans r3 as well and nothing is left but the built-in interface.
  expect((await start(open())).revision).toBe('builtin')
  expect((await store.status()).quarantined).toEqual(['r4', 'r5', 'r2', 'r3'])
})

test('a release that can not be read for the moment is not banned, neither at a start nor before its trial', async () => {
  const place = await setUp()
  const { store, publish, feed } = place
  await adopt(place, store, 2)
  publish(3, { 'index.html': 'three' })
  await store.check(feed)
  const freed = tooManyOpen('revisions')
  expect((await start(store)).revision).toBe('builtin')
  // The error comes before the attempted mark is set and before anything is saved, so r3 can still
  // have its trial below.
  await expect(store.begin()).rejects.toThrow('EMFILE')
  freed()
  expect((await start(store)).revision).toBe('r2')
  expect(await store.begin()).toMatchObject({ revision: 'r3', trial: true })
})

// Three ways to lose the state: no file, incomplete JSON, and a file of exactly 65536 bytes, which
// is refused by its size because it must be smaller.
test.each([
  ['lost', (file: string) => rm(file)],
  ['cut off', (file: string) => truncate(file, 20)],
  ['a list of too many', (file: string) => writeFile(file, 'x'.repeat(65536))],
])('a state that is %s leaves the built-in interface, and no old release comes back', async (_, damage) => {
  const place = await setUp()
  await adopt(place, place.store, 7)
  await damage(join(place.epoch, 'state.json'))
  const next = place.open()
  expect((await start(next)).revision).toBe('builtin')
  await expect(next.check(place.feed)).rejects.toThrow('REPLAYED_RELEASE')
  // Rebuilt from the stored manifests: the higher of the built-in sequence and 7.
  expect((await next.status()).highest).toBe(7)
})

test('what an update that failed or a lock kept from being read runs again afterwards', async () => {
  const place = await setUp()
  const { store, open, config } = place
  await adopt(place, store, 2)
  const archive = { url: `${config.artifactBase}r.zip`, bytes: 1, sha256: sha(Buffer.alloc(0)) }
  // Must equal the index.html that setUp wrote, since the newer built-in release is verified
  // against the same folder.
  const builtin = [{ path: 'index.html', bytes: Buffer.from('builtin') }]
  // The stored state has 2 as its highest sequence. That is below the built-in 9, so this program
  // can't accept the state and starts from an empty one, which it doesn't save.
  const newer = encodeManifest(manifestOf(builtin, { revision: 'newer', sequence: 9, archive }))
  const updated = open({ builtinEnvelope: newer })
  expect((await start(updated)).revision).toBe('newer')
  // Without a readable state, r2 would look unused here. Deleting it would leave the older program
  // nothing to return to.
  await updated.prune()
  expect((await start(open())).revision).toBe('r2')

  const locked = open()
  const freed = tooManyOpen('state.json')
  expect((await start(locked)).revision).toBe('builtin')
  await locked.prune()
  freed()
  expect((await start(open())).revision).toBe('r2')
})

test('a start needs no folder that can be written; a damaged built-in interface is no start', async () => {
  const { root, open } = await setUp()
  // The store creates its folder at the first load, so the path is still free for a file.
  await writeFile(root, 'a file where the folder should be')
  expect(await start(open())).toMatchObject({ id: 'builtin', trial: false })
  await expect(open().begin()).rejects.toThrow()
  // As long as the former text "builtin", so the size doesn't give the change away but the
  // checksum does.
  await writeFile(join(root, '../ui/index.html'), 'changed')
  await expect(start(open())).rejects.toThrow('RESOURCE_CHECKSUM_MISMATCH')
})

test('a release that expires is not adopted, but one that runs goes on', async () => {
  let now = 0
  const { open, publish, feed } = await setUp()
  const store = open({ now: () => now })
  publish(2, { 'index.html': 'two' }, { expiresAt: 10 })
  const { id } = await store.check(feed)
  await store.begin()
  now = 10
  await expect(store.confirm(id)).rejects.toThrow('EXPIRED_RELEASE')
  // The refused confirm saved nothing, so the trial is still pending. A release is valid before
  // expiresAt and no longer at it: 9 passes, 10 fails.
  now = 9
  await store.confirm(id)
  now = 10
  // A start reads the active release without asking for freshness.
  expect((await start(store)).id).toBe(id)
})

test('pruning spares what runs or may run, and keeps the newest downloads for the next release', async () => {
  const place = await setUp()
  const { store, epoch } = place
  await adopt(place, store, 2)
  const running = await start(store)
  // Leaves r5 active and r4, r3 as the previous ones. r2 has dropped out of the state and is kept
  // by its pins alone.
  for (const sequence of [3, 4, 5]) await adopt(place, store, sequence)
  await mkdir(join(epoch, 'revisions/Not-a-revision'))
  const objects = join(epoch, 'objects')
  const needed = await readdir(objects)
  const orphans = ['a', 'b', 'c'].map(letter => `${letter.repeat(64)}.blob`)
  for (const [age, name] of orphans.entries()) {
    await writeFile(join(objects, name), '')
    // Gives the empty file a length of 100 MiB without writing its contents.
    await truncate(join(objects, name), 100 * 1024 * 1024)
    // The ages make "a" the newest, then "b", then "c".
    await utimes(join(objects, name), 1000 - age, 1000 - age)
  }
  const left = async () => (await readdir(join(epoch, 'revisions'))).sort()

  await store.prune()
  expect(await left()).toEqual(['Not-a-revision', 'r2', 'r3', 'r4', 'r5'])
  // Counted from the newest, "a" brings the total to 100 MiB and stays under the limit of 128. "b"
  // brings it to 200 and "c" to 300, so both go.
  expect((await readdir(objects)).sort()).toEqual([...needed, orphans[0]].sort())

  // Released twice, because the trial used the revision, too.
  store.release(running.revision)
  store.release(running.revision)
  await store.prune()
  // Two releases take the count of r2 from 2 to 0, and its folder goes. The folder with a name
  // that is no revision isn't the store's to remove.
  expect(await left()).toEqual(['Not-a-revision', 'r3', 'r4', 'r5'])
})
