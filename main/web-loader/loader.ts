import { readFileSync } from 'node:fs'
import type { BridgeChannel } from '#common/bridge/methods.ts'
import type { ResourceHandshake } from '#common/bridge/records.ts'
import { messageOf } from '#common/failure.ts'
import { product } from '#common/product.ts'
import { within } from '#common/waiting.ts'
import type { Call, DesktopShell, PageOptions, Window } from '#platform/shell/index.ts'
import type { ContractConfig } from '../web-resources/contract.ts'
import type { PreparedRelease, ResourceSource, ResourceStatus } from '../web-resources/records.ts'
import { createClient } from './client.ts'
import { confirmed, entryURL, handshakeOf, serve, trustedURL } from './protocol.ts'
import { createTrials, TRIAL_CANCELLED } from './trial.ts'

const START_MS = 15_000
/** Codes for a feed without a usable new release. */
const NOTHING_NEW = ['REPLAYED_RELEASE', 'QUARANTINED_RELEASE']
/** Codes of trials without a verdict: cancelled, or failed in the store, as on a full disk. */
const NO_VERDICT = [TRIAL_CANCELLED, 'RESOURCE_OPERATION_FAILED']

/** The interface-resource configuration that ships with the program. */
export type WebSettings = {
  enabled: boolean
  /** Without it, no updates of the interface are looked for. */
  feedURL?: string
  /** Ed25519: with a key, only signed releases count. */
  publicKey?: string
  contract: Omit<ContractConfig, 'platform' | 'shellVersion' | 'allowLoopback'> & { allowLoopback?: boolean }
  /** Overrides for the built-in interface; ignored in a packaged program. */
  builtinRoot?: string
  builtinEnvelope?: string
}

/** What ships with the program for its interface. */
export type WebFiles = {
  /** The folder of the built-in interface. */
  builtinRoot: string
  /** The manifest of the built-in interface. */
  builtinEnvelope: string
  /** The script of the resource worker. */
  worker: string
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
  check(): Promise<PreparedRelease | { status: 'current' | 'disabled' }>
  status(): Promise<ResourceStatus>
  /** Pauses all work on the interface during an update of the program, until `unlock`. */
  lockForShell(): Promise<void>
  unlock(): void
  /** Returns to the built-in interface at the next start. */
  queueRestore(): Promise<void>
  close(): Promise<void>
}

type Lease = { window: Window; source: ResourceSource; released: boolean }

/**
 * Serves the interface on the program's own scheme, from the active release or the built-in one. New releases are
 * tested in a hidden window and used from the next start on. Null when remote interface resources are off.
 */
