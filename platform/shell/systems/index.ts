import { type ChildProcess, execFile } from 'node:child_process'
import { statSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { Failure } from '#common/failure.ts'
import type { Filter } from '../index.ts'
import type { Command, PathQuestion, System } from './contract.ts'
import { linux } from './linux.ts'
import { macos } from './macos.ts'
import { windows } from './windows.ts'

export type { Command, System } from './contract.ts'

export const systems = { linux, darwin: macos, win32: windows }
export const thisSystem: System = systems[process.platform as keyof typeof systems] ?? linux

/** Resolves to a command's output. Keeps its process in `running` until it exits. Unexpected exit codes reject. */
function run(command: Command, running: Set<ChildProcess>): Promise<string> {
  const { program, args, input, env, ends = [0], console = false, verbatim = false } = command
  return new Promise((resolve, reject) => {
    const options = { env: { ...process.env, ...env }, windowsHide: console, windowsVerbatimArguments: verbatim }
    const child = execFile(program, args, options, (error, stdout) => {
      running.delete(child)
      const code = error ? error.code : 0
      if (typeof code === 'number' && ends.includes(code)) resolve(stdout.replace(/\r?\n$/, ''))
      else reject(error)
    })
    running.add(child)
    // Ignores a broken pipe: a command that exits early reports the reason by its exit code.
    child.stdin?.on('error', () => {}).end(input)
  })
}

type Asked = { title?: string; path?: string; filters?: Filter[] }

/** The native dialogs. A dialog that can't be opened rejects, unlike one that the user cancels. */
export function createSystemDialogs(system: System = thisSystem) {
  const open = new Set<ChildProcess>()

  const show = (command: Command) =>
    run(command, open).catch(cause => {
      throw new Failure(system.noDialog, { cause })
    })
  const pathFrom = async (command: Command) => (await show(command)) || null

  return {
    /** Resolves to the path of a new file, or to null when the user cancels. */
    save: (asked: Asked) => pathFrom(system.saveDialog(questionOf(asked))),
    folder: (asked: Asked) => pathFrom(system.folderDialog(questionOf(asked))),
    tell: (title: string, message: string) => show(system.tell(title, message)),
    /** Closes the open dialogs when the program exits. */
    dismissAll() {
      for (const dialog of open) dialog.kill()
    },
  }
}

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() === true

/** Splits `path` into the dialog's starting folder and the suggested file name. */
function questionOf({ path, ...asked }: Asked): PathQuestion {
  if (!path) return asked
  if (isFolder(path)) return { ...asked, folder: path }
  return { ...asked, name: basename(path), ...(isFolder(dirname(path)) && { folder: dirname(path) }) }
}
