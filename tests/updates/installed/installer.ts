import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** The content of a test's release, instead of a hundred megabytes: the folder to copy, and the changed files. */
export type Release = {
  from: string
  files: Record<string, string>
  /** How many runs of the Windows installer fail, since files are in use. */
  busy?: number
}

export function unpack(file: string, root: string): void {
  const { from, files }: Release = JSON.parse(readFileSync(file, 'utf8'))
  rmSync(root, { recursive: true, force: true })
  execFileSync('cp', ['-al', from, root])
  for (const [path, content] of Object.entries(files)) {
    // The copy consists of hard links: writing into one would change the original.
    rmSync(join(root, path))
    writeFileSync(join(root, path), content)
  }
}

/** The ids of the processes whose executable's path starts so. */
export const processesIn = (path: string) =>
  readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .map(Number)
    .filter(pid => {
      try {
        return readlinkSync(`/proc/${pid}/exe`).startsWith(path)
      } catch {
        return false
      }
    })

/** Simulates the silent Windows installer: the last option names the folder; exits with 2 while files are in use. */
export function runInstaller(file: string, options: readonly string[]): never {
  const [silent, update, folder = ''] = options
  const root = folder.slice('/D='.length)
  const isSound = options.length === 3 && silent === '/S' && update === '/MORVIAUPDATE' && folder.startsWith('/D=/')
  if (!isSound || !existsSync(root)) process.exit(1)
  const { busy = 0 }: Release = JSON.parse(readFileSync(file, 'utf8'))
  const runs = `${file}.runs`
  const before = existsSync(runs) ? readFileSync(runs, 'utf8').length : 0
  writeFileSync(runs, '.'.repeat(before + 1))
  if (before < busy || processesIn(`${root}/`).length > 0) process.exit(2)
  unpack(file, root)
  process.exit(0)
}
