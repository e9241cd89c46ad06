import type { Off, Page, PageOptions } from '../../index.ts'
import type { Browser } from '../browser/launch.ts'
import type { Protocol, Session } from '../browser/protocol.ts'
import type { PageScript } from '../page-scripts.ts'
import type { Partition } from '../partitions/partition.ts'
import type { Socket } from '../serving/sockets.ts'
import { type Caller, createBridge } from './bridge.ts'
import { watchFrames } from './frames.ts'
import { permitDocument } from './permissions.ts'
import { watchRequests } from './requests.ts'
import { installWorlds } from './worlds.ts'

type Event = 'loaded' | 'crashed' | 'closed'

/** A page and what the window or view around it needs of it. */
export type PageHandle = {
  page: Page
  session: Session
  browser: Browser
  targetId: string
  /** Ends the page without asking it. */
  destroy(): void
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

/** Makes a blank target of the browser into one of the program's pages. */
export async function openPage(
  target: { browser: Browser; session: Session; targetId: string },
  partition: Partition,
  options: PageOptions,
  /** The layer's own scripts beside the page. */
  own: PageScript[],
  services: PageServices,
): Promise<PageHandle> {
  const { browser, session, targetId } = target
  const { addresses } = partition
  const listeners: Record<Event, Set<() => void>> = { loaded: new Set(), crashed: new Set(), closed: new Set() }
  const emit = (event: Event) => {
    for (const listener of [...listeners[event]]) listener()
  }
  const frames = watchFrames(session, targetId)
  const names = { page: crypto.randomUUID(), beside: crypto.randomUUID() }
  let closed = false
  let mayNavigate = (_: string) => true
  let onNewWindow = (_: string) => {}
  /** The program's own load, until the page is there. */
  let loading: string | null = null
  /** Where the page may go by now, and where it was last. */
  let approved = ''
  let settled = ''

  const page: Page = {
    get url() {
      return addresses.toProgram(frames.address())
    },
    get closed() {
      return closed
    },
    async load(url) {
      const address = addresses.toBrowser(url)
      loading = url
      approved = url
      const { errorText, loaderId } = await session.send('Page.navigate', { url: address })
      if (errorText) throw new Error(`${errorText} (${url})`)
      // Within the same document nothing is loaded.
      if (loaderId) await loads.finished(loaderId)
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
      const { data } = await session.send('Page.captureScreenshot', {
        format: 'png',
        captureBeyondViewport: false,
        clip,
      })
      return data ? Buffer.from(data, 'base64') : null
    },
    mayNavigate(rule) {
      mayNavigate = rule
    },
    onNewWindow(listener) {
      onNewWindow = listener
    },
    on(event, listener): Off {
      listeners[event].add(listener)
      return () => void listeners[event].delete(listener)
    },
    // The browser is started without any throttling.
    setThrottle() {},
    focus: () => void session.tell('Page.bringToFront'),
    close: () => destroy(),
  }
  const destroy = () => void browser.tell('Target.closeTarget', { targetId })

  const bridge = createBridge({
    session,
    frames,
    addresses,
    entry: names.beside,
    claimSocket: services.claimSocket,
    call: (caller, channel, args) => services.call(page, caller, channel, args),
  })

  const rules = {
    partition,
    mainFrame: targetId,
    mayNavigate(url: string, redirected: boolean) {
      const isAllowed = (!redirected && loading !== null && isSameDocument(loading, url)) || mayNavigate(url)
      if (isAllowed) approved = url
      return isAllowed
    },
    permit: (url: string) => permitDocument(browser, partition, page, url),
    answer: (channel: string, mainFrame: boolean) =>
      services.question(page, { mainFrame, url: page.url }, channel).catch(() => null),
  }
  const loads = watchLoads(session, targetId, () => frames.address() && emit('loaded'))

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId) return
    const { url } = page
    loading = null
    if (!url || frame.unreachableUrl) return
    // Some addresses, such as blank pages and blobs, are never held by the request rules: the page is taken back.
    if (isSameDocument(url, approved) || mayNavigate(url)) settled = url
    else if (settled) page.load(settled).catch(() => {})
  })
  session.on('Page.windowOpen', ({ url }) => onNewWindow(addresses.toProgram(url)))
  session.on('Inspector.targetCrashed', () => emit('crashed'))
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    // A frame in a process of its own waits until it's under the same rules.
    const inner = browser.session(sessionId)
    watchRequests(inner, rules).catch(() => {})
    inner.tell('Runtime.runIfWaitingForDebugger')
  })
  session.gone.then(() => {
    closed = true
    emit('closed')
  })

  const filter = partition.rules.filter ? undefined : [{ type: 'iframe' }]
  // All of it must be in force before the first navigation: that may start another process for the page, which is told
  // only what has been answered.
  await Promise.all([
    watchRequests(session, rules),
    session.send('Page.enable'),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    session.send('Runtime.enable'),
    session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }),
    options.scripts === false && session.send('Emulation.setScriptExecutionDisabled', { value: true }),
    (own.length > 0 || options.bridge) &&
      installWorlds(session, options, { names, label: addresses.label, system: services.system, own }),
  ])
  return {
    page,
    session,
    browser,
    targetId,
    destroy,
    allowsNavigation: url => mayNavigate(url),
    toProgram: addresses.toProgram,
  }
}

const isSameDocument = (one: string, other: string) => one.replace(/#.*$/, '') === other.replace(/#.*$/, '')

/** Tells when a navigation's document has loaded with everything in it. */
function watchLoads(session: Session, mainFrame: string, onLoad: () => void) {
  let last = ''
  const waiting = new Map<string, { resolve(): void; reject(error: Error): void }>()
  const fail = (message: string, except = '') => {
    for (const [loaderId, { reject }] of waiting) if (loaderId !== except) reject(new Error(message))
  }
  session.on('Page.frameNavigated', ({ frame }) => frame.id === mainFrame && fail('net::ERR_ABORTED', frame.loaderId))
  session.gone.then(() => fail('The page has closed'))
  session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrame || name !== 'load') return
    last = loaderId
    waiting.get(loaderId)?.resolve()
    onLoad()
  })
  return {
    async finished(loaderId: string) {
      if (loaderId === last) return
      const loaded = new Promise<void>((resolve, reject) => waiting.set(loaderId, { resolve, reject }))
      await loaded.finally(() => waiting.delete(loaderId))
    },
  }
}

/** Runs a script in the page's own world and waits for its value. */
export async function evaluate<T>(
  session: Session,
  expression: string,
  options: Partial<Protocol.Runtime.evaluateParameters> = {},
): Promise<T> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    ...options,
  })
  if (exceptionDetails) {
    const text =
      exceptionDetails.exception?.description ?? String(exceptionDetails.exception?.value ?? exceptionDetails.text)
    throw new Error(text.replace(/\n\s+at [\s\S]*$/, '').replace(/^(Uncaught )?Error: /, ''))
  }
  return result.value as T
}
