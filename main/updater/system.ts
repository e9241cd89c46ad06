import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { promisify } from 'node:util'

/** The operating system as the updater sees it; replaced by a stand-in in tests. */
export type UpdateSystem = {
  platform: NodeJS.Platform
  arch: string
  /** Runs a system tool and returns its output; fails for an exit code other than 0. */
  run(file: string, args: readonly string[]): Promise<string>
  /** Starts the silent Windows installer, which replaces the installation at `root` and reports by its exit code. */
  installer(file: string, root: string): ChildProcess
}

const MOST_OUTPUT = 1024 * 1024
const execute = promisify(execFile)

export const thisSystem: UpdateSystem = {
  platform: process.platform,
  arch: process.arch,
  run: async (file, args) => (await execute(file, [...args], { maxBuffer: MOST_OUTPUT })).stdout,
  // The installer takes the rest of the line after "/D=" as the folder, so quotes would become part of it.
  installer: (file, root) =>
    spawn(file, ['/S', '/MORVIAUPDATE', `/D=${root}`], {
      argv0: `"${file}"`,
      windowsVerbatimArguments: true,
      windowsHide: true,
      stdio: 'ignore',
    }),
}
