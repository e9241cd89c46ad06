import { Failure, messageOf } from '#common/failure.ts'
import type { DesktopShell, Display } from '../../index.ts'
import { BROWSER_WANTED } from '../../systems/browsers.js'
import type { Browser } from '../browser/launch.ts'
import { cursorPosition } from '../browser/x11.ts'

/** The polling interval while there are listeners: the browser has no event for changed displays. */
const WATCH_MS = 1500

export function createDisplays(options: {
  canPoint: boolean
  browser(): Promise<Browser>
}): Pick<DesktopShell, 'displays' | 'cursor' | 'onDisplays'> & { read(): Promise<void> } {
  const listeners = new Set<() => void>()
  let displays: Display[] = []
  /** Screen pixels per CSS pixel. */
  let scale = 1
  let timer: NodeJS.Timeout | undefined

  async function read() {
    const browser = await options.browser()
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
    scale = screenInfos[0]?.devicePixelRatio ?? 1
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
    read,
    displays: () => displays,
    /** The mouse position, or the first display's corner where it can't be read. */
    cursor() {
      if (!options.canPoint) return { x: displays[0]?.bounds.x ?? 0, y: displays[0]?.bounds.y ?? 0 }
      const { x, y } = cursorPosition()
      return { x: Math.round(x / scale), y: Math.round(y / scale) }
    },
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
