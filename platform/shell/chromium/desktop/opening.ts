/*
 * Passes addresses and paths to the system's opener commands, and logs them for tests. The log
 * entry comes before the command, so it is there in a headless run and also when the command
 * fails. `handOver` then decides from the exit code, or from the time passed, whether the opening
 * worked.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { DesktopShell } from '../../index.ts'
import { type Command, thisSystem } from '../../systems/index.ts'
import type { ScriptedUser } from './scripted-user.ts'

/** Opens URLs, folders and files in the desktop's other programs. A headless run only logs them. */
export function createOpening({
  headless,
  scriptedUser,
}: {
  headless: boolean
  scriptedUser: ScriptedUser
}): Pick<DesktopShell, 'openAddress' | 'openFolder' | 'reveal'> {
  async function open(target: string, command: Command) {
    scriptedUser.log.push({ opened: target })
    if (!headless) await handOver(command)
  }
  return {
    openAddress: url => open(url, thisSystem.openAddress(url)),
    async openFolder(path) {
      // A missing folder is neither logged nor opened.
      if (!existsSync(path)) return false
      return open(path, thisSystem.openFolder(path)).then(
        () => true,
        () => false,
      )
    },
    async reveal(path) {
      scriptedUser.log.push({ revealed: path })
      if (headless) return
      // If the file can't be shown in its folder, the folder alone is opened; only a failure of
      // that too reaches the caller.
      await handOver(thisSystem.reveal(path)).catch(() => handOver(thisSystem.openFolder(dirname(path))))
    },
  }
}

/** Some opener commands run as long as the opened program. Without an error by then, they have succeeded. */
const COMPLAINT_MS = 3000

function handOver({ program, args, ends = [0], verbatim = false }: Command): Promise<void> {
  return new Promise((resolve, reject) => {
    // Detached and unreferenced, the opener can outlive this program and doesn't keep it running.
    const opener = spawn(program, args, { stdio: 'ignore', detached: true, windowsVerbatimArguments: verbatim })
    opener.unref()
    // After this the promise is settled, so a later exit code changes nothing.
    const timer = setTimeout(resolve, COMPLAINT_MS)
    const settle = (error: Error | null) => {
      clearTimeout(timer)
      if (error) reject(error)
      else resolve()
    }
    opener.once('error', settle)
    // The code is null when a signal ended the opener; -1 then makes it a failure unless `ends`
    // lists it.
    opener.once('exit', code => settle(ends.includes(code ?? -1) ? null : new Error(`${program} ended with ${code}`)))
  })
}
