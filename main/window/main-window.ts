import { bridgeEvents } from '#common/bridge/methods.ts'
import { within } from '#common/waiting.ts'
import type { DesktopShell, PageOptions, Window, WindowChrome } from '#platform/shell/index.ts'
import { withoutFragment } from '../program/policy.ts'
import type { PageDownloads } from '../saving/page-downloads.ts'
import type { WebLoader } from '../web-loader/loader.ts'
import { displayOf, followDisplays, windowLayout } from './displays.ts'
import { buildMenu } from './menu.ts'
import { outsideAddress } from './page-policy.ts'

const PAGE_GROUND = '#F7F7F7'
const LEAVE = 0
const SAVE_MS = 2_000

/** The page draws the title bar; the system's window buttons stay, with their tiling and snap layouts. */
function windowChrome(platform: NodeJS.Platform): WindowChrome {
  return platform === 'darwin'
    ? { titleBar: 'hidden', buttons: { x: 14, y: 15 } }
    : { titleBar: 'hidden', overlay: { height: 44, color: PAGE_GROUND, symbolColor: '#1A1A1A' } }
}

export type MainWindowOptions = {
  shell: DesktopShell
  platform: NodeJS.Platform
  productName: string
  version: string
  icon: string
  /** The bridge script and its arguments. */
  page: PageOptions
  /** Asked when the window opens; null when remote interface resources are off. */
  loader(): Pick<WebLoader, 'load' | 'queueRestore'> | null
  /** Whether a URL is the interface's own; fragments are ignored. */
  isTrustedAddress(address: string): boolean
  /** The built-in interface's entry page, for runs without a loader. */
  rendererURL: string
  downloads: PageDownloads
  /** Has the page save its work; rejects if something can't be saved without the user. */
  savePage(): Promise<void>
  /** Has the business helper's page save what was typed last. */
  saveHelper(): Promise<void>
  checkForUpdate(): Promise<unknown>
  onClosed(): void
}

export type MainWindow = ReturnType<typeof createMainWindow>

/** The program's one window with the interface in it. */
export function createMainWindow(options: MainWindowOptions) {
  const { shell, platform, productName, icon, page, isTrustedAddress, rendererURL, downloads, savePage, onClosed } =
    options
  let current: Window | null = null

  return {
    /** Null before the window is created and after it has closed. */
    current: () => current,

    /** Creates the window on the display under the cursor; resolves when the interface runs in it. */
    async createWindow(): Promise<Window> {
      const loader = options.loader()
      const display = displayOf(shell.displays(), { ...shell.cursor(), width: 1, height: 1 })
      if (!display) throw new Error('No display to open the window on')
      const { x, y, width, height, ...limits } = windowLayout(display.workArea)
      const window = await shell.createWindow({
        ...page,
        bounds: { x, y, width, height },
        limits,
        title: productName,
        icon,
        background: PAGE_GROUND,
        show: loader === null,
        chrome: windowChrome(platform),
      })
      current = window
      followDisplays(window, shell, display)
      window.on('closed', () => {
        current = null
        onClosed()
      })
      window.page.mayNavigate(isTrustedAddress)
      window.page.onNewWindow(url => {
        const address = outsideAddress(url)
        if (address) shell.openAddress(address).catch(() => {})
      })
      window.page.onDownload(downloads.place, downloads.saved)
      // Only asked where the page has unsaved work or the business helper is open: any other page closes at once.
      window.mayClose(async hasUnsavedWork => {
        await options.saveHelper()
        if (!hasUnsavedWork) return true
        const late = () => new Error('页面未能及时保存')
        const isSaved = await within(SAVE_MS, savePage(), late).then(
          () => true,
          () => false,
        )
        // A second click on × closes the page once nothing in it is unsaved any more, also before the saves have ended.
        if (isSaved || window.closed) return true
        const answer = await shell.message(window, {
          message: '当前页面有未保存的内容',
          detail: '离开后未保存的内容会丢失。',
          buttons: ['离开', '留在此页'],
          careful: true,
        })
        if (answer === LEAVE) return true
        window.page.send(bridgeEvents.stay)
        return false
      })

      if (loader) {
        await loader.load(window)
        window.show()
      } else await window.page.load(rendererURL)
      reviveAfterCrashes(window, shell)
      buildMenu({ ...options, window: () => current, loader })
      return window
    },

    /** Shows the window after a second launch. If it had closed, `current` returns null once this settles. */
    async bringForward() {
      current?.show()
      await current?.focus()
    },

    minimize: () => current?.minimise(),
    maximize: () => (current?.state === 'maximised' ? current.restore() : current?.maximise()),
    close: () => current?.close(),
  }
}

/** Up to this many crashes in this time, the page is reloaded without asking. */
const QUIET = { crashes: 3, ms: 60_000 }
const RELOAD = 0

/** Reloads a crashed page at its URL. After repeated crashes it asks the user first. */
function reviveAfterCrashes(window: Window, shell: Pick<DesktopShell, 'message'>): void {
  const { page } = window
  let recent: number[] = []

  async function revive() {
    let address = page.url
    recent = [...recent.filter(at => at > Date.now() - QUIET.ms), Date.now()]
    if (recent.length > QUIET.crashes) {
      const answer = await shell.message(window, {
        message: '页面多次意外停止',
        detail: '可能是电脑内存不足。请关闭其他程序后重新加载。',
        buttons: ['重新加载', '退出'],
      })
      if (answer !== RELOAD) return window.destroy()
      // Without the fragment, since the shown screen may cause the crash.
      address = withoutFragment(address) ?? address
    }
    await page.load(address)
  }
  page.on('crashed', () => revive().catch(error => console.warn('页面未能重新加载', error)))
}
