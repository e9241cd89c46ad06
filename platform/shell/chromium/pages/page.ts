import type { Off, Page, PageOptions } from '../../index.ts'
import type { BlankWindow } from '../browser/blank.ts'
import type { Browser } from '../browser/launch.ts'
import type { Session } from '../browser/protocol.ts'
import { evaluate } from '../browser/protocol.ts'
import type { PageScript } from '../page-scripts.ts'
import type { Partition } from '../partitions/partitions.ts'
import { serveFile } from '../serving/files.ts'
import type { Socket } from '../serving/sockets.ts'
import { type Caller, createBridge, installWorlds } from './bridge.ts'
import { watchDownloads } from './downloads.ts'
import { watchFrames, watchLoads } from './frames.ts'
import { permitDocument, type RequestRules, watchRequests } from './requests.ts'

type Event = 'loaded' | 'crashed' | 'closed'

/** A page and what the window or view around it needs of it. */
export type PageHandle = BlankWindow & {
  page: Page
  browser: Browser
  /** Ends the page without asking it. */
  destroy(): void
  /** New documents wait for this step, too. */
  prepare(step: Promise<unknown>): void
  allowsNavigation(url: string): boolean
  toProgram(url: string): string
}

export type PageServices = {
  claimSocket(key: string): Socket | null
  /** Answers the page's bridge; channels that begin with "~" are the layer's own. */
  call(page: Page, caller: Caller, channel: string, args: unknown[]): unknown
  question(page: Page, caller: Caller, channel: string): Promise<unknown>
  system: { platform: string; arch: string }
}

