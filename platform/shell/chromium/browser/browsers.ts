import { rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import { type BlankWindow, blankAddress, findBlankWindow } from './blank.ts'
import { type Browser, launchBrowser } from './launch.ts'
import { isPrepared } from './profile.ts'
import type { Protocol } from './protocol.ts'

/**
 * How long a start is retried while an earlier browser still uses the profile. After a kill it ends within a second.
 */
const RELEASED_MS = 6000
/** A cold start may take half a minute. A browser whose policies forbid remote debugging never answers. */
const ANSWER_MS = 60_000

/** The profile folder of the browser with the window. */
export const MAIN_PROFILE = 'chromium'
/** Where former versions had a browser for each account's view. */
const FORMER_PROFILES = 'chromium-partitions'

/**
 * On X11 the taskbar groups windows by their class. Some desktops enlarge a new window that is nearly as high as the
 * screen, and KDE on Wayland may then leave its title bar above the screen, so it begins small.
 */
const linuxFlags = (name: string) => (process.platform === 'linux' ? [`--class=${name}`, '--window-size=1000,700'] : [])

export type Browsers = ReturnType<typeof createBrowsers>

/** Starts and tracks the browser processes. A headless run has one, a visible run another, headless one for hidden pages. */
export function createBrowsers(options: {
  headless: boolean
  /** The program's name, by which the desktop groups its windows. */
  name: () => string
  userData: () => string
  port: () => Promise<number>
  /** The scheme of the program's pages. */
  scheme: () => string
  /** For headless browsers. */
  flags: readonly string[]
  debug: boolean
  /** Called when a browser process has been spawned. */
  onLaunch(): void
  /** Called when the main browser has exited unexpectedly. */
  onGone(code: number | null, lastWords: string): void
}) {
  const { headless } = options
  const running = new Map<string, Promise<Browser>>()
  /** The initial window of each browser, until a page uses it. */
  const firstWindows = new Map<Browser, Promise<BlankWindow>>()
  let ending = false

  /**
   * Starts a browser and waits for its first answer. After a kill of the program, the old browser may still use the
   * profile: the new one then passes its window on to it and exits, so the start is retried; once also when the old
   * browser has undone the profile's preparation as it ended.
   */
  async function launchUntilAnswered(launch: () => Promise<Browser>): Promise<Browser> {
    let wasUndone = false
    for (const latest = Date.now() + RELEASED_MS; ; await wait(200)) {
      const browser = await launch()
      options.onLaunch()
      const answer = browser.send('Target.setDiscoverTargets', { discover: true })
      const answers = await within(ANSWER_MS, answer, () => new Error('The browser is silent')).then(
        () => true,
        () => false,
      )
      const retries = Date.now() < latest
      if (answers && (!retries || wasUndone || (await isPrepared(browser.profile)))) return browser
      wasUndone = answers
      await browser.end()
      if (retries && !ending) continue
      throw new Failure(`Chromium 浏览器未能启动。它最后的输出是：\n${browser.lastWords() || '（无）'}`)
    }
  }

  type Launch = { headless: boolean; profile: string; withWindow: boolean }
  function start(key: string, { withWindow, ...launch }: Launch) {
    const started = running.get(key)
    if (started) return started
    const flags = [
      ...(options.debug ? ['--remote-debugging-port=0'] : []),
      ...(launch.headless ? options.flags : []),
      ...(launch.headless ? [] : linuxFlags(options.name())),
    ]
    const starting = options.port().then(async port => {
      const { token, url } = blankAddress(options.scheme(), options.name())
      const profile = join(options.userData(), launch.profile)
      // Removes the debugging port of the last run, which a test could connect to.
      if (options.debug) rmSync(join(profile, 'DevToolsActivePort'), { force: true })
      const browser = await launchUntilAnswered(() =>
        launchBrowser({ ...launch, profile, port, flags, url: withWindow ? url : null }),
      ).catch(error => {
        running.delete(key)
        throw error
      })
      if (key === 'main')
        rm(join(options.userData(), FORMER_PROFILES), { recursive: true, force: true }).catch(() => {})
      browser.ended.then(code => {
        running.delete(key)
        if (key === 'main' && !ending) options.onGone(code, browser.lastWords())
      })
      if (withWindow) {
        const first = findBlankWindow(browser, token)
        first.catch(() => {})
        firstWindows.set(browser, first)
      }
      return browser
    })
    running.set(key, starting)
    return starting
  }

  const main = () => start('main', { headless, profile: MAIN_PROFILE, withWindow: true })
  return {
    main,
    /** Where the desktop has opened the first window, until a page uses it. */
    async firstBounds(): Promise<Protocol.Browser.Bounds | null> {
      const browser = await main()
      const first = await firstWindows.get(browser)
      if (!first) return null
      return (await browser.send('Browser.getWindowForTarget', { targetId: first.targetId })).bounds
    },
    /** The browser for offscreen pages. */
    offscreen: () =>
      headless ? main() : start('hidden', { headless: true, profile: 'chromium-hidden', withWindow: false }),
    /** Ends the offscreen browser when it has no more pages. */
    async restOffscreen() {
      const browser = await running.get('hidden')
      if (!browser) return
      const { browserContextIds } = await browser.send('Target.getBrowserContexts')
      if (browserContextIds.length === 0) await browser.end()
    },
    /** Opens a blank window for a page, or reuses the browser's initial one. */
    async blankWindow(browser: Browser, browserContextId: string | undefined): Promise<BlankWindow> {
      const first = browserContextId === undefined && firstWindows.get(browser)
      if (first) {
        firstWindows.delete(browser)
        return first
      }
      if (browser.headless) {
        const target = { url: 'about:blank', browserContextId, newWindow: true }
        const { targetId } = await browser.send('Target.createTarget', target)
        return { targetId, session: await browser.attach(targetId) }
      }
      const { token, url } = blankAddress(options.scheme(), options.name())
      browser.showWindow(url)
      return findBlankWindow(browser, token)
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
