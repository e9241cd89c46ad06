import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Frame, type Page } from 'playwright-core'
import type { AccountSnapshot } from '#common/account.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { product } from '#common/product.ts'
import { createLocalCloud, type LocalCloud, type LocalCloudOptions } from '#platform/cloud/index.ts'
import { connectToShell, playwrightAddress } from '#platform/shell/chromium/testing.ts'

declare global {
  interface Window {
    readonly dovrelDesktop?: DovrelDesktop
  }
}

/** The repository's root, from which tests and tools run. */
const root = process.cwd()
/** The name of the built program's folder. */
export const dist = process.env.MORVIA_DIST || 'dist'
export const samples = join(root, 'platform/cloud/samples')

/** Lists what has come into a folder since this call. A shared program keeps the files of earlier tests' accounts. */
export function newIn(folder: string): () => string[] {
  const list = () => (existsSync(folder) ? readdirSync(folder) : [])
  const before = new Set(list())
  return () => list().filter(name => !before.has(name))
}

export type ProgramOptions = {
  /** The user's home folder, which also holds the application data. A given one isn't removed at the end. */
  home?: string
  cloud?: LocalCloud
  /** The text-message codes by phone number. Needed for signing in with a given `cloud`, which has to fill it. */
  codes?: Map<string, string>
  /** The clock of the cloud that is started for the program. */
  clock?: () => number
  /** The folder with dist/: the repository, or a copy of the built program. */
  folder?: string
  /** An installed program instead of the built one. */
  executable?: string
  env?: Record<string, string>
  /**
   * Milliseconds before the test connects to the page: doing so during its start slows it down by a tenth of a second.
   */
  unseen?: number
  /** Starts the tour for new users, which other tests skip. */
  tour?: boolean
  /** Renders in full resolution, for tests that compare screenshots. */
  fine?: boolean
  /**
   * For tests that run as root: the id of the user who runs the program. `folder` and `home` must be readable to it.
   */
  user?: number
}

export type Dialogs = Awaited<ReturnType<typeof connectToShell>>

