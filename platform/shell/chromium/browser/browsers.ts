import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import { type BlankWindow, blankAddress, findBlankWindow } from './blank.ts'
import { type Browser, launchBrowser } from './launch.ts'

/** A browser whose program was killed ends within a second. */
const RELEASED_MS = 6000
/** A cold start may take half a minute. One that may not be steered, by an administrator's rule, never answers. */
const ANSWER_MS = 60_000

/** Where the browser keeps what the shown pages of a partition store. */
export const profileOf = (partition: string): string =>
  partition === ''
    ? 'chromium'
    : join('chromium-partitions', createHash('sha256').update(partition).digest('hex').slice(0, 16))

export type Browsers = ReturnType<typeof createBrowsers>

/**
 * The running browsers. A headless run has one. In a visible run pages that are never shown need a headless one beside
 * it, and each named partition that is shown has its own, because permissions can't reach a second profile.
 */
export function createBrowsers(options: {
  headless: boolean
  /** Nothing but the browser itself shows and hides windows. */
  plain: boolean
  /** The program's name, by which desktops group its windows. */
  name: () => string
  userData: () => string
  port: () => Promise<number>
  /** The scheme of the program's pages. */
  scheme: () => string
  screens: string | null
  debug: boolean
  /** A browser's process has been started. */
  onLaunch(): void
  /** The main browser has ended by itself. */
  onGone(code: number | null, lastWords: string): void
}) {
  const { headless, plain } = options
  const running = new Map<string, Promise<Browser>>()
  /** The window that each browser starts with, until somebody needs it. */
  const firstWindows = new Map<Browser, Promise<BlankWindow>>()
  let ending = false

  const seenTitle = () => (plain ? options.name() : '')

  /**
   * Waits for the browser's first answer. After a program that was killed, the old browser may still have the profile:
   * a new one hands its window over to it and ends. Where that can't be seen beforehand, it's tried again for a while.
   */
  async function answering(launch: () => Promise<Browser>): Promise<Browser> {
    for (const latest = Date.now() + RELEASED_MS; ; await wait(200)) {
      const browser = await launch()
      options.onLaunch()
      const answer = browser.send('Target.setDiscoverTargets', { discover: true })
      const answers = await within(ANSWER_MS, answer, () => new Error('The browser is silent')).then(
        () => true,
        () => false,
      )
      if (answers) return browser
      await browser.end()
      if (plain && !ending && Date.now() < latest) continue
      throw new Failure(`Chromium 浏览器未能启动。它最后的输出是：\n${browser.lastWords() || '（无）'}`)
    }
  }

  type Launch = { partition: string; headless: boolean; profile: string; withWindow: boolean }
  function start(key: string, { withWindow, ...launch }: Launch) {
    const started = running.get(key)
    if (started) return started
    const flags = [
      ...(options.debug ? ['--remote-debugging-port=0'] : []),
      ...(launch.headless && options.screens ? [`--screen-info=${options.screens}`] : []),
      ...(launch.headless || plain ? [] : [`--class=${options.name()}`, '--window-position=-9000,-9000']),
    ]
    const starting = options.port().then(async port => {
      const { token, url } = blankAddress(options.scheme(), launch.headless ? '' : seenTitle())
      const profile = join(options.userData(), launch.profile)
      // The port of an earlier run would lead a test to nowhere.
      if (options.debug) rmSync(join(profile, 'DevToolsActivePort'), { force: true })
      const browser = await answering(() =>
        launchBrowser({ ...launch, profile, port, flags, url: withWindow ? url : null, plain }),
      ).catch(error => {
        running.delete(key)
        throw error
      })
      browser.ended.then(code => {
        running.delete(key)
        if (key === 'main' && !ending) options.onGone(code, browser.lastWords())
      })
      if (withWindow) {
        const first = findBlankWindow(browser, token, !browser.headless && !plain)
        first.catch(() => {})
        firstWindows.set(browser, first)
      }
      return browser
    })
    running.set(key, starting)
    return starting
  }

  const main = () => start('main', { partition: '', headless, profile: profileOf(''), withWindow: true })
  const own = (partition: string) =>
    start(`own ${partition}`, { partition, headless, profile: profileOf(partition), withWindow: true })
  return {
    main,
    /** For pages that are never shown. */
    offscreen: () =>
      headless
        ? main()
        : start('hidden', { partition: '', headless: true, profile: 'chromium-hidden', withWindow: false }),
    /** Ends the browser of those pages once nobody has one. */
    async restOffscreen() {
      const browser = await running.get('hidden')
      if (!browser) return
      const { browserContextIds } = await browser.send('Target.getBrowserContexts')
      if (browserContextIds.length === 0) await browser.end()
    },
    /** For the pages of a partition that are shown. */
    of: (partition: string) => (headless || partition === '' ? main() : own(partition)),
    running: (partition: string) => running.get(headless || partition === '' ? 'main' : `own ${partition}`) ?? null,
    /** A window for one more page. */
    async blankWindow(browser: Browser, browserContextId: string | undefined): Promise<BlankWindow> {
      const first = browserContextId === undefined && firstWindows.get(browser)
      if (first) {
        firstWindows.delete(browser)
        return first
      }
      if (browser.headless) {
        const target = { url: 'about:blank', browserContextId, newWindow: true }
        const { targetId } = await browser.send('Target.createTarget', target)
        return { targetId, session: await browser.attach(targetId), system: null }
      }
      const { token, url } = blankAddress(options.scheme(), seenTitle())
      browser.showWindow(url)
      return findBlankWindow(browser, token, !plain)
    },
    async end() {
      ending = true
      await Promise.all(
        [...running.values()].map(starting =>
          starting.then(
            browser => browser.end(),
            () => {},
          ),
        ),
      )
    },
  }
}
