import { messageOf } from '#common/failure.ts'
import type { Off, Page, PageOptions } from '../../index.ts'
import type { BlankWindow } from '../browser/blank.ts'
import type { Browser } from '../browser/launch.ts'
import type { Session } from '../browser/protocol.ts'
import { evaluate } from '../browser/protocol.ts'
import type { PageScript } from '../page-scripts.ts'
import type { Partition } from '../partitions/partitions.ts'
import { serveFile } from '../serving/files.ts'
import type { Socket } from '../serving/sockets.ts'
import { type Caller, createBridge, installFrameScript, installWorlds } from './bridge.ts'
import { watchDownloads } from './downloads.ts'
import { watchFrames, watchLoads } from './frames.ts'
import { permitDocument, type RequestRules, watchRequests } from './requests.ts'

type Event = 'loaded' | 'crashed' | 'closed'

/** The frame of the window's page that holds a view's page. */
export type ViewFrame = {
  /** The address of the window's page, in the browser's form. */
  around(): string
  /** `asks`: leaves the keyboard to the content, an open dialog or a menu of the window's page. */
  focus(asks: boolean): void
  /** Tells the window's page that the user has pressed the view. */
  pressed(): void
  remove(): void
}

/** A page with what its window or view needs to control it. */
export type PageHandle = BlankWindow & {
  page: Page
  browser: Browser
  /** Resolves to the frame that begins at this address. */
  frameAt(address: string): Promise<{ session: Session; targetId: string }>
  /** Closes the page without its `beforeunload` question. */
  destroy(): void
  /** Adds a step that must finish before the page loads a new document. */
  prepare(step: Promise<unknown>): void
  allowsNavigation(url: string): boolean
  toProgram(url: string): string
  /** The page's URL in the browser's form. */
  address(): string
}

export type PageServices = {
  claimSocket(key: string): Socket | null
  /** Handles calls from the page's bridge; channels that start with "~" are the shell's own. */
  call(page: Page, caller: Caller, channel: string, args: unknown[]): unknown
  question(page: Page, caller: Caller, channel: string): Promise<unknown>
  system: { platform: string; arch: string }
}

/**
 * Turns a blank browser window, or a blank frame for a view, into one of the program's pages. The set-up continues after
 * the return: see `prepared`.
 */
