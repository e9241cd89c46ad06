import { randomUUID } from 'node:crypto'
import { open, readFile, rm, stat } from 'node:fs/promises'
import { isRecord, isWhole } from '#common/checks.ts'
import { codeOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { retryWhileLocked } from '#platform/node/index.ts'

const ATTEMPTS = 100
const PAUSE_MS = 20
/** A new lock file may still be empty for this long. */
const STALE_MS = 2000

/** False only when the system reports that the process doesn't exist. */
function mayLive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return codeOf(error) !== 'ESRCH'
  }
}

/** Removes a stale lock, whose process has ended. In doubt the lock stays. */
async function removeIfAbandoned(path: string): Promise<void> {
  const text = await readFile(path, 'utf8')
  const holder: unknown = JSON.parse(text)
  if (!isRecord(holder) || !isWhole(holder.pid, 1)) return
  if (Date.now() - (await stat(path)).mtimeMs <= STALE_MS || mayLive(holder.pid)) return
  if ((await readFile(path, 'utf8')) === text) await rm(path)
}

async function create(path: string) {
  try {
    return await retryWhileLocked(() => open(path, 'wx', 0o600))
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return null
    throw error
  }
}

/** Runs `work` under an exclusive lock file; fails with `busy` after about two seconds. */
export async function whileLocked<T>(path: string, busy: () => Error, work: () => Promise<T>): Promise<T> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const file = await create(path)
    if (file) {
      try {
        await file.writeFile(JSON.stringify({ pid: process.pid, nonce: randomUUID() }))
        return await work()
      } finally {
        await file.close().catch(() => {})
        // A lock file left behind would block everyone until this process ends.
        await retryWhileLocked(() => rm(path, { force: true })).catch(() => {})
      }
    }
    await removeIfAbandoned(path).catch(() => {})
    await pause(PAUSE_MS)
  }
  throw busy()
}
