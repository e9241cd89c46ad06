import type { DesktopShell, Window } from '#platform/shell/index.ts'
import { withoutFragment } from '../program/policy.ts'

/** So many crashes within this time are mended without a word. */
const QUIET = { crashes: 3, ms: 60_000 }
const RELOAD = 0

/** Loads a crashed page again where it was. One that keeps crashing is loaded only on the user's word. */
export function reviveAfterCrashes(window: Window, shell: Pick<DesktopShell, 'message'>): void {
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
      // The screen itself may be the cause.
      address = withoutFragment(address) ?? address
    }
    await page.load(address)
  }
  page.on('crashed', () => revive().catch(error => console.warn('页面未能重新加载', error)))
}
