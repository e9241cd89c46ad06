import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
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

/** The repository's root: tests run from there, built tools from dist/. */
const root = process.cwd()
/** The name of the built program's folder. */
export const dist = process.env.MORVIA_DIST ?? 'dist'
export const samples = join(root, 'platform/cloud/samples')

export type ProgramOptions = {
  /** Stands for the user's home and application-data folders; what lies there survives `restart`. */
  home?: string
  cloud?: LocalCloud
  /** The text-message codes by number, where `cloud` is given and the program signs in; also for who signs in elsewhere. */
  codes?: Map<string, string>
  /** The time of the program's own cloud. */
  clock?: () => number
  /** Holds the built program in dist/: the repository, or a copy of what was built. */
  folder?: string
  /** An installed program, in place of the built one. */
  executable?: string
  env?: Record<string, string>
  /** Milliseconds before the test port attaches to the page: attaching during its start costs it a tenth of a second. */
  unseen?: number
  /** The new user's tour starts by itself; other journeys have been through it. */
  tour?: boolean
  /** Draws as finely as users see it, for tests that look at pictures of the window. */
  fine?: boolean
  /** For tests that run as root: the id of the user who starts the program, and who can read `folder` and `home`. */
  user?: number
}

export type Dialogs = Awaited<ReturnType<typeof connectToShell>>