/** Starts an empty local cloud with its own folder. */
async function openCloud(options: Pick<LocalCloudOptions, 'port' | 'clock' | 'onSms'>) {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-cloud-'))
  const cloud = await createLocalCloud({ ...options, folder, samples })
  async function end() {
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { cloud, end }
}

/** Starts the built program with a local cloud. */
export async function startProgram(options: ProgramOptions = {}) {
  const home = options.home ?? mkdtempSync(join(tmpdir(), 'morvia-home-'))
  const codes = options.codes ?? new Map<string, string>()
  const onSms = (to: string, code: string) => void codes.set(to, code)
  const { clock } = options
  let { cloud, end: endCloud } = options.cloud
    ? { cloud: options.cloud, end: async () => {} }
    : await openCloud({ clock, onSms })
  const userData = join(home, 'data', product.userDataFolder)
  const downloads = join(home, 'Downloads')
  mkdirSync(downloads, { recursive: true })
  let running = await launch()
  let phone: string | null = null

  async function launch() {
    // Left by an earlier run, whose browser has ended.
    rmSync(join(userData, 'chromium/DevToolsActivePort'), { force: true })
    const socket = `${process.pid}-${Math.random().toString(36).slice(2)}`
    const child = spawnProgram({ ...options, home, socket, origin: cloud.origin })
    return joinProgram({ child, socket, ended: new Promise(resolve => child.once('exit', code => resolve(code))) })
  }

  async function joinProgram({ child, socket, ended }: Started) {
    const early = ended.then(code => {
      throw new Error(`The program ended with code ${code}`)
    })
    early.catch(() => {})
    await Promise.race([new Promise(resolve => setTimeout(resolve, options.unseen ?? 0)), early])
    const browser = await Promise.race([connect(userData), early])
    const dialogs = await Promise.race([connectToShell(socket), early])
    return { child, socket, ended, browser, dialogs, page: await Promise.race([mainPage(browser), early]) }
  }

  async function close() {
    running.dialogs.close()
    await running.browser.close().catch(() => {})
  }

  const program = {
    home,
    userData,
    downloads,
    get cloud() {
      return cloud
    },
    get page(): Page {
      return running.page
    },
    get dialogs(): Dialogs {
      return running.dialogs
    },
    get pid() {
      return running.child.pid
    },
    /** Resolves with the exit code when the program has ended. */
    get ended() {
      return running.ended
    },

    /** Calls a method of the page's bridge. */
    call<Method extends keyof DovrelDesktop>(
      method: Method,
      ...values: Parameters<DovrelDesktop[Method]>
    ): Promise<Awaited<ReturnType<DovrelDesktop[Method]>>> {
      return running.page.evaluate(
        ([name, parameters]) => {
          const methods = window.dovrelDesktop as unknown as Record<string, (...all: unknown[]) => Promise<never>>
          return methods[name]?.(...parameters) ?? Promise.reject(new Error(`No ${name}`))
        },
        [method, values] as [string, unknown[]],
      )
    },

    /** The signed-in user's id. */
    async owner(): Promise<string> {
      const { user } = await program.call('getSession')
      if (!user) throw new Error('Nobody is signed in')
      return user.id
    },

    /** The last text-message code for this number. */
    codeOf: (number: string) => codes.get(number) ?? '',

    /** Signs in by text message through the bridge. */
    async signIn(number = '13800000001'): Promise<AccountSnapshot> {
      phone = number
      const { challenge_id } = await program.call('sendSms', { phone: number })
      const login = { phone: number, challenge_id, code: program.codeOf(number) }
      return options.tour ? program.call('login', login) : signInKnowing(running.page, login)
    },

    /** Waits for the business helper's page, a frame of the window's. */
    async helperPage(): Promise<Frame> {
      for (const latest = Date.now() + 120_000; Date.now() < latest; ) {
        const frame = running.page.frames().find(candidate => candidate.url().startsWith('http://127.0.0.1:'))
        if (frame) return frame
        await new Promise(resolve => setTimeout(resolve, 50))
      }
      throw new Error('The business helper has no page')
    },

    /** Ends the program with SIGTERM or `end`, starts it again and signs the same user in. */
    async restart(end: () => void = () => running.child.kill('SIGTERM')) {
      end()
      const code = await running.ended
      await close()
      running = await launch()
      if (phone) await program.signIn(phone)
      return code
    },

    /** Closes the window as its cross does. The program ends with it, unless it asks first. */
    closeWindow() {
      // The call may fail, because the window closes before it returns.
      program.call('close').catch(() => {})
    },

    /** Connects to the program that an update has started instead of this one. */
    async follow(started: Omit<Started, 'socket'>) {
      await close()
      running = await joinProgram({ ...started, socket: running.socket })
    },

    /** Kills the main process, with `browser` also Chromium at the same moment, as in a power cut. */
    async kill({ browser = false } = {}) {
      if (browser) for (const pid of childrenOf(running.child)) process.kill(pid, 'SIGKILL')
      running.child.kill('SIGKILL')
      await running.ended
      await close()
    },

    /** Starts the program again after `kill`, with the same data. */
    async startAgain() {
      running = await launch()
      if (phone) await program.signIn(phone)
    },

    get isRunning() {
      return running.child.exitCode === null && running.child.signalCode === null
    },

    /**
     * Resets the program for the next test: signed out on the first screen, with a new cloud at the old URL and empty
     * browser storage. Only for a program that was started without `cloud`.
     */
    async renew(clock?: () => number) {
      // With the old connection end the test's routes, listeners and init scripts, and the size that it gave the page.
      await running.browser.close()
      const browser = await connect(userData)
      const page = await mainPage(browser)
      running = { ...running, browser, page }
      await program.call('logout')
      await running.dialogs.reset()
      await program.call('saveSettings', { downloadDirectory: null })
      await page.mouse.move(0, 0)
      await page.evaluate(forgetEverything)
      await endCloud()
      const port = Number(new URL(cloud.origin).port)
      const next = await openCloud({ port, clock, onSms })
      cloud = next.cloud
      endCloud = next.end
      codes.clear()
      phone = null
      await page.evaluate(() => {
        history.replaceState(null, '', '#/')
        // The page would ask about work that the test has left unsaved.
        BeforeUnloadEvent.prototype.preventDefault = () => {}
      })
      await page.reload()
      await page.waitForFunction(isThere)
      const left = readdirSync(home).filter(name => !['data', 'temp'].includes(name))
      for (const name of left) rmSync(join(home, name), { recursive: true })
      mkdirSync(downloads)
    },

    async stop() {
      if (program.isRunning) running.child.kill('SIGTERM')
      const code = await running.ended
      await close()
      await endCloud()
      if (!options.home) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
      return code
    },
  }
  return program
}

export type RunningProgram = Awaited<ReturnType<typeof startProgram>>

/** A running program: a child process, or another one that is known by its id. */
export type Started = {
  child: Pick<ChildProcess, 'pid' | 'kill' | 'exitCode' | 'signalCode'>
  socket: string
  ended: Promise<number | null>
}

type Launch = Pick<ProgramOptions, 'folder' | 'executable' | 'env' | 'user' | 'fine'> & {
  home: string
  socket?: string
  origin: string
}

/**
 * Flags that save the browser processor time. Half the resolution halves that of software rendering; the size is in
 * device pixels, so pages still measure 1920 × 1080. Compilers that optimize scripts cost more than they save in runs
 * as short as a test's.
 */
const LIGHT = '--screen-info={960x540 devicePixelRatio=0.5} --js-flags=--max-optimized-bytecode-size=0,--no-maglev'

/** Spawns the program without waiting for its window. */
export function spawnProgram({
  home,
  socket,
  origin,
  folder = root,
  executable,
  env,
  user,
  fine,
}: Launch): ChildProcess {
  // Node changes the user itself after its start, since that user may not be able to read Node's executable.
  const change = `process.setgroups([]), process.setgid(${user}), process.setuid(${user})`
  const flags = user === undefined ? [] : [`--import=data:text/javascript,${change}`]
  const program = executable ? [] : [...flags, join(folder, dist, 'program.cjs')]
  return spawn(executable ?? process.execPath, program, {
    cwd: folder,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...(process.env.VITEST && !fine && { MORVIA_SHELL_FLAGS: LIGHT }),
      ...process.env,
      MORVIA_HOME: home,
      MORVIA_HEADLESS: '1',
      ...(socket && { MORVIA_SHELL_TEST: socket }),
      DOVREL_DEVELOPMENT: '1',
      DOVREL_API_ORIGIN: origin,
      ...env,
    },
  })
}

