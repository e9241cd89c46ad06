/*
 * Assembles the desktop shell from its parts and holds the state they share: open windows and
 * views, the quit rule, and the start and exit that happen once. Pages reach the program through
 * channels, whose handlers look the calling page up in these maps. The last shown window's
 * closing, `quit` without windows and the browser's end all lead to `leave`, which asks the quit
 * rule before `exit` tears everything down. The data folder and schemes are read late through
 * closures, so a program sets them before it calls `single` and `ready`.
 */
import { mkdir } from 'node:fs/promises'
import type { Server } from 'node:net'
import { join, resolve } from 'node:path'
import { Failure } from '#common/failure.ts'
import type { DesktopShell, Page, PageOptions, View, Window } from '../index.ts'
import { createBrowsers } from './browser/browsers.ts'
import type { Browser } from './browser/launch.ts'
import { createDialogs } from './desktop/dialogs.ts'
import { createDisplays } from './desktop/displays.ts'
import { createHiddenPage } from './desktop/hidden-page.ts'
import { createMenu } from './desktop/menu.ts'
import { createOpening } from './desktop/opening.ts'
import { createBoxes, pickFiles } from './desktop/own-dialogs.ts'
import { createScriptedUser } from './desktop/scripted-user.ts'
import { type Folders, hasDisplay, systemFolders } from './folders.ts'
import { takeInstance } from './instance.ts'
import type { PageScript } from './page-scripts.ts'
import { createChannels } from './pages/bridge.ts'
import { openPage, type PageServices } from './pages/page.ts'
import { createPartitions } from './partitions/partitions.ts'
import { startServer } from './serving/server.ts'
import { createSocketClaims } from './serving/sockets.ts'
import { createViewFrames, openView, type ViewHandle } from './windows/view.ts'
import { openWindow, type WindowHandle } from './windows/window.ts'

export type ChromiumShellOptions = {
  program: DesktopShell['program']
  /** Override the operating system's folders. */
  folders?: Partial<Folders>
  /** By default true where there is no display. */
  headless?: boolean
  /** More flags for the browser of a headless run, such as `--screen-info={1920x1080 workAreaBottom=40}{1280x720}`. */
  flags?: readonly string[]
  /** For tests: enables Playwright's access, and a socket of this name (see `testing.ts`). */
  debug?: { socket: string } | null
}

/** How long the program may still save its work after the browser has crashed. */
const LAST_WORK_MS = 35_000

