/**
 * Simulated machines with the installed program, which get updates from the local cloud. Independent of the test
 * runner.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { sha } from '#main/web-resources/contract.ts'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { layOut, makeExecutable } from '../../../scripts/installed.js'
import { hurriedClock } from '../../support/moves.ts'
import { samples, startProgram } from '../../support/program.ts'
import { createReleaseKey, publishProgram, releaseConfigFor } from '../../support/releases.ts'
import { processesIn, type Release } from './installer.ts'

const systems = {
  win32: { arch: 'x64', format: 'exe', app: 'resources/app' },
  darwin: { arch: 'arm64', format: 'dmg', app: 'Contents/Resources/app' },
} as const

/** The largest file that is searched; executables are larger. */
const LARGE = 5_000_000

/** Reads a file as text; empty for executables and for files that have just been removed. */
function textOf(file: string): string {
  try {
    return statSync(file).size < LARGE ? readFileSync(file, 'latin1') : ''
  } catch {
    return ''
  }
}

/** A running program that isn't a child process, in the form that `follow` needs. */
function adopt(pid: number) {
  const isRunning = () => existsSync(`/proc/${pid}`)
  const child = {
    pid,
    signalCode: null,
    kill: (signal?: NodeJS.Signals | number) => process.kill(pid, signal),
    get exitCode() {
      return isRunning() ? null : 0
    },
  }
  async function end() {
    while (isRunning()) await wait(50)
    return null
  }
  return { child, ended: end() }
}

/** Returns a check for session tokens in a text. The cloud stores only their hashes, in this folder. */
function tokenFinder(sessions: string) {
  const known = readdirSync(sessions).map(name => readFileSync(join(sessions, name), 'utf8'))
  return (text: string) =>
    (text.match(/(?<![\w-])[\w-]{43}(?![\w-])/g) ?? []).some(word =>
      known.some(session => session.includes(sha(Buffer.from(word)))),
    )
}

/** Creates the publisher's side, with one executable for all machines, since making it takes seconds. */
export async function createPublisher() {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'morvia-installed-')))
  const codes = new Map<string, string>()
  const cloud = await createLocalCloud({
    folder: join(folder, 'cloud'),
    samples,
    clock: hurriedClock(),
    onSms: (to, code) => void codes.set(to, code),
  })
  const key = createReleaseKey()
  const executable = join(folder, 'executable')
  await makeExecutable(executable)

  /** Installs and starts version 1.0.0 on a new machine. */
  async function install(platform: keyof typeof systems) {
    const { app, ...machine } = systems[platform]
    const place = join(folder, platform)
    const entries = { program: 'tests/updates/installed/program.ts', helper: 'tests/updates/installed/helper.ts' }
    const shipped = await layOut({ folder: join(folder, 'shipped', platform), platform, executable, ...entries })
    const inApp = (path: string) => join(shipped.root, app, path)
    writeFileSync(inApp('dist/release-config.json'), JSON.stringify(releaseConfigFor(cloud, key)))
    const manifest = JSON.parse(readFileSync(inApp('package.json'), 'utf8'))
    const installed = (path: string) => path.replace(shipped.root, join(place, 'programs/Morvia AI.app'))
    cpSync(shipped.root, installed(shipped.root), { recursive: true })

    const home = join(place, 'home')
    mkdirSync(home)
    const env = { MORVIA_STAND_IN: platform }
    const program = await startProgram({ home, cloud, codes, env, executable: installed(shipped.executable) })
    const updates = join(program.userData, 'updates')
    const receipt = () => {
      const file = join(updates, 'last-update.json')
      return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null
    }

    return {
      program,
      place,
      /** The staging folders of updates beside the program. */
      stages: () => readdirSync(dirname(installed(shipped.root))).filter(name => name.startsWith('.morvia-update-')),
      helpers: () => processesIn(updates),

      /** The files and command lines on this machine that contain a session token. */
      leaks() {
        const holdsToken = tokenFinder(join(folder, 'cloud/records/sessions'))
        const files = readdirSync(place, { recursive: true, withFileTypes: true })
          .filter(entry => entry.isFile())
          .map(entry => join(entry.parentPath, entry.name))
        const lines = processesIn(place).map(pid => `/proc/${pid}/cmdline`)
        return [...files, ...lines].filter(file => holdsToken(textOf(file)))
      },

      /** Publishes a version. `start` replaces its start script. */
      publish(version: string, { start, busy }: { start?: string; busy?: number } = {}) {
        const files = { [`${app}/package.json`]: JSON.stringify({ ...manifest, version }) }
        if (start) files[`${app}/start.cjs`] = start
        const release: Release = { from: shipped.root, files, busy }
        const content = Buffer.from(JSON.stringify(release))
        publishProgram(cloud, key, { version, installers: [{ ...machine, platform, content }] })
      },

      /** Waits until the running update has ended, connects to the program that runs then, and returns the receipt. */
      async outcome() {
        await program.ended
        while (processesIn(updates).length > 0) await wait(50)
        const [pid] = processesIn(installed(shipped.executable))
        if (pid === undefined) throw new Error(`No program runs: ${JSON.stringify(receipt())}`)
        for (;;) {
          try {
            await program.follow(adopt(pid))
            return receipt()
          } catch (error) {
            // A program that was started without a session hand-over may not have its window yet.
            if (!existsSync(`/proc/${pid}`)) throw error
            await wait(200)
          }
        }
      },

      async stop() {
        await program.stop().catch(() => {})
        for (const pid of processesIn(place)) process.kill(pid, 'SIGKILL')
      },
    }
  }

  return {
    cloud,
    install,
    async close() {
      await cloud.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
