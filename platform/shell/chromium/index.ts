import { mkdirSync } from 'node:fs'
import type { Server } from 'node:net'
import { join, resolve } from 'node:path'
import type { Call, DesktopShell, Display, Page, PageOptions, Window } from '../index.ts'
import { createBrowsers } from './browser/browsers.ts'
import type { Browser } from './browser/launch.ts'
import { type Folders, systemFolders } from './folders.ts'
import { takeInstance } from './instance.ts'
import { openPage, type PageServices } from './pages/page.ts'
import { createPartition, type Partition } from './partitions/partition.ts'
import { type Addresses, createAddresses, partitionLabel, storedSecret } from './serving/addresses.ts'
import { type Site, startServer } from './serving/server.ts'
import type { Socket } from './serving/sockets.ts'
import { createTargets } from './windows/targets.ts'
import { openWindow, type WindowHandle } from './windows/window.ts'

export type ChromiumShellOptions = {
  program: DesktopShell['program']
  /** In place of the operating system's own. */
  folders?: Partial<Folders>
  /** Without a display by default when there is none. */
  headless?: boolean
  /** The displays of a headless run, such as `{1920x1080 workAreaBottom=40}{1280x720}`. */
  screens?: string
  /** For tests: opens the browser to Playwright, and a socket under this name (see `testing.ts`). */
  debug?: { socket: string } | null
}

/** The desktop shell over the Chromium that the system has installed. */
export function createChromiumShell(options: ChromiumShellOptions): DesktopShell {
  const headless = options.headless ?? !process.env.DISPLAY
  const folders = { ...systemFolders(), ...options.folders }
  let userData = join(folders.appData, 'desktop-shell')

  const schemes = ['file']
  const partitions = new Map<string, Partition>()
  const answers = new Map<string, (call: Call, ...args: never[]) => unknown>()
  const answersNow = new Map<string, (call: Call) => unknown>()
  const windows = new Map<Page, WindowHandle>()
  const sockets = new Map<string, Socket>()

  let instance: Server | null = null
  let starting: Promise<void> | null = null
  let quitRule = (): 'go' | 'hold' => 'go'
  let endsWithoutWindows = true
  let displays: Display[] = []

  let secret = ''
  const server = once(() => startServer({ site, onSocket: (key, socket) => sockets.set(key, socket) }))
  const targets = createTargets()
  const browsers = createBrowsers({
    headless,
    userData: () => userData,
    port: async () => (await server()).port,
    firstPage: targets.firstPage,
    screens: options.screens ?? null,
    debug: !!options.debug,
    onGone(code) {
      console.error(`Chromium has ended unexpectedly (${code ?? 'killed'}).`)
      process.exit(1)
    },
  })

  function site(host: string): Site | null {
    for (const partition of partitions.values()) {
      const found = partition.addresses.host(host)
      if (!found) continue
      return {
        prefix: found.prefix,
        handler: partition.handler(found.scheme),
        headers: partition.headersFor,
        toBrowser: partition.addresses.toBrowser,
      }
    }
    return null
  }

  function partition(name = ''): Partition {
    const known = partitions.get(name)
    if (known) return known
    const addresses = once((): Addresses => {
      secret ||= storedSecret(userData)
      return createAddresses(partitionLabel(secret, name), schemes)
    })
    const created = createPartition({
      name,
      addresses,
      home: () => browsers.of(name),
      runningHome: () => browsers.running(name),
    })
    partitions.set(name, created)
    return created
  }

  const services: PageServices = {
    system: { platform: process.platform, arch: process.arch },
    claimSocket(key) {
      const socket = sockets.get(key)
      sockets.delete(key)
      return socket ?? null
    },
    call(page, caller, channel, args) {
      if (channel === '~size') return windows.get(page)?.contentResized(Number(args[0]), Number(args[1]))
      const handler = answers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return handler({ page, ...caller }, ...(args as never[]))
    },
    async answerNow(page, caller, channel) {
      return answersNow.get(channel)?.({ page, ...caller })
    },
  }

  async function openPageIn(browser: Browser, page: PageOptions, background?: string) {
    const own = partition(page.partition)
    const target = await targets.open(browser, own, background)
    return { target, handle: openPage(target, own, page, [], services) }
  }

  async function readDisplays() {
    const browser = await browsers.main()
    const { screenInfos } = await browser.send('Emulation.getScreenInfos')
    displays = screenInfos.map(screen => ({
      id: screen.id,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    }))
  }

  async function exit(code: number): Promise<never> {
    await browsers.end()
    ;(await server()).close()
    instance?.close()
    process.exit(code)
  }

  const shell = {
    program: options.program,
    get folders() {
      return { ...folders, userData }
    },
    setUserData(folder) {
      userData = resolve(folder)
    },
    describe() {},
    async single(onSecondLaunch) {
      mkdirSync(userData, { recursive: true, mode: 0o700 })
      instance = await takeInstance(userData, onSecondLaunch)
      return instance !== null
    },
    declareScheme(scheme) {
      schemes.push(scheme)
    },
    ready() {
      starting ??= readDisplays()
      return starting
    },
    onQuit(rule) {
      quitRule = rule
    },
    quit() {
      if (quitRule() === 'go') exit(0)
    },
    exit,
    stayWithoutWindows() {
      endsWithoutWindows = false
    },

    partition,
    async createWindow(window): Promise<Window> {
      const browser = await (window.hidden ? browsers.offscreen() : browsers.of(window.partition ?? ''))
      const { target, handle } = await openPageIn(browser, window, window.background)
      const opened = await openWindow(handle, target.system, window)
      windows.set(handle.page, opened)
      opened.window.on('closed', () => {
        windows.delete(handle.page)
        if (!window.hidden && endsWithoutWindows && windows.size === 0) shell.quit()
      })
      return opened.window
    },
    answer(channel, handler) {
      answers.set(channel, handler)
    },
    answerNow(channel, handler) {
      answersNow.set(channel, handler)
    },
    displays: () => displays,
    fetch,
  } as unknown as DesktopShell
  return shell
}

function once<T>(make: () => T): () => T {
  let made: { value: T } | null = null
  return () => {
    made ??= { value: make() }
    return made.value
  }
}
