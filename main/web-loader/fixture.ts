/** The loader with a real store and fake windows, whose behaviour a test sets. */
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { DesktopShell, Page, Partition, Window } from '#platform/shell/index.ts'
import { setUp as storeSetUp } from '../web-resources/store/fixture.ts'
import type { ResourceClient } from './client.ts'
import { createWebLoader, type WebLoader } from './loader.ts'

type Shown = { page: Page; url: string; crash(): void }
/** The behaviour of a loaded page. */
export type Behaviour = (loader: WebLoader, shown: Shown) => void

/**
 * Reports as the main window's page does, straight to the loader.
 */
export const draws: Behaviour = loader => void loader.ready(loader.info())
/**
 * Reports as a page on trial: it asks for its info and hands the answer back as the sign that it
 * is ready. An error thrown here makes `load` reject.
 */
export const drawsUnseen: Behaviour = (loader, { page, url }) => {
  if (!loader.isProbe({ page, mainFrame: true, url })) throw new Error('The trial is not known')
  loader.probeRequest('dovrel:web-resource-ready', loader.probeRequest('dovrel:web-resource-info', undefined))
}
/**
 * Loads without an error but never reports, so only the loader's time limits can end the wait.
 */
export const staysBlank: Behaviour = () => {}

export async function setUp() {
  const place = await storeSetUp()
  // Only these two are faked, and only after the store is set up; all other timing stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // One handler for each partition name, with "" for the main window's. `ask` looks them up here.
  const handlers = new Map<string, Parameters<Partition['serve']>[1]>()
  // Read anew at each use, so a test may replace any of these while the program runs.
  const trial = {
    page: drawsUnseen,
    /** Resolves when the hidden window is open. */
    opens: async () => {},
    /** Called before each operation of the store: it may throw or hang. */
    before: async (_operation: string) => {},
  }

  // Takes a function and not the behaviour itself: `trial.page` is looked up when the page loads,
  // not when the window is made.
  function windowThat(behaviour: () => Behaviour) {
    const on = { closed: new Set<() => void>(), crashed: new Set<() => void>() }
    const listen = (event: 'closed' | 'crashed', listener: () => void) => on[event].add(listener)
    // Runs through a copy, so a listener added meanwhile isn't called in this round.
    const emit = (event: 'closed' | 'crashed') => [...on[event]].map(listener => listener())
    const page = {
      on: listen,
      mayNavigate() {},
      setThrottle() {},
      // Reports to the loader that is current at this moment, after a restart the new one.
      // `program` must exist by then: a page loaded during the first `start` would fail here.
      load: async (url: string) => behaviour()(program.loader, { page, url, crash: () => emit('crashed') }),
    } as unknown as Page
    const window = {
      closed: false,
      page,
      on: listen,
      destroy() {
        // Set before the event, so that listeners already see the window as closed.
        window.closed = true
        emit('closed')
      },
    }
    return window as unknown as Window
  }

  const partition = (name = '') =>
    ({
      allow() {},
      filter() {},
      headers() {},
      clear: async () => {},
      rest: async () => {},
      serve: (_, handler) => void handlers.set(name, handler),
    }) as Partial<Partition> as Partition
  const shell = {
    program: { packaged: false, executable: '', entry: null, resources: '' },
    partition,
    async createWindow() {
      // Holding this promise back keeps the hidden window from opening.
      await trial.opens()
      return windowThat(() => trial.page)
    },
  } satisfies Partial<DesktopShell>

  /** Starts the program on the same store. */
  function start(): WebLoader {
    const store = place.open()
    // Takes the place of the worker's client, with the store in the same thread. When `before`
    // throws, the call rejects and the store isn't touched.
    async function call(name: keyof typeof store, ...args: unknown[]) {
      await trial.before(name)
      return (store[name] as (...all: unknown[]) => unknown)(...args)
    }
    const loader = createWebLoader({
      shell,
      settings: { enabled: true, feedURL: place.feed, contract: place.config },
      root: place.root,
      files: { builtinRoot: '', builtinEnvelope: join(place.root, '../ui/index.html'), worker: '' },
      page: {},
      version: '1.9.3',
      system: { platform: 'win32', arch: 'x64' },
      localMedia: { matches: () => false, serve: async () => Response.error() },
      connect: () => ({ call, close: async () => {}, whenIdle: async () => {} }) as ResourceClient,
    })
    // `createWebLoader` may return nothing; the tests need not deal with that.
    if (!loader) throw new Error('No loader')
    return loader
  }

  const program = {
    ...place,
    loader: start(),
    trial,
    windowThat: (page: Behaviour) => windowThat(() => page),
    // The earlier loader isn't closed. The new one takes its place in `program`, and its handlers
    // replace those registered under the same names.
    restart() {
      program.loader = start()
    },
    /** Sends a request as the main window's page or, with `partition`, as the page on trial. */
    ask: (address: string, { partition = '', ...init }: RequestInit & { partition?: string } = {}) =>
      handlers.get(partition)?.(new Request('http://ui/', init), address) ?? null,
  }
  return program
}
