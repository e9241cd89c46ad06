import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { promisify } from 'node:util'

/** The machine, as far as an update depends on it. Policy, controller and helper ask nothing else what system they run on. */
export type UpdateSystem = {
  platform: NodeJS.Platform
  arch: string
  /** Runs one of the system's own tools to its end: what it printed, or a failure when it ended with another code than 0. */
  run(file: string, args: readonly string[]): Promise<string>
  /** Starts the silent Windows installer, which replaces the installation at `root`. Its exit code says how it went. */
  installer(file: string, root: string): ChildProcess
}

const MOST_OUTPUT = 1024 * 1024
const execute = promisify(execFile)

export const thisSystem: UpdateSystem = {
  platform: process.platform,
  arch: process.arch,
  run: async (file, args) => (await execute(file, [...args], { maxBuffer: MOST_OUTPUT })).stdout,
  // The installer takes the rest of the line after "/D=" for the folder, so nothing may be quoted there.
  installer: (file, root) =>
    spawn(file, ['/S', '/MORVIAUPDATE', `/D=${root}`], {
      argv0: `"${file}"`,
      windowsVerbatimArguments: true,
      windowsHide: true,
      stdio: 'ignore',
    }),
}
