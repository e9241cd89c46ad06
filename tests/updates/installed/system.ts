/*
 * Plays the operating system for an update, so that the macOS and the Windows way can both run on
 * a machine that is neither. MORVIA_STAND_IN decides for the whole process which one it is. As
 * macOS, `run` looks a command line up in `tools` and imitates it with file operations, where a
 * mounted image is a temporary folder. As Windows, the running script is started again with the
 * arguments of a silent installer.
 */
import { execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { UpdateSystem } from '#main/updater/system.ts'
import { unpack } from './installer.ts'

/** Whether the installed program of a test runs as if on macOS, instead of Windows. */
const isMac = process.env.MORVIA_STAND_IN === 'darwin'

const entry = (key: string, value: string) => `<key>${key}</key><string>${value}</string>`
/**
 * Reads back what `entry` writes: key and string have to stand directly next to each other,
 * without white space. A missing key gives an empty string.
 */
const textOf = (file: string, key: string) =>
  new RegExp(`<key>${key}</key><string>([^<]*)</string>`).exec(readFileSync(file, 'utf8'))?.[1] ?? ''

/** Replaces the commands of macOS that an update runs. Their other arguments are paths; an exception is a failure. */
const tools: [command: string, run: (...paths: string[]) => string][] = [
  [
    '/usr/bin/hdiutil attach -readonly -nobrowse -plist',
    (image = '') => {
      const mount = mkdtempSync(join(tmpdir(), 'morvia-mount-'))
      // The app is unpacked as hard links, so the temporary folder has to be on the same file
      // system as the release's source.
      unpack(image, join(mount, 'Morvia AI.app'))
      return entry('mount-point', mount)
    },
  ],
  [
    '/usr/bin/hdiutil detach',
    (mount = '') => {
      // Without `force`, detaching a folder that doesn't exist throws and so counts as a failed
      // command.
      rmSync(mount, { recursive: true })
      return ''
    },
  ],
  [
    '/usr/bin/plutil -extract system-entities json -o -',
    (file = '') => JSON.stringify([{ 'dev-entry': '/dev/disk4' }, { 'mount-point': textOf(file, 'mount-point') }]),
  ],
  ['/usr/libexec/PlistBuddy -c Print :CFBundleIdentifier', (file = '') => `${textOf(file, 'CFBundleIdentifier')}\n`],
  [
    '/usr/bin/codesign --verify --deep --strict',
    (bundle = '') => {
      if (!existsSync(join(bundle, 'Contents/MacOS/Morvia AI'))) throw new Error('code object is not signed at all')
      return ''
    },
  ],
  ['/usr/bin/ditto', (from = '', to = '') => execFileSync('cp', ['-a', from, to], { encoding: 'utf8' })],
]

export const standIn: UpdateSystem = {
  platform: isMac ? 'darwin' : 'win32',
  arch: isMac ? 'arm64' : 'x64',
  // Being async, it turns an exception of a tool into a rejected promise.
  async run(file, args) {
    for (const [command, run] of tools) {
      // Arguments that begin with a slash are paths and go to the tool in their order; the others
      // have to match the command literally, order included. For example, `/usr/bin/hdiutil` with
      // `detach` and `/tmp/m` is looked up as `/usr/bin/hdiutil detach` and run with `/tmp/m`.
      const paths = args.filter(argument => argument.startsWith('/'))
      const options = args.filter(argument => !argument.startsWith('/'))
      if ([file, ...options].join(' ') === command) return run(...paths)
    }
    // A command that the updater newly uses ends here until it gets an entry in `tools`.
    throw new Error(`No such command: ${[file, ...args].join(' ')}`)
  },
  // The helper's file also acts as the installer.
  installer: (file, root) =>
    spawn(process.execPath, [process.argv[1] ?? '', file, '/S', '/MORVIAUPDATE', `/D=${root}`], { stdio: 'ignore' }),
}
