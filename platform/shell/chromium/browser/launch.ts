import { spawn } from 'node:child_process'
import { readlinkSync, rmSync } from 'node:fs'
import { readFile, readlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { Failure } from '#common/failure.ts'
import { BROWSER_WANTED, findBrowser } from '../../systems/browsers.js'
import { type Connection, connect } from './protocol.ts'

/** `--force-app-mode` would hide much of the browser, but a page could then never leave the full screen. */
const FLAGS = [
  '--remote-debugging-pipe',
  // Without it a bar above the page warns of the other flags. The sandbox stays on.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--password-store=basic',
  '--lang=zh-CN',
  '--accept-lang=zh-CN,zh',
  '--noerrdialogs',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  // Work goes on while its window is covered or minimised.
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--autoplay-policy=no-user-gesture-required',
  // Permissions are granted beforehand by the program's rule; the browser never asks the user.
  '--deny-permission-prompts',
  `--disable-features=${[
    // Else a page may not open a socket to this machine.
    'LocalNetworkAccessChecks',
    'Translate',
    // Pages of the browser's own address field, for each window that has none to show.
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    // A process in reserve would start beside the first page's and slow it down.
    'SpareRendererForSitePerProcess',
  ]}`,
]

/** Users have the browser's own sandbox. It refuses to run as root. */
const ROOT = process.getuid?.() === 0 ? ['--no-sandbox'] : []

/** Ending takes a tenth of a second; a browser that needs so long hangs. */
const END_MS = 5000

/** How much of the browser's own output is kept, for the day that it fails. */
const LAST = { characters: 4000, lines: 6 }

export type Browser = Connection & {
  readonly headless: boolean
  readonly profile: string
  /** The partition that this browser's own storage belongs to; others live in contexts beside it. */
  readonly partition: string
  /** Settles with the exit code when the browser's process has ended. */
  readonly ended: Promise<number | null>
  /** The last lines that it wrote. */
  lastWords(): string
  /** Opens one more window without browser controls. Only in visible runs. */
  showWindow(url: string): void
  /** Saves the pages' storage and ends the process. */
  end(): Promise<void>
}

export function findChromium(): string {
  const found = findBrowser()
  if (!found) throw new Failure(BROWSER_WANTED)
  return found
}

/** Linux has two kinds of displays, and only on X11 can a window be placed. */
const screenFlags = () =>
  process.platform === 'linux' ? [`--ozone-platform=${process.env.DISPLAY ? 'x11' : 'wayland'}`] : []

/** Starts a browser with one window on `url`, spoken to over pipes that nobody else can reach. */
export async function launchBrowser(options: {
  profile: string
  partition: string
  headless: boolean
  /** Where the pages of own schemes are served. */
  port: number
  url: string | null
  flags?: string[]
  /** Whoever calls finds out himself whether an earlier browser still has the profile. */
  plain: boolean
}): Promise<Browser> {
  const { profile, partition, headless, port } = options
  const program = findChromium()
  if (!options.plain) await profileReleased(profile)
  const own = [`--user-data-dir=${profile}`, ...ROOT, ...(headless ? ['--headless=new'] : screenFlags())]
  const window = options.url === null ? '--no-startup-window' : `--app=${options.url}`
  const resolver = `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${port}`
  const child = spawn(program, [...own, ...FLAGS, resolver, ...(options.flags ?? []), window], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // On Linux the browser's own texts follow this, not its flag.
    env: { ...process.env, LANGUAGE: 'zh_CN' },
    // A Ctrl+C in the terminal is for the program, which then ends the browser in order.
    detached: true,
  })
  const [, , errors, output, input] = child.stdio as unknown as [null, null, Readable, Writable, Readable]
  let written = ''
  const keep = (text: string) => {
    written = (written + text).slice(-LAST.characters)
  }
  errors.setEncoding('utf8').on('data', keep)
  const ended = new Promise<number | null>(resolve => {
    // What it wrote last may be read in the same turn as its end, but after it.
    child.once('exit', code => setImmediate(resolve, code))
    child.once('error', error => {
      keep(error.message)
      resolve(null)
    })
  })
  const connection = connect(input, output)
  return {
    ...connection,
    headless,
    profile,
    partition,
    ended: ended.then(code => {
      removeInstanceSocket(profile, child.pid)
      return code
    }),
    lastWords: () => written.trim().split('\n').slice(-LAST.lines).join('\n'),
    showWindow(url) {
      // A second start on the same profile hands its address over to the running browser. The new window takes from it
      // whether a bar warns of the first one's flags.
      spawn(program, [...own, '--test-type', `--app=${url}`], { stdio: 'ignore' }).on('error', () => {})
    },
    async end() {
      connection.tell('Browser.close')
      const timer = setTimeout(() => child.kill('SIGKILL'), END_MS)
      await ended
      clearTimeout(timer)
    },
  }
}

/**
 * When the program was killed its browser takes a moment to end, and a second one on the same profile would only hand
 * its windows over to it.
 */
async function profileReleased(profile: string) {
  const lock = join(profile, 'SingletonLock')
  const owner = Number(/-(\d+)$/.exec(await readlink(lock).catch(() => ''))?.[1])
  if (!owner) return
  const isRunning = async () => (await readFile(`/proc/${owner}/cmdline`, 'utf8').catch(() => '')).includes(profile)
  for (const latest = Date.now() + END_MS; await isRunning(); await wait(20)) {
    if (Date.now() > latest) process.kill(owner, 'SIGKILL')
  }
}

/** A browser that was killed leaves its instance socket in the temporary folder. */
function removeInstanceSocket(profile: string, pid: number | undefined) {
  try {
    // One that only handed its window over to another never had a socket.
    if (!readlinkSync(join(profile, 'SingletonLock')).endsWith(`-${pid}`)) return
    const folder = dirname(readlinkSync(join(profile, 'SingletonSocket')))
    if (/chromium/i.test(folder)) rmSync(folder, { recursive: true, force: true })
  } catch {
    // It tidied up itself.
  }
}
