import { cp, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { ifExists, isFolder, retryWhileLocked } from '#platform/node/index.ts'
import { thisSystem, type UpdateSystem } from '../system.ts'
import { createLauncher, type Session } from './launch.ts'
import type { Staged } from './preparation.ts'

const QUESTIONS = 600
const QUESTION_MS = 100
const MOVE_MS = 10_000

const FAILED = 'INSTALL_OR_STARTUP_FAILED'

type Outcome =
  | { status: 'installing' }
  | { status: 'completed'; loginPreserved: true }
  | { status: 'rolled-back'; reason: typeof FAILED; loginPreserved: true }
  | { status: 'failed'; reason: typeof FAILED | 'ROLLBACK_OR_STARTUP_FAILED'; backupRetained: boolean }

/**
 * Replaces the installation after the program's exit and starts the new version; rolls back when either fails. Answers
 * this process's exit code.
 */
export async function install(staged: Staged, { system, session }: { system: UpdateSystem; session: Session }) {
  const { plan, version, folder, previous, next } = staged
  const { installRoot, platform } = plan
  const { launch, launchAlone, stop } = createLauncher(plan, session)
  const keep = (outcome: Outcome) => writeReceipt(plan.cache, { ...outcome, version, at: new Date().toISOString() })
  let replacing = false

  async function bringBack() {
    try {
      await ifExists(moveWhenFree(installRoot, join(folder, 'failed-application')))
      await moveWhenFree(previous, installRoot)
    } catch {
      // Windows can't move a folder with open files, but their content can be replaced.
      await cp(previous, installRoot, { recursive: true, verbatimSymlinks: true })
    }
  }

  async function rollBack(): Promise<Outcome> {
    const isStopped = await stop()
    if (!replacing || !isStopped || !(await isFolder(previous)))
      return { status: 'failed', reason: FAILED, backupRetained: replacing }
    let isWhole = false
    try {
      await bringBack()
      isWhole = true
      await launch(plan.currentVersion)
      return { status: 'rolled-back', reason: FAILED, loginPreserved: true }
    } catch {
      // Without a network the old version can't confirm the handed-over session and exits. It is started without one,
      // so that the user has a working program.
      if (isWhole && (await stop())) launchAlone()
      return { status: 'failed', reason: 'ROLLBACK_OR_STARTUP_FAILED', backupRetained: true }
    }
  }

  try {
    await untilGone(plan.parentPid)
    // A receipt that can't be written, as on a full disk, must not stop the installation now that the program has
    // ended.
    await keep({ status: 'installing' }).catch(() => {})
    if (platform === 'darwin') {
      await rename(installRoot, previous)
      replacing = true
      await rename(next, installRoot)
    } else {
      replacing = true
      await runWindowsInstaller(plan.file, installRoot, system)
    }
    await launch(version)
  } catch {
    const outcome = await rollBack()
    session.credentials = null
    await keep(outcome).catch(() => {})
    return 1
  }
  session.credentials = null
  // The new version runs: failures from here on are ignored, since they must not roll it back.
  await keep({ status: 'completed', loginPreserved: true }).catch(() => {})
  await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
  return 0
}

async function untilGone(pid: number): Promise<void> {
  for (let question = 0; question < QUESTIONS; question++) {
    try {
      process.kill(pid, 0)
    } catch (error) {
      if (codeOf(error) === 'ESRCH') return
      throw error
    }
    await pause(QUESTION_MS)
  }
  throw new Error('APPLICATION_DID_NOT_EXIT')
}

/** Retries the rename: Windows refuses it until the last process of the program has ended, which can take seconds. */
async function moveWhenFree(from: string, to: string): Promise<void> {
  for (const latest = performance.now() + MOVE_MS; ; await pause(QUESTION_MS)) {
    try {
      return await rename(from, to)
    } catch (error) {
      const isBusy = ['EPERM', 'EBUSY', 'EACCES'].includes(codeOf(error) ?? '')
      if (!isBusy || performance.now() > latest) throw error
    }
  }
}

/** Writes the outcome of the update to the update folder, for support. */
async function writeReceipt(cache: string, receipt: object): Promise<void> {
  const file = join(cache, 'last-update.json')
  await writeFile(`${file}.tmp`, `${JSON.stringify(receipt)}\n`, { mode: 0o600 })
  await retryWhileLocked(() => rename(`${file}.tmp`, file))
}

const RUN_MS = 600_000
const MOST_RUNS = 20
/** The installer's exit code for files that are still in use. */
const IN_USE = 2

/** Runs the silent installer; retries while processes of the old version still hold its files. */
export async function runWindowsInstaller(
  file: string,
  directory: string,
  system: Pick<UpdateSystem, 'installer'> = thisSystem,
): Promise<void> {
  for (let run = 1; run <= MOST_RUNS; run++) {
    const code = await runOnce(file, directory, system)
    if (code === 0) return
    if (code !== IN_USE) throw new Error('INSTALL_FAILED')
    await pause(500)
  }
  throw new Error('APPLICATION_FILES_STILL_BUSY')
}

const runOnce = (file: string, directory: string, system: Pick<UpdateSystem, 'installer'>) =>
  new Promise<number | null>((resolve, reject) => {
    const child = system.installer(file, directory)
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      reject(new Error('INSTALL_TIMEOUT'))
    }, RUN_MS)
    child.once('error', error => {
      clearTimeout(timer)
      reject(error)
    })
    child.once('exit', code => {
      clearTimeout(timer)
      resolve(code)
    })
  })
