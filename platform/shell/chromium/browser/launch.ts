import { spawn } from 'node:child_process'
import { readlinkSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { Failure } from '#common/failure.ts'
import { BROWSER_WANTED, findBrowser } from '../../systems/browsers.js'
import { letters } from '../../systems/linux.ts'
import { prepareProfile } from './profile.ts'
import { type Connection, connect } from './protocol.ts'

/** Not `--force-app-mode`: it hides more of the browser, but pages can't leave fullscreen with it. */
const FLAGS = [
  '--remote-debugging-pipe',
  // Suppresses the warning bar about unsupported flags. The sandbox stays on.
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
  // Pages keep working while their window is covered or minimised.
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--autoplay-policy=no-user-gesture-required',
  // Permissions are set in advance by the program's rule; the browser never prompts the user.
  '--deny-permission-prompts',
  `--disable-features=${[
    // The check would block the bridge's WebSocket to localhost.
    'LocalNetworkAccessChecks',
    'Translate',
    // The browser would load pages for the address bar's popup in every window, though there is no address bar.
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    // A spare renderer would start together with the first page and slow it down.
    'SpareRendererForSitePerProcess',
  ]}`,
]

/** The browser's sandbox doesn't run as root. */
const ROOT = process.getuid?.() === 0 ? ['--no-sandbox'] : []

/** The browser is killed when it hasn't closed by then; usually that takes a tenth of a second. */
const END_MS = 5000

/** How much of the browser's error output is kept for failure messages. */
const LAST = { characters: 4000, lines: 6 }

export type Browser = Connection & {
  readonly headless: boolean
  readonly profile: string
  /** Resolves with the exit code when the browser has exited. */
  readonly ended: Promise<number | null>
  /** The last lines of its error output. */
  lastWords(): string
  /** Opens another window without browser controls. Only for visible browsers. */
  showWindow(url: string): void
  /** Closes the browser, which saves the pages' storage. */
  end(): Promise<void>
}

export function findChromium(): string {
  const found = findBrowser()
  if (!found) throw new Failure(BROWSER_WANTED)
  return found
}

/** Prefers X11 to Wayland, where programs can't place their windows. */
const screenFlags = () =>
  process.platform === 'linux' ? [`--ozone-platform=${process.env.DISPLAY ? 'x11' : 'wayland'}`] : []

/** Starts a browser with a window on `url`. It is controlled over private pipes instead of a debugging port. */
export async function launchBrowser(options: {
  profile: string
  headless: boolean
  /** The port of the shell's server, which serves the program's schemes. */
  port: number
  url: string | null
  flags?: string[]
}): Promise<Browser> {
  const { profile, headless, port } = options
  const program = findChromium()
  await prepareProfile(profile)
  const own = [`--user-data-dir=${profile}`, ...ROOT, ...(headless ? ['--headless=new'] : screenFlags())]
  const window = options.url === null ? '--no-startup-window' : `--app=${options.url}`
  const resolver = `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${port}`
  // On Linux `LANGUAGE` sets the language of the browser's texts, not `--lang`.
  const env = { ...process.env, ...letters, LANGUAGE: 'zh_CN' }
  const child = spawn(program, [...own, ...FLAGS, resolver, ...(options.flags ?? []), window], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env,
    // Keeps a terminal's Ctrl+C from the browser: the program closes it properly.
    detached: true,
  })
  const [, , errors, output, input] = child.stdio as unknown as [null, null, Readable, Writable, Readable]
  let written = ''
  const keep = (text: string) => {
    written = (written + text).slice(-LAST.characters)
  }
  errors.setEncoding('utf8').on('data', keep)
  const ended = new Promise<number | null>(resolve => {
    // The last output may arrive right after the exit event.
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
    ended: ended.then(code => {
      removeInstanceSocket(profile, child.pid)
      return code
    }),
    lastWords: () => written.trim().split('\n').slice(-LAST.lines).join('\n'),
    showWindow(url) {
      // A second start on the same profile makes the running browser open the window. `--test-type` is needed again, to
      // suppress the warning bar there.
      spawn(program, [...own, '--test-type', `--app=${url}`], { stdio: 'ignore', env }).on('error', () => {})
    },
    async end() {
      connection.tell('Browser.close')
      const timer = setTimeout(() => child.kill('SIGKILL'), END_MS)
      await ended
      clearTimeout(timer)
    },
  }
}

/** Removes the instance socket that a killed browser leaves in the temporary folder. */
function removeInstanceSocket(profile: string, pid: number | undefined) {
  try {
    // A browser that only passed its window on had no socket.
    if (!readlinkSync(join(profile, 'SingletonLock')).endsWith(`-${pid}`)) return
    const folder = dirname(readlinkSync(join(profile, 'SingletonSocket')))
    if (/chrom(ium|e)/i.test(folder)) rmSync(folder, { recursive: true, force: true })
  } catch {
    // The browser has removed it itself.
  }
}
