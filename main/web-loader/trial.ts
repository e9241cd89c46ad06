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

/** The content security policy of a trial: only files of the release. */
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

/** The code of a cancelled trial, which gives no verdict on the release. */
export const TRIAL_CANCELLED = 'RESOURCE_TRIAL_CANCELLED'

type Trial = {
  source: ResourceSource
  page: Page | null
  /** Resolve and reject the trial. */
  ready(): void
  fail(error: unknown): void
}

/** Tests releases in a hidden window, one at a time, without an account and without a network. */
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

  /** The bridge's answers to a page on trial, as for a signed-out user. Other calls are refused. */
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

  /** Opens an empty hidden window for this release. */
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
        // A window that can't be opened is no fault of the release, so it isn't banned.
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
  /**
   * Cleaned up in the background; only the next trial waits for it. The verdict has to reach the disk before the
   * program ends.
   */
  let tidied = Promise.resolve()

  return {
    /** Resolves when the page has confirmed its first render; rejects with the reason of a failed trial. */
    async run(source: ResourceSource): Promise<void> {
      const running: Trial = { source, page: null, ready() {}, fail() {} }
      const verdict = new Promise<void>((ready, fail) => Object.assign(running, { ready, fail }))
      // Marks the rejection as handled, since it may come before the `await` below.
      verdict.catch(() => {})
      trial = running
      const opening = tidied.then(() => openWindow(running))
      try {
        // Ends as soon as the trial is cancelled: opening a window may take longer than the program has left.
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
    /** A call from the page on trial, at its own URL. */
    isProbe: ({ page, mainFrame, url }: Call) =>
      trial !== null && page === trial.page && mainFrame && trustedURL(url, entryURL(trial.source)),
    probeRequest(channel: BridgeChannel, value: unknown): unknown {
      const answer = answers[channel]
      if (!trial || !answer) throw new Error('RESOURCE_PROBE_DENIED')
      return answer(trial, value)
    },
  }
}