export function openPage(
  blank: BlankWindow & { browser: Browser; frame?: ViewFrame },
  partition: Partition,
  options: PageOptions,
  /** The shell's own scripts for the isolated world. */
  own: PageScript[],
  services: PageServices,
): PageHandle {
  const { browser, session, targetId, frame } = blank
  const isView = frame !== undefined
  const { addresses } = partition
  const listeners: Record<Event, Set<() => void>> = { loaded: new Set(), crashed: new Set(), closed: new Set() }
  const emit = (event: Event) => {
    for (const listener of [...listeners[event]]) listener()
  }
  const frames = watchFrames(session, targetId)
  const names = { page: crypto.randomUUID(), beside: crypto.randomUUID() }
  let closed = false
  /** Whether the initial blank page is still in the history, where "back" would lead to it. */
  let isFresh = true
  let mayNavigate = (_: string) => true
  let onNewWindow = (_: string) => {}
  /** The URL of the program's own load, until its document has arrived. */
  let loading: string | null = null
  /** The last URL that was allowed, and the last one that was reached. */
  let approved = ''
  let settled = ''
  /** The URL of a document whose permissions are being decided before it arrives: `page.url` returns it meanwhile. */
  let arriving: string | null = null

  /** Whether the last document that has arrived is the browser's own page about a failure. */
  let hasFailed = false
  /** What to do with the frames that are awaited: by address, and by id once they have one. */
  const awaited = new Map<string, (found: { session: Session; targetId: string }) => void>()

  const destroy = () => (frame ? frame.remove() : void browser.tell('Target.closeTarget', { targetId }))
  async function navigate(address: string) {
    const { errorText, loaderId } = await session.send('Page.navigate', { url: address })
    if (errorText) throw new Error(errorText)
    // There is no loader for a navigation within the document.
    if (loaderId) await loaded(loaderId)
    if (isFresh) await session.tell('Page.resetNavigationHistory')
    isFresh = false
  }
  const hasDocument = session.once('Page.frameNavigated')
  /** Keeps a view's documents out of the window's history, where "back" would lead from one to the other. */
  async function replace(address: string) {
    // Without a document the frame runs no script: its blank one may come late.
    await hasDocument
    const begun = session.once('Page.frameStartedNavigating')
    await evaluate(session, `location.replace(${JSON.stringify(address)})`)
    await loaded((await begun).loaderId)
    if (hasFailed) throw new Error('net::ERR_FAILED')
  }
  const page: Page = {
    get url() {
      return arriving ?? addresses.toProgram(frames.address())
    },
    get closed() {
      return closed
    },
    async load(url) {
      // Only partitions that load pages from files may read files.
      if (url.startsWith('file:')) partition.serve('file', serveFile)
      const address = addresses.toBrowser(url)
      // The shell's own server always answers, and its response is held until the page is prepared, so the load can
      // start early. Another URL may fail before that, and the browser's error page would disrupt the preparation.
      await (addresses.isOwn(address) ? intercepting : prepared)
      loading = url
      approved = url
      const ended = session.gone.then(() => Promise.reject(new Error('The page has closed')))
      await Promise.race([isView ? replace(address) : navigate(address), ended]).catch(error => {
        throw new Error(`${messageOf(error)} (${url})`)
      })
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
    // Does nothing: throttling is disabled for the whole browser.
    setThrottle() {},
    focus() {
      if (frame) frame.focus(false)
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
      permitDocument({ browser, partition, url, around: frame?.around() }, wish => {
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
    // The blank page may arrive after the program's first load has begun.
    if (frame.id !== targetId || !url) return
    loading = null
    hasFailed = frame.unreachableUrl !== undefined
    if (hasFailed) return
    // Some URLs, such as about:blank and blobs, bypass the request rules: the page is sent back then.
    if (isSameDocument(url, approved) || mayNavigate(url)) settled = url
    else if (settled) page.load(settled).catch(() => {})
  })
  session.on('Page.javascriptDialogOpening', async ({ type, message }) => {
    if (type === 'beforeunload' || !browser.headless || isView) return
    // The browser's own dialog is invisible here and blocks the page until it's answered.
    const accept = await rules.answer(`~${type === 'alert' ? type : 'confirm'} ${message}`, true)
    session.tell('Page.handleJavaScriptDialog', { accept: accept === true })
  })
  session.on('Inspector.targetCrashed', () => emit('crashed'))
  session.gone.then(() => {
    closed = true
    emit('closed')
  })

  const hasScripts = own.length > 0 || options.bridge !== undefined

  /** Applies the rules to a session. Frames of other sites run in their own processes, which are paused until then. */
  async function supervise(part: Session, intercepting = watchRequests(part, rules)): Promise<void> {
    part.on('Page.windowOpen', ({ url }) => onNewWindow(addresses.toProgram(url)))
    part.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId: id } }) => {
      const inner = browser.session(sessionId)
      const take = awaited.get(id)
      if (take) return take({ session: inner, targetId: id })
      supervise(inner).catch(() => {})
      if (hasScripts) installFrameScript(inner, { system: services.system, isView })
      inner.tell('Runtime.runIfWaitingForDebugger')
    })
    const filter = partition.rules.filter ? undefined : [{ type: 'iframe' }]
    await Promise.all([
      intercepting,
      part.send('Page.enable'),
      part.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }),
      options.scripts === false && part.send('Emulation.setScriptExecutionDisabled', { value: true }),
    ])
  }
  // A frame's own session has no address yet when it begins: this event before it names the frame.
  session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    const take = awaited.get(url)
    if (take) awaited.set(frameId, take)
  })
  const intercepting = watchRequests(session, rules)
  // All commands must be answered before the first document arrives: it may start a new renderer process, which
  // inherits only those. The browser answers some of them after it has started the page's first process.
  let prepared: Promise<unknown> = Promise.all([
    supervise(session, intercepting),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    session.send('Runtime.enable'),
    // Saves time for every error that a page creates: without it the browser computes line numbers for a stack trace
    // that isn't used here. The error's own `stack` isn't affected.
    session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    hasScripts &&
      installWorlds(session, options, { names, label: addresses.label, system: services.system, isView, own }),
  ])
  // The page's first load reports the failure.
  prepared.catch(() => {})
  return {
    ...blank,
    page,
    destroy,
    frameAt: address =>
      new Promise(resolve => {
        awaited.set(address, found => {
          awaited.delete(address)
          awaited.delete(found.targetId)
          resolve(found)
        })
      }),
    prepare(step) {
      prepared = Promise.all([prepared, step])
      prepared.catch(() => {})
    },
    allowsNavigation: url => mayNavigate(url),
    toProgram: addresses.toProgram,
    address: frames.address,
  }
}

const documentOf = (url: string) => (URL.parse(url)?.href ?? url).replace(/#.*$/, '')
const isSameDocument = (one: string, other: string) => documentOf(one) === documentOf(other)
