import type { Page, Rect, View } from '../../index.ts'
import type { SystemWindow } from '../browser/x11.ts'
import type { PageHandle } from '../pages/page.ts'

/** The window that a view belongs to. */
export type ViewOwner = {
  page: Page
  system: SystemWindow | null
  /** Screen pixels per CSS pixel of the page: the display's scale times the page's zoom. */
  scale(): number
  /** An area of the page as bounds for another window of the browser. */
  onScreen(area: Rect): Promise<Rect>
}

export type ViewHandle = {
  view: View
  /** Adds the view to a window, or removes it. Called again when the window's scale has changed. */
  attach(owner: ViewOwner | null): void
}

/**
 * A page over an area of a window. A visible run nests the page's own browser window in the other one; a headless run
 * only gives the page the area's size.
 */
export function openView({ page, session, system, destroy }: PageHandle): ViewHandle {
  // Only the window's page is asked before closing.
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type === 'beforeunload') session.tell('Page.handleJavaScriptDialog', { accept: true })
  })

  type Place = { owner: SystemWindow | null; scale: number; area: Rect; shown: boolean }
  let wanted: Place = { owner: null, scale: 1, area: { x: 0, y: 0, width: 0, height: 0 }, shown: true }
  let current: Place = { ...wanted, shown: false }
  let moving = false
  let wantsKeyboard = false
  /** The page of the view's last window. */
  let around: Page | null = null

  /** Applies the latest state; intermediate ones are skipped while a step is running. */
  async function follow() {
    if (moving) return
    moving = true
    while (current !== wanted && !page.closed) {
      const next = wanted
      if (system) await moveSystemWindow(system, current, next)
      else await resize(next.area)
      current = next
      await passKeyboard()
    }
    moving = false
  }
  /** Only in the state that was wanted last, and before the next one: a hidden window can't have it. */
  async function passKeyboard() {
    if (!wantsKeyboard || current !== wanted) return
    wantsKeyboard = false
    if (isVisible(current) && (await current.owner?.hasKeyboard())) await system?.takeKeyboard()
  }
  const isVisible = ({ shown, owner }: Place) => shown && owner !== null
  const resize = ({ width, height }: Rect) =>
    session.tell('Emulation.setDeviceMetricsOverride', {
      width: Math.max(1, width),
      height: Math.max(1, height),
      deviceScaleFactor: 1,
      mobile: false,
    })
  async function moveSystemWindow(window: SystemWindow, before: Place, next: Place) {
    const isNew = next.owner !== null && next.owner !== before.owner
    if (isNew && next.owner) await window.moveInto(next.owner.id)
    if (isNew || next.area !== before.area || next.scale !== before.scale) await window.place(next.area, next.scale)
    if (isVisible(next)) await window.show()
    else await window.hide()
  }
  const change = (part: Partial<Place>) => {
    wanted = { ...wanted, ...part }
    follow().catch(error => {
      moving = false
      // Failures are expected when the window closes, and its nested views with it.
      if (!page.closed && !around?.closed) console.warn('The view could not be moved', error)
    })
  }

  return {
    view: {
      page,
      place: area => change({ area }),
      show: shown => change({ shown }),
      takeKeyboard() {
        wantsKeyboard = true
        change({})
      },
      destroy,
    },
    attach(owner) {
      around = owner?.page ?? around
      change({ owner: owner?.system ?? null, ...(owner && { scale: owner.scale() }) })
    },
  }
}
