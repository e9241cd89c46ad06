import type { BridgeChannel } from '#common/bridge/methods.ts'
import { product } from '#common/product.ts'
import { within } from '#common/waiting.ts'
import type { Call, DesktopShell, Page, PageOptions, Window } from '#platform/shell/index.ts'
import type { ResourceSource } from '../web-resources/records.ts'
import { confirmed, entryURL, handshakeOf, serve, trustedURL } from './protocol.ts'

const TRIAL_MS = 15_000
const PARTITION = 'morvia-web-probe'
const MAY_LOAD = new RegExp(`^(?:${product.scheme}|data|blob):`)
const SIZE = { x: 0, y: 0, width: 1440, height: 900 }

/** Nothing outside the release: no cloud, no pictures of others. */
const POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "connect-src 'self'",
  "font-src 'self' data:",
  "object-src 'none'",
  "base-uri 'none'",
  "frame-src 'self'",
].join('; ')

/** The trial gave way to something else and says nothing about the release. */
export const TRIAL_CANCELLED = 'RESOURCE_TRIAL_CANCELLED'

type Trial = {
  source: ResourceSource
  page: Page | null
  /** Its end, good or bad. */
  ready(): void
  fail(error: unknown): void
}

/** Runs releases unseen, one at a time, in a page that knows nobody and reaches nothing. */
export function createTrials({
  shell,
  page: options,
  version,
  platform,
}: {
  shell: Pick<DesktopShell, 'partition' | 'createWindow'>
  /** The bridge of the main window's page, with its arguments. */
  page: PageOptions
  version: string
  platform: string
}) {
  let trial: Trial | null = null

  /** All that the page may ask. It finds a program in which nobody has signed in. */
  const answers: { [Channel in BridgeChannel]?: (trial: Trial, value: unknown) => unknown } = {
    'dovrel:web-resource-info': ({ source }) => handshakeOf(source),
    'dovrel:web-resource-ready'({ source, ready }, value) {
      const handshake = confirmed(value, source)
      ready()
      return handshake
    },
    'dovrel:auth-session': () => ({ generation: 0, user: null, reason: 'initial' }),
    'dovrel:auth-test-login-available': () => false,
    'dovrel:platform': () => platform,
    'dovrel:version': () => version,
    'dovrel:get-settings': () => ({}),
    'dovrel:support-entries': () => ({}),
    'dovrel:update-state': () => ({ status: 'idle', currentVersion: version }),
    'dovrel:update-ready': () => null,
  }

  /** A window with nothing in it yet, for this release alone. */
  async function openWindow(running: Trial): Promise<Window> {
    const failWith = (code: string) => () => running.fail(new Error(code))
    const partition = shell.partition(PARTITION)
    partition.allow(() => false)
    partition.filter(url => MAY_LOAD.test(url))
    partition.headers(() => ({ 'Content-Security-Policy': POLICY }))
    partition.serve(product.scheme, (request, url) =>
      serve(request, url, running.source, async () => running.fail(new Error('RESOURCE_CHANGED'))),
    )
    const window = await shell
      .createWindow({ ...options, partition: PARTITION, bounds: SIZE, hidden: true, throttle: false })
      .catch(cause => {
        // That is this machine's trouble, and no reason to ban the release.
        throw new Error(TRIAL_CANCELLED, { cause })
      })
    const { page } = window
    running.page = page
    page.mayNavigate(url => trustedURL(url, entryURL(running.source)))
    page.on('crashed', failWith('RESOURCE_TRIAL_CRASH'))
    page.on('closed', failWith('RESOURCE_TRIAL_CLOSED'))
    return window
  }

  async function tidy() {
    const partition = shell.partition(PARTITION)
    partition.serve(product.scheme, null)
    await partition.clear()
    await partition.rest()
  }
  /** Nobody waits for it but the next trial: the verdict must reach the disk before the program ends. */
  let tidied = Promise.resolve()

  return {
    /** Resolves when the release's page has drawn something and said so; fails with the reason why it has not. */
    async run(source: ResourceSource): Promise<void> {
      const running: Trial = { source, page: null, ready() {}, fail() {} }
      const verdict = new Promise<void>((ready, fail) => Object.assign(running, { ready, fail }))
      // It may come before anybody waits for it.
      verdict.catch(() => {})
      trial = running
      const opening = tidied.then(() => openWindow(running))
      try {
        // A window may take longer to open than the program has left, and the trial must be put off before it ends.
        await Promise.race([opening, verdict])
        const { page } = await opening
        page.load(entryURL(source)).catch(running.fail)
        await within(TRIAL_MS, verdict, () => new Error('RESOURCE_TRIAL_TIMEOUT'))
      } finally {
        trial = null
        tidied = opening
          .then(window => window.destroy())
          .finally(tidy)
          .catch(() => {})
      }
    },
    /** Ends the running trial without a verdict. */
    cancel: () => trial?.fail(new Error(TRIAL_CANCELLED)),
    /** A call from the page on trial, at its own address. */
    isProbe: ({ page, mainFrame, url }: Call) =>
      trial !== null && page === trial.page && mainFrame && trustedURL(url, entryURL(trial.source)),
    probeRequest(channel: BridgeChannel, value: unknown): unknown {
      const answer = answers[channel]
      if (!trial || !answer) throw new Error('RESOURCE_PROBE_DENIED')
      return answer(trial, value)
    },
  }
}
