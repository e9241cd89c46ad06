/*
 * Writes a pending request to a real temporary folder, then checks reading, damage and removal.
 * The slot name contains `../`, which must not lead out of the folder.
 */
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { filePendingStore } from './pending-files.ts'

test('a pending request outlives its store, and a damaged one is never taken for none', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pending-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const entry = { key: 'key-0001', body: '{}', at: 1 }
  await filePendingStore(folder).write('../cover', entry)
  // A second store shares nothing in memory with the first, as after a restart.
  const store = filePendingStore(folder)
  expect(await store.read('../cover')).toEqual(entry)

  // Damages every file in the folder, so no intact copy is left to fall back on. `{}` is valid
  // JSON but lacks `key` and `body`.
  for (const name of await readdir(folder)) await writeFile(join(folder, name), '{}')
  await expect(store.read('../cover')).rejects.toThrow()
  await store.remove('../cover')
  expect(await store.read('../cover')).toBeNull()
})
