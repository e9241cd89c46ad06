import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { type Browser, launchBrowser } from './launch.ts'

export type Browsers = ReturnType<typeof createBrowsers>

/**
 * The running browsers. A headless run has one. In a visible run pages that are never shown need a headless one beside
 * it, and each named partition that is shown has its own, because permissions can't reach a second profile.
 */
export function createBrowsers(options: {
  headless: boolean
  userData: () => string
  port: () => Promise<number>
  /** The first window's address. */
  firstPage: string
  screens: string | null
  debug: boolean
  /** The main browser has ended by itself. */
  onGone(code: number | null): void
}) {
  const { headless } = options
  const running = new Map<string, Promise<Browser>>()
  let ending = false

  function start(key: string, launch: { partition: string; headless: boolean; profile: string; url: string | null }) {
    const started = running.get(key)
    if (started) return started
    const flags = [
      ...(options.debug ? ['--remote-debugging-port=0'] : []),
      ...(launch.headless && options.screens ? [`--screen-info=${options.screens}`] : []),
      // The first window is shown when the program says so; until then it must not flash up.
      ...(launch.headless ? [] : ['--window-position=-9000,-9000']),
    ]
    const starting = options.port().then(async port => {
      const browser = launchBrowser({ ...launch, profile: join(options.userData(), launch.profile), port, flags })
      browser.ended.then(code => {
        running.delete(key)
        if (key === 'main' && !ending) options.onGone(code)
      })
      await browser.send('Target.setDiscoverTargets', { discover: true })
      return browser
    })
    running.set(key, starting)
    return starting
  }

  const main = () => start('main', { partition: '', headless, profile: 'chromium', url: options.firstPage })
  const own = (partition: string) => {
    const profile = createHash('sha256').update(partition).digest('hex').slice(0, 16)
    return start(`own ${partition}`, { partition, headless, profile: join('chromium-partitions', profile), url: null })
  }
  return {
    main,
    /** For pages that are never shown. */
    offscreen: () =>
      headless ? main() : start('hidden', { partition: '', headless: true, profile: 'chromium-hidden', url: null }),
    /** For the pages of a partition that are shown. */
    of: (partition: string) => (headless || partition === '' ? main() : own(partition)),
    running: (partition: string) => running.get(headless || partition === '' ? 'main' : `own ${partition}`) ?? null,
    async end() {
      ending = true
      await Promise.all([...running.values()].map(starting => starting.then(browser => browser.end())))
    },
  }
}
