import { Failure, messageOf } from '#common/failure.ts'
import type { DesktopShell, Display } from '../../index.ts'
import { BROWSER_WANTED } from '../../systems/browsers.js'
import type { Browsers } from '../browser/browsers.ts'

/** The polling interval while there are listeners: the browser has no event for changed displays. */
const WATCH_MS = 1500

export function createDisplays(
  browsers: Pick<Browsers, 'main' | 'firstBounds'>,
): Pick<DesktopShell, 'displays' | 'cursor' | 'onDisplays'> & { start(): Promise<void> } {
  const listeners = new Set<() => void>()
  let displays: Display[] = []
  let pointer = { x: 0, y: 0 }
  let timer: NodeJS.Timeout | undefined

  async function read() {
    const browser = await browsers.main()
    const { screenInfos } = await browser.send('Emulation.getScreenInfos').catch(cause => {
      // The newest protocol command that the shell needs: without it the browser is too old.
      throw /wasn't found/.test(messageOf(cause)) ? new Failure(BROWSER_WANTED, { cause }) : cause
    })
    const before = JSON.stringify(displays)
    displays = screenInfos.map(screen => ({
      id: screen.id,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    }))
    if (JSON.stringify(displays) !== before) for (const listener of [...listeners]) listener()
  }
  function watch() {
    timer = setTimeout(() => {
      read().then(
        () => listeners.size > 0 && watch(),
        () => {},
      )
    }, WATCH_MS)
    timer.unref()
  }

  return {
    async start() {
      const first = browsers.firstBounds()
      first.catch(() => {})
      // Its failure says more: the browser is too old, for example.
      await read()
      const { left = 0, top = 0, width = 0, height = 0 } = (await first) ?? {}
      pointer = { x: left + width / 2, y: top + height / 2 }
    },
    displays: () => displays,
    /** The middle of the first window: many desktops open it on the display with the pointer, whose place isn't known. */
    cursor: () => pointer,
    onDisplays(listener) {
      if (listeners.size === 0) {
        clearTimeout(timer)
        watch()
      }
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
        // At the program's end another look would start the browser anew, with an empty window.
        if (listeners.size === 0) clearTimeout(timer)
      }
    },
  }
}