export function createWebLoader({
  shell,
  settings,
  root,
  files,
  page,
  version,
  system,
  localMedia,
  connect = createClient,
}: {
  shell: Pick<DesktopShell, 'program' | 'partition' | 'createWindow'>
  settings: WebSettings
  /** The folder of downloaded releases. */
  root: string
  files: WebFiles
  /** The bridge of the interface's page, with its arguments. */
  page: PageOptions
  version: string
  system: { platform: string; arch: string }
  localMedia: NativeMedia
  connect?: typeof createClient
}): WebLoader | null {
  if (settings.enabled !== true) return null
  const { feedURL, publicKey, contract } = settings
  const own = shell.program.packaged ? null : settings
  const { call, ...client } = connect(files.worker, {
    root,
    builtinRoot: own?.builtinRoot ?? files.builtinRoot,
    builtinEnvelope: readFileSync(own?.builtinEnvelope ?? files.builtinEnvelope),
    config: {
      ...contract,
      platform: `${system.platform}-${system.arch}`,
      shellVersion: version,
      allowLoopback: !shell.program.packaged && contract.allowLoopback === true,
    },
    publicKey,
  })
  const trials = createTrials({ shell, page, version, platform: system.platform })

  /** The release that the main window shows. */
  let active: ResourceSource | null = null
  /** Requested early, while the browser is still starting. */
  let first: Promise<ResourceSource> | null = call('begin', { stableOnly: true })
  first.catch(() => {})
  let lease: Lease | null = null
  /** The pending start of a page. */
  let starting: { source: ResourceSource; succeed(): void; fail(error: unknown): void } | null = null
  let locked = false
  let closed = false
  let checking: ReturnType<typeof checkFeed> | null = null

  shell.partition().serve(product.scheme, async (request, url) => {
    if (localMedia.matches(url)) return localMedia.serve(request, url)
    const source = active
    return source ? serve(request, url, source, () => rejectDamaged(source)) : new Response(null, { status: 503 })
  })

  /** Rejects a release with a damaged file, and fails a start that still waits for it. */
  async function rejectDamaged(source: ResourceSource) {
    await call('reject', source.id)
    if (source.id !== 'builtin' && starting?.source === source) starting.fail(new Error('RESOURCE_CHANGED'))
  }

  function release(held: Lease) {
    if (held.released) return
    held.released = true
    if (active === held.source) active = null
    if (lease === held) lease = null
    call('release', held.source.revision).catch(() => {})
  }

  /** Assigns the active release to the window until it is closed. */
  async function hold(window: Window): Promise<Lease> {
    if (!active) {
      const chosen = first ?? call('begin', { stableOnly: true })
      first = null
      active = await chosen
    }
    if (lease) return lease
    const held = { window, source: active, released: false }
    lease = held
    window.on('closed', () => release(held))
    if (window.closed) release(held)
    return held
  }

  /** Loads the page and waits until it has confirmed its first render. */
  async function open({ window, source }: Lease): Promise<void> {
    window.page.setThrottle(false)
    const drawn = new Promise<void>((resolve, reject) => {
      starting = { source, succeed: resolve, fail: reject }
      window.on('closed', () => reject(new Error('RESOURCE_WINDOW_CLOSED')))
      window.page.load(entryURL(source)).catch(reject)
    })
    try {
      await within(START_MS, drawn, () => new Error('RESOURCE_START_TIMEOUT'))
    } finally {
      starting = null
      if (!window.closed) window.page.setThrottle(true)
    }
  }

  /** Tests the pending release, if any, and has the store confirm or ban it. */
  async function trial(): Promise<void> {
    const { pending } = await call('status')
    if (!pending || locked || closed) return
    const source = await call('begin')
    try {
      if (!source.trial) return
      const throwIfCancelled = () => {
        if (locked || closed) throw new Error(TRIAL_CANCELLED)
      }
      try {
        throwIfCancelled()
        await trials.run(source)
        throwIfCancelled()
        await call('confirm', source.id)
      } catch (error) {
        await call(NO_VERDICT.includes(messageOf(error)) ? 'defer' : 'reject', source.id)
        throw error
      }
    } finally {
      call('release', source.revision).catch(() => {})
    }
  }

  async function checkFeed(url: string) {
    try {
      const found = await call('check', url).catch(error => {
        if (NOTHING_NEW.includes(messageOf(error))) return { status: 'current' } as const
        throw error
      })
      // Also after a feed without news: an earlier release may still wait for its trial.
      await trial()
      return found
    } finally {
      await call('prune').catch(() => {})
    }
  }

  async function stopWork() {
    trials.cancel()
    await checking?.catch(() => {})
  }

  const loader: WebLoader = {
    async load(window) {
      if (locked) throw new Error('SHELL_UPDATE_IN_PROGRESS')
      if (window.closed) throw new Error('RESOURCE_WINDOW_CLOSED')
      if (lease && lease.window !== window) {
        if (!lease.window.closed) throw new Error('RESOURCE_WINDOW_IN_USE')
        release(lease)
      }
      const held = await hold(window)
      const isGone = () => held.released || window.closed
      if (isGone()) throw new Error('RESOURCE_WINDOW_CLOSED')
      try {
        await open(held)
      } catch (error) {
        if (isGone()) throw new Error('RESOURCE_WINDOW_CLOSED')
        if (held.source.id === 'builtin') throw error
        console.warn('界面未能启动，改用内置界面', messageOf(error))
        release(held)
        active = await call('begin', { stableOnly: true, builtinOnly: true })
        await loader.load(window)
      }
    },
    isTrusted: address => active !== null && trustedURL(address, entryURL(active)),
    info: () => active && handshakeOf(active),
    ready(value) {
      const handshake = confirmed(value, active)
      starting?.succeed()
      return handshake
    },
    isProbe: trials.isProbe,
    probeRequest: trials.probeRequest,
    async check() {
      if (locked) throw new Error('SHELL_UPDATE_IN_PROGRESS')
      if (closed) throw new Error('RESOURCE_LOADER_CLOSED')
      if (!feedURL) return { status: 'disabled' }
      checking ??= checkFeed(feedURL).finally(() => {
        checking = null
      })
      return checking
    },
    status: () => call('status'),
    async lockForShell() {
      locked = true
      await stopWork()
      await client.whenIdle()
    },
    unlock() {
      locked = false
    },
    async queueRestore() {
      // Called twice: at once, since a running download may take an hour and the user may quit before; and after it, to
      // drop what it has brought.
      await call('restoreBuiltin')
      try {
        await loader.lockForShell()
        await call('restoreBuiltin')
      } finally {
        locked = false
      }
    },
    async close() {
      closed = true
      await stopWork()
      await client.close()
      shell.partition().serve(product.scheme, null)
    },
  }
  return loader
}

const FIRST_MS = 60_000
const EVERY_MS = 6 * 60 * 60 * 1000

/** Checks the feed a minute after the start, then every six hours, silently. */
export function followFeed(loader: Pick<WebLoader, 'check'>): void {
  const checkAfter = (ms: number) =>
    setTimeout(async () => {
      await loader.check().catch(error => console.warn('未能检查界面更新', messageOf(error)))
      checkAfter(EVERY_MS)
    }, ms).unref()
  checkAfter(FIRST_MS)
}