/** Makes a blank window of the browser into one of the program's pages, while whatever is around it is set up, too. */
export function openPage(
  blank: BlankWindow & { browser: Browser },
  partition: Partition,
  options: PageOptions,
  /** The layer's own scripts beside the page. */
  own: PageScript[],
  services: PageServices,
): PageHandle {
  const { browser, session, targetId, system } = blank
  const { addresses } = partition
  const listeners: Record<Event, Set<() => void>> = { loaded: new Set(), crashed: new Set(), closed: new Set() }
  const emit = (event: Event) => {
    for (const listener of [...listeners[event]]) listener()
  }
  const frames = watchFrames(session, targetId)
  const names = { page: crypto.randomUUID(), beside: crypto.randomUUID() }
  let closed = false
  /** The blank page that the window began with is still in its history, where "back" would lead to it. */
  let isFresh = true
  let mayNavigate = (_: string) => true
  let onNewWindow = (_: string) => {}
  /** The program's own load, until the page is there. */
  let loading: string | null = null
  /** Where the page may go by now, and where it was last. */
  let approved = ''
  let settled = ''
  /** Permissions are decided before their document is there; the rule sees the page as it will be by then. */
  let arriving: string | null = null

  const destroy = () => void browser.tell('Target.closeTarget', { targetId })
  const page: Page = {
    get url() {
      return arriving ?? addresses.toProgram(frames.address())
    },
    get closed() {
      return closed
    },
    async load(url) {
      // Only a partition whose pages are files has any use for the user's files.
      if (url.startsWith('file:')) partition.serve('file', serveFile)
      const address = addresses.toBrowser(url)
      // The program's own server surely answers, and the answer is held until the page is set up. Any other address may
      // fail before that: the browser's error page would take the place of the first one, and the setting up never end.
      await (addresses.isOwn(address) ? holding : prepared)
      loading = url
      approved = url
      const { errorText, loaderId } = await session.send('Page.navigate', { url: address })
      if (errorText) throw new Error(`${errorText} (${url})`)
      // Within the same document nothing is loaded.
      if (loaderId) await loaded(loaderId)
      if (isFresh) await session.tell('Page.resetNavigationHistory')
      isFresh = false
    },
    send: (event, ...args) => bridge.emit(event, args),
    run: script => evaluate(session, script),
    async addStyle(css) {
      await evaluate(
        session,
        `{const sheet = new CSSStyleSheet; sheet.replaceSync(${JSON.stringify(css)})
        document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]}`,
      )
    },
    async capture(area) {
      const clip = area && { ...area, scale: 1 }
      const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip })
      return data ? Buffer.from(data, 'base64') : null
    },
    mayNavigate(rule) {
      mayNavigate = rule
    },
    onNewWindow(listener) {
      onNewWindow = listener
    },
    onDownload(rule, saved) {
      const off = watchDownloads({ browser, partition, targetId }, rule, saved)
      session.gone.then(async () => (await off)()).catch(() => {})
    },
    on(event, listener): Off {
      listeners[event].add(listener)
      return () => void listeners[event].delete(listener)
    },
    // The browser is started without any throttling.
    setThrottle() {},
    focus() {
      if (system) system.takeKeyboard().catch(() => {})
      else session.tell('Page.bringToFront')
    },
    close: destroy,
  }

  const bridge = createBridge({
    session,
    frames,
    addresses,
    entry: names.beside,
    claimSocket: services.claimSocket,
    call: (caller, channel, args) => services.call(page, caller, channel, args),
  })
  const loaded = watchLoads(session, targetId, () => frames.address() && emit('loaded'))
  const rules: RequestRules = {
    partition,
    prepared: () => prepared,
    mainFrame: targetId,
    mayNavigate(url: string, redirected: boolean) {
      const isOwn = !redirected && loading !== null && isSameDocument(loading, url)
      const isAllowed = isOwn || mayNavigate(url)
      if (isAllowed) approved = url
      return isAllowed
    },
    permit: (url: string) =>
      permitDocument(browser, partition, url, wish => {
        arriving = url
        try {
          return partition.rules.allow({ ...wish, page, mainFrame: true, url })
        } finally {
          arriving = null
        }
      }),
    answer: (channel: string, mainFrame: boolean) =>
      services.question(page, { mainFrame, url: page.url }, channel).catch(() => null),
  }

  session.on('Page.frameNavigated', ({ frame }) => {
    const { url } = page
    // The blank page may arrive when the program's first load is already under way.
    if (frame.id !== targetId || !url) return
    loading = null
    if (frame.unreachableUrl) return
    // Some addresses, such as blank pages and blobs, are never held by the request rules: the page is taken back.
    if (isSameDocument(url, approved) || mayNavigate(url)) settled = url
    else if (settled) page.load(settled).catch(() => {})
  })
  session.on('Page.javascriptDialogOpening', async ({ type, message }) => {
    if (type === 'beforeunload' || !browser.headless) return
    // Nobody sees the browser's own box, and the page stands still until it's answered.
    const accept = await rules.answer(`~${type === 'alert' ? type : 'confirm'} ${message}`, true)
    session.tell('Page.handleJavaScriptDialog', { accept: accept === true })
  })
  session.on('Inspector.targetCrashed', () => emit('crashed'))
  session.gone.then(() => {
    closed = true
    emit('closed')
  })

  /** Frames of other sites live in processes of their own, which wait until they're under the same rules. */
  async function supervise(part: Session, holding = watchRequests(part, rules)): Promise<void> {
    part.on('Page.windowOpen', ({ url }) => onNewWindow(addresses.toProgram(url)))
    part.on('Target.attachedToTarget', ({ sessionId }) => {
      const inner = browser.session(sessionId)
      supervise(inner).catch(() => {})
      inner.tell('Runtime.runIfWaitingForDebugger')
    })
    const filter = partition.rules.filter ? undefined : [{ type: 'iframe' }]
    await Promise.all([
      holding,
      part.send('Page.enable'),
      part.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }),
      options.scripts === false && part.send('Emulation.setScriptExecutionDisabled', { value: true }),
    ])
  }
  const holding = watchRequests(session, rules)
  // All of it must be in force before the first document arrives: that may start another process for the page, which is
  // told only what has been answered. The browser answers some of it once it has started the page's first process.
  let prepared: Promise<unknown> = Promise.all([
    supervise(session, holding),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    session.send('Runtime.enable'),
    // Else every error that a page creates, caught or not, has the lines of its whole script counted for a stack that is
    // never read here. The error's own `stack` stays.
    session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    (own.length > 0 || options.bridge) &&
      installWorlds(session, options, { names, label: addresses.label, system: services.system, own }),
  ])
  // The page's first load fails with it.
  prepared.catch(() => {})
  return {
    ...blank,
    page,
    destroy,
    prepare(step) {
      prepared = Promise.all([prepared, step])
      prepared.catch(() => {})
    },
    allowsNavigation: url => mayNavigate(url),
    toProgram: addresses.toProgram,
  }
}

const documentOf = (url: string) => (URL.parse(url)?.href ?? url).replace(/#.*$/, '')
const isSameDocument = (one: string, other: string) => documentOf(one) === documentOf(other)
