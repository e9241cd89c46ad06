import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page, Rect } from '../../index.ts'
import type { Protocol } from '../browser/protocol.ts'
import type { PlaceView } from '../page-options.ts'
import type { PageHandle } from '../pages/page.ts'
import { watchDepartures } from './leaving.ts'
import type { ViewHandle, ViewOwner } from './view.ts'

type Place = PlaceView & { page: Page; handle: PageHandle; bring(): void }

/** The areas of views in separate windows. The pages draw placeholders there, with a button to show the view. */
export function createPlaces() {
  const places = new Map<string, Place>()
  const view = (page: Page): PlaceView[] =>
    [...places.values()].filter(place => place.page === page).map(({ id, area }) => ({ id, area }))
  return {
    view,
    /** The view of this page that was focused last. */
    inFront: (page: Page, front: Page | null) =>
      [...places.values()].find(place => place.page === page && place.handle.page === front)?.handle ?? null,
    bring: (page: Page, id: string) => places.get(id)?.page === page && places.get(id)?.bring(),
    set(id: string, place: Place | null) {
      const before = places.get(id)?.page
      if (place) places.set(id, place)
      else places.delete(id)
      for (const page of new Set([before, place?.page])) page?.send('~places', view(page))
    },
  }
}

/** Programs can't restore minimised windows on Wayland, so the windows of hidden views stay open there. */
const canComeBack = () => process.platform !== 'linux' || Boolean(process.env.DISPLAY)

/** How often placing a window is tried: some desktops ignore it. */
const PLACE = { tries: 10, ms: 50 }

/**
 * A view in a separate window, where windows can't be nested. The window first appears over the view's area and is
 * minimised while the view is hidden. When the user closes it, it's only minimised, since the page may still be
 * working.
 */
export function openApartView(handle: PageHandle, places: ReturnType<typeof createPlaces>): ViewHandle {
  const { page, browser, session, targetId, destroy } = handle
  const id = randomUUID()
  let owner: ViewOwner | null = null
  let area: Rect = { x: 0, y: 0, width: 0, height: 0 }
  let shown = true
  let isPlaced = false
  let isOut = true
  let moving = false

  const setBounds = async (bounds: Protocol.Browser.Bounds) => {
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId })
    await browser.send('Browser.setWindowBounds', { windowId, bounds })
  }
  const putAway = () => setBounds({ windowState: 'minimized' })
  async function bring() {
    await setBounds({ windowState: 'normal' })
    if (!isPlaced && owner) await placeOver(owner)
    await session.tell('Page.bringToFront')
  }
  /** Retries, since a window ignores its new position while it is still being restored. */
  async function placeOver({ onScreen }: ViewOwner) {
    const { x, y, width, height } = await onScreen(area)
    const wanted = { left: x, top: y, width, height }
    for (let tries = 0; tries < PLACE.tries && !isPlaced; tries++) {
      await setBounds(wanted).catch(() => {})
      await wait(PLACE.ms)
      const { bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
      isPlaced = bounds.windowState === 'normal' && bounds.width === wanted.width
    }
    isPlaced = true
  }
  const complain = (error: unknown) => page.closed || console.warn('The view could not be moved', error)

  /** Applies the latest state; intermediate ones are skipped while a step is running. */
  async function follow() {
    const isWanted = () => owner !== null && shown
    const place =
      owner && shown ? { id, area, handle, page: owner.page, bring: () => void bring().catch(complain) } : null
    places.set(id, place)
    if (moving) return
    moving = true
    try {
      while (isOut !== isWanted() && !page.closed) {
        isOut = isWanted()
        if (isOut) await bring()
        else if (canComeBack()) await putAway()
      }
    } catch (error) {
      complain(error)
    } finally {
      moving = false
    }
  }

  const departures = watchDepartures(handle)
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return
    const accept = departures.take() !== null
    session.tell('Page.handleJavaScriptDialog', { accept })
    if (!accept) putAway().catch(complain)
  })
  page.on('closed', () => places.set(id, null))
  follow()

  return {
    view: {
      page,
      place(next) {
        area = next
        follow()
      },
      show(on) {
        shown = on
        follow()
      },
      // The system gives it to a window that appears.
      takeKeyboard() {},
      destroy,
    },
    attach(next) {
      owner = next
      follow()
    },
  }
}