/** A new, empty cloud with a folder of its own. */
async function openCloud(options: Pick<LocalCloudOptions, 'port' | 'clock' | 'onSms'>) {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-cloud-'))
  const cloud = await createLocalCloud({ ...options, folder, samples })
  async function end() {
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { cloud, end }
}

/** The built program with a local cloud, as a user has it on the screen. */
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
    // What an earlier run left would lead to its dead browser.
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
    /** Settles with the exit code once the program has ended. */
    get ended() {
      return running.ended
    },

    /** Calls the bridge as the page does. */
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

    /** The code that a text message brought to this number last. */
    codeOf: (number: string) => codes.get(number) ?? '',

    /** Signs in by text message through the bridge. */
    async signIn(number = '13800000001'): Promise<AccountSnapshot> {
      phone = number
      const { challenge_id } = await program.call('sendSms', { phone: number })
      const login = { phone: number, challenge_id, code: program.codeOf(number) }
      return options.tour ? program.call('login', login) : signInKnowing(running.page, login)
    },

    /** The business helper's own page, which lies over the window. */
    async helperPage(): Promise<Page> {
      const browsers = [running.browser]
      for (const latest = Date.now() + 120_000; Date.now() < latest; ) {
        // In a visible run the helper has a browser of its own.
        const partitions = join(userData, 'chromium-partitions')
        if (browsers.length === 1 && existsSync(partitions)) {
          for (const profile of readdirSync(partitions))
            browsers.push(await connect(userData, join('chromium-partitions', profile)))
        }
        const pages = browsers.flatMap(browser => browser.contexts()).flatMap(context => context.pages())
        const page = pages.find(candidate => candidate.url().startsWith('http://127.0.0.1:'))
        if (page) return page
        await new Promise(resolve => setTimeout(resolve, 50))
      }
      throw new Error('The business helper has no page')
    },

    /** Ends the program properly, starts it again and signs the same user in. */
    async restart() {
      running.child.kill('SIGTERM')
      const code = await running.ended
      await close()
      running = await launch()
      if (phone) await program.signIn(phone)
      return code
    },

    /** Goes on with the program that an update has started in place of this one. */
    async follow(started: Omit<Started, 'socket'>) {
      await close()
      running = await joinProgram({ ...started, socket: running.socket })
    },

    /** A power cut: the main process dies, and with `browser` Chromium at the same moment. */
    async kill({ browser = false } = {}) {
      if (browser) for (const pid of childrenOf(running.child)) process.kill(pid, 'SIGKILL')
      running.child.kill('SIGKILL')
      await running.ended
      await close()
    },

    /** After `kill`: the next start on the same data. */
    async startAgain() {
      running = await launch()
      if (phone) await program.signIn(phone)
    },

    get isRunning() {
      return running.child.exitCode === null && running.child.signalCode === null
    },

    /**
     * For the next test: signed out on the first screen, with a new cloud at the old address and nothing left of what was
     * done before. Only for a program with a cloud of its own.
     */
    async renew(clock?: () => number) {
      const { page, dialogs } = running
      await program.call('logout')
      await dialogs.reset()
      // The connection stays, so what the test has set up on it is taken back.
      await page.context().unrouteAll({ behavior: 'ignoreErrors' })
      await page.unrouteAll({ behavior: 'ignoreErrors' })
      // Only what a test hears of: Playwright itself listens for the page's end, which ends whatever waits for it.
      for (const event of ['console', 'dialog', 'pageerror', 'request', 'response']) page.removeAllListeners(event)
      leaveQuestions(page)
      await page.mouse.move(0, 0)
      await program.call('saveSettings', { downloadDirectory: null })
      await page.evaluate(forgetEverything)
      await endCloud()
      const port = Number(new URL(cloud.origin).port)
      const next = await openCloud({ port, clock, onSms })
      cloud = next.cloud
      endCloud = next.end
      codes.clear()
      phone = null
      await page.evaluate(() => history.replaceState(null, '', '#/'))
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

/** A running program: the test's own child, or one that knows its process only. */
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
 * The usual screen at half the scale. Its size is given in device pixels, so pages measure 1920 × 1080 as ever. Without a
 * graphics card, the GPU process needs half the processor time for it.
 */
const COARSE = '{960x540 devicePixelRatio=0.5}'

/** One start of the program, without waiting for its window. */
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
  // Node is started first and changes its user then: it may lie where that user can't read.
  const change = `process.setgroups([]), process.setgid(${user}), process.setuid(${user})`
  const flags = user === undefined ? [] : [`--import=data:text/javascript,${change}`]
  const program = executable ? [] : [...flags, join(folder, dist, 'program.js')]
  return spawn(executable ?? process.execPath, program, {
    cwd: folder,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...(process.env.VITEST && !fine && { MORVIA_SHELL_SCREENS: COARSE }),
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

/** Playwright's defaults would take downloads away from the program, if it was the later one to say where they go. */
const connect = async (userData: string, profile?: string): Promise<Browser> =>
  chromium.connectOverCDP(await playwrightAddress(userData, profile), { isLocal: true, noDefaults: true })

/** Playwright answers before-unload questions while no listener is set; here the program answers them. */
const leaveQuestions = (page: Page) => void page.on('dialog', () => {})

const isThere = () => window.dovrelDesktop && document.getElementById('root')?.childElementCount

/**
 * In the page: nothing is blurred, and what would move for ever stands still. Where no graphics card draws, a spinner
 * takes a sixth of a processor, and the blur of a question above it a whole one. The bench and the pictures have both as
 * users do.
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

/** In the page: empties the browser's storage. */
async function forgetEverything() {
  // A kill sets the page's storage back to before this moment. The count of its writes must not have begun anew by then,
  // or the journal's entries would pass for older ones, and the next test would lose its latest drafts.
  const count = 'morvia-recent-writes:v1'
  const writes = localStorage.getItem(count)
  localStorage.clear()
  if (writes) localStorage.setItem(count, writes)
  sessionStorage.clear()
  for (const { name } of await indexedDB.databases()) if (name) indexedDB.deleteDatabase(name)
}

/** The main window's page once its interface runs. */
async function mainPage(browser: Browser): Promise<Page> {
  const context = browser.contexts()[0]
  if (!context) throw new Error('The browser has no pages')
  // Ends a hang, and nothing else: a busy machine takes several times as long for every step.
  context.setDefaultTimeout(120_000)
  for (;;) {
    const page = context.pages().find(candidate => /\/index\.html(#|$)/.test(candidate.url()))
    if (page) {
      leaveQuestions(page)
      if (process.env.VITEST) {
        await page.addInitScript(drawLittle)
        // Unlike an evaluation, it outlives a page that is just being replaced by another.
        await page.waitForFunction(drawLittle)
      }
      await page.waitForFunction(isThere)
      return page
    }
    await new Promise(resolve => setTimeout(resolve, 20))
  }
}

/** Signs in as somebody who has seen the tour. It begins with the first screen: the page itself has to note that in time. */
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
