/*
 * Runs a session store on a temporary folder and makes a log write fail, then succeed, following
 * the row's `unsaved` mark through both. The write that succeeds comes from the store's own retry
 * timer, not from a flush by the test.
 */
import { mkdtemp, readFile, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createSessionStore } from './store.ts'

const ends: (() => unknown)[] = []
afterEach(async () => {
  vi.useRealTimers()
  for (const end of ends.splice(0)) await end()
})

test('what a full disk refused is marked, and kept once there is room', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'sessions-'))
  ends.push(() => rm(folder, { recursive: true }))
  const store = createSessionStore({
    folder,
    workspaceOf: () => folder,
    modelOf: () => ({ provider: '', model: '' }),
    created() {},
    report() {},
  })
  const told: unknown[] = []
  store.listen({ event() {}, row: id => told.push(store.row(id)?.unsaved) })
  const session = await store.create('talk', [{ type: 'session/title', data: { title: '端午' } }])

  const log = join(folder, 'talk.jsonl')
  // The store opens the log for writing without creating it, so a missing file makes the write
  // fail.
  await rename(log, `${log}.away`)
  // Faked before the first failed flush, since that one sets the retry timer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  session.append([{ type: 'session/title', data: { title: '端午礼盒' } }])
  await expect(session.flush()).rejects.toThrow('磁盘空间')
  expect(told.at(-1)).toBe(true)
  vi.advanceTimersByTime(60_000)
  await expect(session.flush()).rejects.toThrow('磁盘空间')

  await rename(`${log}.away`, log)
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(told.at(-1)).toBeUndefined())
  expect(await readFile(log, 'utf8')).toContain('端午礼盒')
  // Waits for pending row writes before the hook removes the folder.
  await store.close()
})
