import { randomUUID } from 'node:crypto'
import { open, readFile, rm, stat } from 'node:fs/promises'
import { uptime } from 'node:os'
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

function hasEnded(text: string): boolean {
  const holder: unknown = JSON.parse(text)
  return isRecord(holder) && isWhole(holder.pid, 1) && !mayLive(holder.pid)
}

/** Removes a stale lock, whose process has ended. In doubt the lock stays. */
async function removeIfAbandoned(path: string): Promise<void> {
  const text = await readFile(path, 'utf8')
  const age = Date.now() - (await stat(path)).mtimeMs
  // A power cut may leave the file empty, and its process id may belong to another process since.
  const isOfEarlierStart = age > uptime() * 1000
  if (!isOfEarlierStart && (age <= STALE_MS || !hasEnded(text))) return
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
