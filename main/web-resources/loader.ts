/*
 * Gives the interface to one window at a time and decides when its page counts as running. `load`
 * claims the window, which opens the interface's files, and then waits for `ready`; the page gets
 * the handshake from `info` and must return the same values. Serving those files, trust and the
 * handshake all hang on the claim, which ends when the window closes. A separate lock refuses new
 * loads and checks during a shell update.
 */
import type { BridgeChannel } from '#common/bridge/methods.ts'
import type { ResourceHandshake } from '#common/bridge/records.ts'
import { isRecord } from '#common/checks.ts'
import { product } from '#common/product.ts'
import { within } from '#common/waiting.ts'
import type { Call, DesktopShell, Window } from '#platform/shell/index.ts'
import { withoutFragment } from '../program/policy.ts'
import { entryURL, serveResource } from './serve.ts'

const START_MS = 15_000

/** The interface-resource configuration that ships with the program. */
export type WebSettings = {
  enabled: boolean
  contract: Omit<ResourceHandshake, 'revision'>
}

export type NativeMedia = { matches(url: string): boolean; serve(request: Request, url: string): Promise<Response> }

export type WebLoader = {
  /** Opens the window's page and resolves once the page has confirmed that it runs. */
  load(window: Window): Promise<void>
  isTrusted(address: string): boolean
  info(): ResourceHandshake | null
  ready(value: unknown): ResourceHandshake
  /** A call from the hidden window in which a new release is tried. */
  isProbe(call: Call): boolean
  probeRequest(channel: BridgeChannel, value: unknown): unknown
  check(): Promise<unknown>
  status(): Promise<unknown>
  lockForShell(): Promise<void>
  unlock(): void
  queueRestore(): Promise<void>
}

/**
 * Serves the interface on the program's own scheme. The built-in interface is its only revision:
 * without a feed there is nothing to check, to try or to fall back to.
 * Null when remote interface resources are off.
 */
export function createWebLoader({
  shell,
  settings,
  builtinRoot,
  localMedia,
}: {
  shell: Pick<DesktopShell, 'partition'>
  settings: WebSettings
  builtinRoot: string
  localMedia: NativeMedia
}): WebLoader | null {
  if (settings.enabled !== true) return null
  const source = { revision: 'builtin', root: builtinRoot }
  const entry = entryURL(source)
  const handshake: ResourceHandshake = { revision: source.revision, ...settings.contract }
  let holder: Window | null = null
  // Resolves the load in progress. Null when none is waiting, so a late `ready` still gets the
  // handshake but starts nothing.
  let started: (() => void) | null = null
  let locked = false

  // Local media comes first and is served even while no window is held.
  shell.partition().serve(product.scheme, async (request, url) => {
    if (localMedia.matches(url)) return localMedia.serve(request, url)
    return holder ? serveResource(request, url, source) : new Response(null, { status: 503 })
  })

  return {
    async load(window) {
      if (locked) throw new Error('SHELL_UPDATE_IN_PROGRESS')
      if (window.closed) throw new Error('RESOURCE_WINDOW_CLOSED')
      if (holder && holder !== window) throw new Error('RESOURCE_WINDOW_IN_USE')
      // Claimed before the page loads, since its first request would otherwise get a 503. Another
      // load of the same window keeps the claim and its listener.
      if (!holder) {
        holder = window
        window.on('closed', () => {
          holder = null
        })
      }
      window.page.setThrottle(false)
      // A loaded page is not enough to resolve this: only `ready` does, while a failed load or a
      // closed window rejects. `started` is set before the page loads, so an early answer isn't
      // lost.
      const confirmed = new Promise<void>((resolve, reject) => {
        started = resolve
        window.on('closed', () => reject(new Error('RESOURCE_WINDOW_CLOSED')))
        window.page.load(entry).catch(reject)
      })
      try {
        await within(START_MS, confirmed, () => new Error('RESOURCE_START_TIMEOUT'))
      } finally {
        started = null
        if (!window.closed) window.page.setThrottle(true)
      }
    },
    // The page may change its fragment, but a query or another file makes the address untrusted.
    isTrusted: address => holder !== null && withoutFragment(address) === entry,
    info: () => (holder ? handshake : null),
    ready(value) {
      // Only the expected names are compared, so additional fields in the page's answer are
      // ignored.
      const same =
        holder && isRecord(value) && Object.entries(handshake).every(([name, expected]) => value[name] === expected)
      if (!same) throw new Error('RESOURCE_HANDSHAKE_FAILED')
      started?.()
      return handshake
    },
    isProbe: () => false,
    probeRequest() {
      throw new Error('RESOURCE_PROBE_DENIED')
    },
    async check() {
      if (locked) throw new Error('SHELL_UPDATE_IN_PROGRESS')
      return { status: 'disabled' }
    },
    status: async () => ({ active: source.revision, pending: null, highest: 0, quarantined: [] }),
    async lockForShell() {
      // A load that has already begun goes on; only later calls see the lock.
      locked = true
    },
    unlock() {
      locked = false
    },
    queueRestore: async () => {},
  }
}