/** The desktop shell on top of an installed Chromium browser. */
export function createChromiumShell(options: ChromiumShellOptions): DesktopShell {
  // An explicit `false` wins over the missing display, because `??` replaces just null and
  // undefined.
  const headless = options.headless ?? !hasDisplay()
  const folders = { ...systemFolders(), ...options.folders }
  // The partitions and the browsers' options refer to this same array, so `declareScheme` must add
  // to it and not replace it.
  const schemes = ['file']
  const windows = new Map<Page, WindowHandle>()
  const views = new Map<View, ViewHandle>()
  const viewFrames = createViewFrames()
  /** Called when the program exits. */
  const closers: (() => void)[] = []

  let userData = join(folders.appData, 'desktop-shell')
  let about = { name: '', version: '', notice: '' }
  let starting: Promise<void> | null = null
  let hasLaunched = () => {}
  const launched = new Promise<void>(resolve => {
    hasLaunched = resolve
  })
  // Set by the first `exit`. Later calls get the same promise, and their exit codes are ignored.
  let leaving: Promise<never> | null = null
  let quitRule = (): 'go' | 'hold' => 'go'
  let endsWithoutWindows = true
  let quitting = false
  let failed = false

  const sockets = createSocketClaims()
  const scriptedUser = createScriptedUser()
  // The hidden page, the partitions and the browsers need each other. They are passed as functions
  // because `partitions` and `browsers` aren't initialised yet here: reading them directly would
  // throw.
  const hiddenPage = createHiddenPage({ browser: () => browsers.main(), addresses: () => partitions.ownAddresses() })
  const partitions = createPartitions({
    userData: () => userData,
    schemes,
    browsers: () => browsers,
    ownHandler: hiddenPage.handler,
  })
  let server: ReturnType<typeof startServer> | null = null
  const browsers = createBrowsers({
    headless,
    userData: () => userData,
    async port() {
      // Stores the promise and not the finished server, so that calls made during the start share
      // one server.
      server ??= startServer({ site: partitions.site, onSocket: sockets.receive })
      return (await server).port
    },
    name: () => about.name || 'Chromium',
    scheme: () => schemes.at(-1) ?? 'file',
    flags: ['--screen-info={1920x1080}', ...(options.flags ?? [])],
    debug: !!options.debug,
    onLaunch: () => hasLaunched(),
    onGone(code, lastWords) {
      failed = code !== 0
      if (failed) console.error(`浏览器意外退出，程序即将结束。它最后的输出是：\n${lastWords || '（无）'}`)
      // A fallback for a quit rule that answers `hold` and then doesn't exit. `leave` asks the
      // rule at once, while this timer ends the program after 35 seconds at the latest. `unref`
      // keeps the timer from holding up a process that is otherwise done.
      setTimeout(() => exit(1), LAST_WORK_MS).unref()
      leave()
    },
  })
  const displays = createDisplays(browsers)
  const opening = createOpening({ headless, scriptedUser })
  const boxes = createBoxes({ openWindow: openBoxWindow })
  const dialogs = createDialogs({
    headless,
    scriptedUser,
    own: {
      message: async (owner, asked) => boxes.message(handleOf(owner)?.page ?? null, asked),
      async openFiles(owner, asked) {
        const handle = handleOf(owner)
        if (!handle) throw new Error('No window can ask for files')
        return pickFiles(handle, asked)
      },
    },
  })
  closers.push(dialogs.dismissAll)
  const menu = createMenu({
    quit,
    // Reads `about` at the time of the click, so a later `describe` still counts.
    about: () => void dialogs.message(null, { title: about.name, message: about.name, detail: about.version }),
    tell: view => {
      for (const { page } of windows.values()) page.send('~menu', view)
    },
  })
  const ownerOf = (page: Page) => windows.get(page)?.window ?? null
  const channels = createChannels({
    calls: {
      '~size': (page, width, height) => windows.get(page)?.contentResized(Number(width), Number(height)),
      '~press': page => viewOf(page)?.frame.pressed(),
      '~boxes': page => boxes.view(page),
      '~box-drawn': (_, id) => boxes.drawn(String(id)),
      '~box-answer': (page, id, button) => boxes.answer(page, String(id), Number(button)),
      // A view needs only its fields' menu; the rest belongs to the window.
      '~menu': page => menu.view().filter(({ isForFields }) => isForFields || !viewOf(page)),
      '~menu-click': (page, path) => menu.click(String(path), windows.get(page) ?? viewOf(page) ?? null),
    },
    questions: {
      '~alert': (page, message) => dialogs.message(ownerOf(page), { title: about.name, message }),
      '~confirm': async (page, message) => {
        const buttons = ['确定', '取消']
        // The answer is a button's index: 0 is the confirming one, and any other answer counts as
        // a refusal.
        return (await dialogs.message(ownerOf(page), { title: about.name, message, buttons })) === 0
      },
    },
  })

  /**
   * Message boxes come first, so that they get the keys before the menu. Otherwise `alert` and `confirm` ask the
   * program: a page that is blocked by them can't draw a box.
   */
  const frameScripts: PageScript[] = [headless ? 'asked-boxes' : 'message-boxes', 'view-frames', 'window-frame']
  // Hidden windows are left out, so they neither keep the program running nor own a dialog or a
  // view.
  const shownWindows = () => [...windows.values()].filter(({ isHidden }) => !isHidden)
  // Falls back to the first shown window for a null or unknown owner. Undefined if no window is
  // shown.
  const handleOf = (owner: Window | null) => (owner && windows.get(owner.page)) ?? shownWindows()[0]
  const viewOf = (page: Page) => [...views.values()].find(handle => handle.page === page)

  /** Closes the windows, which their pages may refuse. The program ends with the last one. */
  function quit() {
    // Makes the last window's closing end the program even after `stayWithoutWindows`. `leave` is
    // called from here only if nothing is open; otherwise the `closed` handlers do it.
    quitting = true
    const open = shownWindows()
    for (const { window } of open) window.close()
    if (open.length === 0) leave()
  }
  function leave() {
    // On `hold` nothing more happens here: the program has to call `exit` itself when it is done.
    if (quitRule() === 'go') exit(0)
  }
  function exit(code: number): Promise<never> {
    // The browsers end first, while the server can still answer them. After a crash a code of 0
    // becomes 1, so that `leave` doesn't report success, but a code such as 3 stays.
    leaving ??= browsers.end().then(async () => {
      if (server) (await server).close()
      for (const close of closers) close()
      return process.exit(failed ? code || 1 : code)
    })
    return leaving
  }

  async function openDebugPort(socket: string) {
    const { openTestPort } = await import('./test-port.ts')
    const port = openTestPort(socket, scriptedUser, path => menu.click(path, shownWindows()[0] ?? null))
    closers.push(() => port.close())
  }

  /** Shows a failure before the first window as a dialog: an installed program has no visible output. */
  async function withFailureDialog<T>(step: Promise<T>): Promise<T> {
    try {
      return await step
    } catch (error) {
      const isUnseen = options.program.packaged && !headless && windows.size === 0
      // A dialog that fails itself is ignored, so that the caller still gets the original error.
      if (isUnseen && error instanceof Failure) await dialogs.tell(about.name, error.message).catch(() => {})
      throw error
    }
  }

  async function open(browser: Browser, page: PageOptions, scripts: PageScript[]) {
    const partition = partitions.partition(page.partition)
    const blank = await browsers.blankWindow(browser, await partition.contextIn(browser))
    return openPage({ browser, ...blank }, partition, page, withQuietLinks(browser, scripts), services)
  }
  const withQuietLinks = (browser: Browser, scripts: PageScript[]): PageScript[] =>
    browser.headless ? scripts : [...scripts, 'quiet-links']
  const services: PageServices = {
    system: { platform: process.platform, arch: process.arch },
    claimSocket: sockets.claim,
    call: channels.call,
    question: channels.question,
  }

  /** Opens a window only for a message box. */
  async function openBoxWindow(title: string): Promise<Page> {
    const handle = await open(await browsers.main(), {}, ['message-boxes', 'window-frame'])
    const { x, y, width, height } = displays.displays()[0]?.workArea ?? { x: 0, y: 0, width: 1000, height: 700 }
    const size = { width: 560, height: 360 }
    // Centres the box in the work area. With the fallback of 1000 by 700, x is (1000 - 560) / 2 =
    // 220 and y is (700 - 360) / 2 = 170.
    const bounds = { ...size, x: x + (width - size.width) / 2, y: y + (height - size.height) / 2 }
    // The window isn't added to `windows`, so closing a message box can't count as closing the
    // program's last window.
    await openWindow(handle, { bounds, title, views: () => undefined })
    await handle.page.load('data:text/html;charset=utf-8,')
    await handle.page.run(`document.title = ${JSON.stringify(title)}; 0`)
    return handle.page
  }

  return {
    program: options.program,
    get folders() {
      return { ...folders, userData }
    },
    setUserData(folder) {
      userData = resolve(folder)
    },
    describe({ name, about: more }) {
      // A missing or empty name keeps the previous one.
      about = { ...about, ...(name && { name }), ...more }
    },
    async single(onSecondLaunch) {
      const instance: Server | null = await withFailureDialog(takeInstance(userData, onSecondLaunch))
      // The lock's server stays open until `exit`, so later launches can reach this process.
      if (instance) closers.push(() => instance.close())
      return instance !== null
    },
    declareScheme: scheme => void schemes.push(scheme),
    ready() {
      // Opened on the first call only. An error here is logged and doesn't stop the start.
      if (!starting && options.debug) openDebugPort(options.debug.socket).catch(error => console.error(error))
      // New accounts without a desktop have no Downloads folder yet.
      const downloads = mkdir(folders.downloads, { recursive: true }).catch(() => {})
      // `finally` settles `launched` after a failed start too, so nothing waits for it forever.
      starting ??= withFailureDialog(downloads.then(displays.start)).finally(hasLaunched)
      return starting
    },
    launched,

    onQuit(rule) {
      quitRule = rule
    },
    quit,
    exit,
    stayWithoutWindows() {
      endsWithoutWindows = false
    },

    partition: partitions.partition,
    async createWindow(wanted): Promise<Window> {
      // Hidden windows live in the offscreen browser and get no frame scripts, as nobody sees a
      // frame or a menu there.
      const browser = await (wanted.hidden ? browsers.offscreen() : browsers.main())
      const handle = await withFailureDialog(open(browser, wanted, wanted.hidden ? [] : frameScripts))
      const opened = await openWindow(handle, { ...wanted, views: view => views.get(view) })
      windows.set(handle.page, opened)
      opened.window.on('closed', () => {
        // The window must go before the count. With two shown windows, the first closing finds one
        // left and the program stays; the second finds none and may leave.
        windows.delete(handle.page)
        const isLast = !opened.isHidden && shownWindows().length === 0
        if (isLast && (endsWithoutWindows || quitting)) leave()
      })
      return opened.window
    },
    async createView(wanted) {
      const [window] = shownWindows()
      if (!window) throw new Error('There is no window for the view')
      const { browser } = window
      // `change` goes to the view's handle, while the rest describes the blank frame that becomes
      // the page.
      const { change, ...blank } = await viewFrames.open(window)
      const scripts = withQuietLinks(browser, ['view-frame', 'window-frame'])
      const handle = openPage({ browser, ...blank }, partitions.partition(wanted.partition), wanted, scripts, services)
      // Releases a frame that is paused for the debugger. It has to follow `openPage`, so that the
      // page is set up before its own scripts run.
      handle.session.tell('Runtime.runIfWaitingForDebugger')
      const opened = openView(handle, blank.frame, change)
      views.set(opened.view, opened)
      handle.page.on('closed', () => views.delete(opened.view))
      return opened.view
    },
    answer: channels.answer,
    answerNow: channels.answerNow,

    displays: displays.displays,
    cursor: displays.cursor,
    onDisplays: displays.onDisplays,
    openDialog: dialogs.openDialog,
    saveDialog: dialogs.saveDialog,
    message: dialogs.message,
    ...opening,
    copy: hiddenPage.copy,
    recode: hiddenPage.recode,
    // The browser itself asks the user when the system requires it.
    microphone: async () => 'granted',
    setMenu: menu.set,
    fetch: globalThis.fetch,
  }
}