/** `noDefaults`: Playwright would otherwise take over the program's downloads. */
const connect = async (userData: string): Promise<Browser> =>
  chromium.connectOverCDP(await playwrightAddress(userData), { isLocal: true, noDefaults: true })

/** Leaves `beforeunload` dialogs to the program: without a listener Playwright would answer them. */
const leaveQuestions = (page: Page) => void page.on('dialog', () => {})

/**
 * Waits before each Escape until the page is idle. A dialog registers its key listener some milliseconds after it has
 * opened or the one above it has closed, and a test is faster than that.
 */
function delayEscape(page: Page): void {
  const press = page.keyboard.press.bind(page.keyboard)
  page.keyboard.press = async (key, options) => {
    if (key === 'Escape') await page.evaluate(() => new Promise(done => requestIdleCallback(done, { timeout: 1000 })))
    await press(key, options)
  }
}

const isThere = () => window.dovrelDesktop && document.getElementById('root')?.childElementCount

/**
 * Runs in the page: removes blur and pauses endless animations. With software rendering a spinner takes a sixth of a
 * processor, and a blurred backdrop above it a whole one. The bench and the README's pictures keep both.
 */
function drawLittle() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('.shade { backdrop-filter: none !important; }')
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]
  const halt = () => {
    for (const animation of document.getAnimations())
      if (animation.effect?.getTiming().iterations === Number.POSITIVE_INFINITY) animation.pause()
  }
  halt()
  addEventListener('animationstart', halt, true)
  return true
}

/** Runs in the page: clears the browser's storage. */
async function forgetEverything() {
  // The write counter is kept: a kill may restore the storage from before this moment. After a restart from zero the
  // journal's entries would count as older than that, and the next test would lose its latest drafts.
  const count = 'morvia-recent-writes:v1'
  const writes = localStorage.getItem(count)
  localStorage.clear()
  if (writes) localStorage.setItem(count, writes)
  sessionStorage.clear()
  for (const { name } of await indexedDB.databases()) if (name) indexedDB.deleteDatabase(name)
}

/** Waits for the main window's page and its interface. */
async function mainPage(browser: Browser): Promise<Page> {
  const context = browser.contexts()[0]
  if (!context) throw new Error('The browser has no pages')
  // Only guards against hanging: a busy machine takes several times as long for every step.
  context.setDefaultTimeout(120_000)
  for (;;) {
    const page = context.pages().find(candidate => /\/index\.html(#|$)/.test(candidate.url()))
    if (page) {
      leaveQuestions(page)
      if (process.env.VITEST) {
        delayEscape(page)
        await page.addInitScript(drawLittle)
        // Unlike `evaluate`, it survives a navigation.
        await page.waitForFunction(drawLittle)
      }
      await page.waitForFunction(isThere)
      return page
    }
    await new Promise(resolve => setTimeout(resolve, 20))
  }
}

/** Signs in and marks the tour as skipped, all within the page: the tour would start with the first screen. */
const signInKnowing = (page: Page, login: Parameters<DovrelDesktop['login']>[0]) =>
  page.evaluate(async login => {
    const account = await window.dovrelDesktop?.login(login)
    if (!account?.user) throw new Error('Nobody is signed in')
    localStorage.setItem(`morvia:onboarding:1:${account.user.id}`, JSON.stringify({ step: 0, status: 'skipped' }))
    return account
  }, login)

function childrenOf({ pid }: Pick<ChildProcess, 'pid'>): number[] {
  return spawnSync('pgrep', ['-P', String(pid)], { encoding: 'utf8' })
    .stdout.split('\n')
    .filter(Boolean)
    .map(Number)
}
