import { pause } from '#common/waiting.ts'
import { thisSystem, type UpdateSystem } from '../system.ts'

const RUN_MS = 600_000
const MOST_RUNS = 20
/** The exit code of an installer that found the program's files still in use. */
const IN_USE = 2

/** Runs the silent installer into the folder, again for as long as the old version's last processes hold its files. */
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
