/** An installed program of a few lines, and the system tools that its update needs. */
import { spawn, spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { createReleaseKey, signedRelease } from '../fixture.ts'
import { checksum, type ReleaseConfig } from '../manifest.ts'
import shipped from '../release-config.json' with { type: 'json' }
import type { UpdateSystem } from '../system.ts'
import type { HelperPlan } from './contract.ts'

/**
 * One key serves the whole module: its public half goes into the exported `settings`, and it also
 * signs the release in each plan. A separate key for each machine would no longer match those
 * settings.
 */
const key = createReleaseKey()
export const settings: ReleaseConfig = { ...shipped, updatePublicKey: key.publicKey }

/** The fake program: exits if it is broken or can't confirm a session, else acknowledges the hand-over and runs on. */
const PROGRAM = `#!${process.execPath}
const { readFileSync, writeSync, writeFileSync } = require('node:fs')
const { version, broken, offline } = JSON.parse(readFileSync(__filename.replace(/(Contents.MacOS.)?Morvia AI(.exe)?$/, 'MANIFEST')))
const isHandedOver = process.argv.length > 2
if (broken || (offline && isHandedOver)) process.exit(1)
const { credentials, userData } = isHandedOver ? JSON.parse(readFileSync(0)) : { userData: process.cwd() }
writeFileSync(userData + '/running', version + ' ' + process.pid)
if (credentials) writeSync(3, JSON.stringify({ ready: true, version, userId: credentials.user.id }) + '\\n')
setInterval(() => {}, 1000)
`

/** Writes the program's files in the layout of the operating system. */
function writeProgram(root: string, platform: string, manifest: object) {
  const isMac = platform === 'darwin'
  // Used twice: as the folder of the manifest, and inside the program text, so that the started
  // program finds the same manifest.
  const place = isMac ? 'Contents/Resources/app' : 'resources/app'
  const executable = join(root, isMac ? 'Contents/MacOS/Morvia AI' : 'Morvia AI.exe')
  for (const folder of [join(root, place), dirname(executable)]) mkdirSync(folder, { recursive: true })
  writeFileSync(join(root, place, 'package.json'), JSON.stringify({ name: 'morvia-agent', ...manifest }))
  // The program is started directly, so the file needs the executable bit. At run time it cuts its
  // own path back to the root: `…/Morvia AI.app/Contents/MacOS/Morvia AI` becomes `…/Morvia
  // AI.app/Contents/Resources/app/package.json`. Flags such as `broken` therefore travel with a
  // version when its folder is moved or copied.
  writeFileSync(executable, PROGRAM.replace('MANIFEST', `${place}/package.json`), { mode: 0o755 })
  return executable
}

export type Machine = Awaited<ReturnType<typeof createMachine>>

/** A machine with 1.0.0 installed, and 1.1.0 downloaded; `released` and `installed` change their manifests. */
export async function createMachine(platform: 'darwin' | 'win32', released: object = {}, installed: object = {}) {
  // The preparation demands that the installation path equals its real path, and the temporary
  // folder can lie behind a symbolic link, as on macOS.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'morvia-machine-')))
  const [userData, programs, image] = ['data', 'programs', 'image'].map(name => join(folder, name)) as [
    string,
    string,
    string,
  ]
  // The downloaded file must lie directly in this folder, and the user data must neither contain
  // the installation nor lie in it. Hence `data` and `programs` are siblings.
  const cache = join(userData, 'updates')
  for (const path of [cache, programs, image]) mkdirSync(path, { recursive: true })
  const isMac = platform === 'darwin'
  const arch = isMac ? 'arm64' : 'x64'
  const installRoot = join(programs, isMac ? 'Morvia AI.app' : 'Morvia AI')
  const executable = writeProgram(installRoot, platform, { version: '1.0.0', ...installed })
  const next = join(image, basename(installRoot))
  // `testLoginPackage` has to be exactly false for a bundle to be accepted; `released` is spread
  // last and can override it.
  writeProgram(next, platform, { version: '1.1.0', testLoginPackage: false, ...released })

  const format = isMac ? 'dmg' : 'exe'
  const name = `morvia-v1.1.0-${isMac ? 'mac' : 'win'}-${arch}.${format}`
  const file = join(cache, name)
  // These nine characters are the `bytes: 9` of the artifact below, so appending a single one
  // makes the download invalid.
  writeFileSync(file, 'installer')
  const url = `${settings.downloadBaseUrl}${name}`
  const artifact = { platform, arch, format, file: name, url, bytes: 9, sha256: await checksum(file) }
  /** The exit codes of the next installer runs, in order. */
  const codes: number[] = []
  // One entry for each tool run, without the tool's folder, as in `hdiutil detach <image>`.
  const calls: string[] = []

  const tools: Record<string, (args: readonly string[]) => string> = {
    // Answers JSON where the real tool answers a property list. The preparation writes the answer
    // to a file, which `plutil` below reads back unchanged. The first entity has no mount point,
    // so the search has to go past it.
    hdiutil: ([action]) => (action === 'attach' ? JSON.stringify([{}, { 'mount-point': image }]) : ''),
    plutil: args => readFileSync(args.at(-1) ?? '', 'utf8'),
    PlistBuddy: () => `${settings.applicationId}\n`,
    codesign: () => '',
    ditto([from = '', to = '']) {
      cpSync(from, to, { recursive: true })
      return ''
    },
  }
  const system: UpdateSystem = {
    platform,
    arch,
    async run(tool, args) {
      calls.push([basename(tool), ...args].join(' '))
      // A tool without an entry succeeds with empty output.
      return tools[basename(tool)]?.(args) ?? ''
    },
    installer(_, root) {
      // With no codes left the run succeeds. After `codes.push(2, 2)`, the first two runs report
      // busy files and the third installs.
      const code = codes.shift() ?? 0
      // The files are in place before the process starts, so they are complete when its exit is
      // reported. A failing run leaves the installation as it was.
      if (code === 0) cpSync(next, root, { recursive: true })
      return spawn(process.execPath, ['-e', `process.exit(${code})`])
    },
  }
  const plan: HelperPlan = {
    release: signedRelease(settings, key, { version: '1.1.0', artifacts: [artifact] }) as HelperPlan['release'],
    file,
    cache,
    currentVersion: '1.0.0',
    platform,
    arch,
    installRoot,
    executable,
    userData,
    // The id of a process that has ended.
    parentPid: spawnSync(process.execPath, ['-v']).pid,
  }
  return {
    folder,
    plan,
    system,
    codes,
    calls,
    image,
    receipt: () => JSON.parse(readFileSync(join(cache, 'last-update.json'), 'utf8')),
    /** The running version, and its process id. */
    running: () => readFileSync(join(userData, 'running'), 'utf8').split(' '),
    stages: () => readdirSync(programs).filter(name => name.startsWith('.morvia-update-')),
    remove() {
      try {
        // The file holds the version and process id of the program that wrote it last. That
        // program is detached and outlives the helper, so it must be killed here.
        const pid = Number(readFileSync(join(userData, 'running'), 'utf8').split(' ')[1])
        process.kill(pid, 'SIGKILL')
      } catch {
        // No program was started.
      }
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
