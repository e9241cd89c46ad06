import type { Page, Rect, View } from '../../index.ts'
import type { SystemWindow } from '../browser/x11.ts'
import type { PageHandle } from '../pages/page.ts'

/** What a view needs of the window that it lies over. */
export type ViewOwner = {
  page: Page
  system: SystemWindow | null
  /** Where on the screen the page begins. */
  contentOrigin(): { x: number; y: number }
}

export type ViewHandle = {
  view: View
  /** Lays the view into a window, or takes it out. */
  attach(owner: ViewOwner | null): void
}

/**
 * A page laid over a rectangle of a window. A visible run nests the page's own window in the other one; without a
 * display the page has the rectangle's size, and nothing lies over anything.
 */
export function openView(
  { page, session, system, destroy }: PageHandle,
  /** The pixels of the screen to one of the page. */
  scale: () => number,
): ViewHandle {
  // It belongs to the window, whose page is the one to be asked.
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type === 'beforeunload') session.tell('Page.handleJavaScriptDialog', { accept: true })
  })

  type Place = { owner: string | null; area: Rect; shown: boolean }
  let wanted: Place = { owner: null, area: { x: 0, y: 0, width: 0, height: 0 }, shown: true }
  let current: Place = { ...wanted, shown: false }
  let moving = false
  /** The page of the window that the view lay in last. */
  let around: Page | null = null

  /** Each step takes a while, and only the newest place matters when it's done. */
  async function follow() {
    if (moving) return
    moving = true
    while (current !== wanted && !page.closed) {
      const next = wanted
      if (system) await moveSystemWindow(system, current, next)
      else await resize(next.area)
      current = next
    }
    moving = false
  }
  const resize = ({ width, height }: Rect) =>
    session.tell('Emulation.setDeviceMetricsOverride', {
      width: Math.max(1, width),
      height: Math.max(1, height),
      deviceScaleFactor: 1,
      mobile: false,
    })
  async function moveSystemWindow(window: SystemWindow, before: Place, next: Place) {
    const visible = next.shown && next.owner !== null
    const isNew = next.owner !== null && next.owner !== before.owner
    if (isNew && next.owner) await window.moveInto(next.owner)
    if (isNew || next.area !== before.area) await window.place(next.area, scale())
    if (visible) await window.show()
    else await window.hide()
  }
  const change = (part: Partial<Place>) => {
    wanted = { ...wanted, ...part }
    follow().catch(error => {
      moving = false
      // A window that closes takes along what lies in it.
      if (!page.closed && !around?.closed) console.warn('The view could not be moved', error)
    })
  }

  return {
    view: {
      page,
      place: area => change({ area }),
      show: shown => change({ shown }),
      destroy,
    },
    attach(owner) {
      around = owner?.page ?? around
      change({ owner: owner?.system?.id ?? null })
    },
  }
}
