/*
 * Turns a page's browser target into a program window: commands go out as protocol calls, and
 * polling reads back what the browser or the user has done. `look` ties it together: it copies the
 * browser's answer into the shared `bounds` and `state`, emits the differences and corrects a size
 * outside the limits through `place`. `watch` repeats it while the page lives. The content size
 * takes another way, through `contentResized`. Hidden pages get an emulated size instead and
 * aren't polled.
 */
import type { Limits, Off, Rect, View, Window, WindowOptions } from '../../index.ts'
import type { Protocol } from '../browser/protocol.ts'
import type { PageHandle } from '../pages/page.ts'
import { guardLeaving } from './leaving.ts'
import type { ViewHandle } from './view.ts'

type Event = 'moved' | 'resized' | 'state' | 'closed'
type State = Window['state']

/**
 * The browser's names for the states; where they are looked up, a missing or unknown one counts as
 * normal.
 */
const STATES: Record<string, State> = {
  normal: 'normal',
  minimized: 'minimised',
  maximized: 'maximised',
  fullscreen: 'fullscreen',
}
/** Polling intervals: the browser has no event for moved or resized windows. */
const WATCH_MS = { moving: 100, still: 400 }

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)

export type WindowHandle = PageHandle & {
  window: Window
  isHidden: boolean
  /** Called by the page's frame script at every resize and zoom, before the page's own listeners. */
  contentResized(width: number, height: number): void
  fillScreen(on: boolean): void
}

/** Creates the window for a newly opened page. */
export async function openWindow(
  handle: PageHandle,
  options: WindowOptions & { views(view: View): ViewHandle | undefined },
): Promise<WindowHandle> {
  const { page, session, browser, targetId, destroy } = handle
  const { windowId, bounds: first } = await browser.send('Browser.getWindowForTarget', { targetId })
  const listeners: Record<Event, Set<() => void>> = {
    moved: new Set(),
    resized: new Set(),
    state: new Set(),
    closed: new Set(),
  }
  const emit = (event: Event) => {
    // Goes through a copy, so a listener may add or remove listeners meanwhile; an added one first
    // hears the next event.
    for (const listener of [...listeners[event]]) listener()
  }
  let limits: Limits | null = options.limits ?? null
  let bounds = options.bounds
  let content = { width: bounds.width, height: bounds.height }
  // The browser opens a window maximised if the last one was closed so.
  let state: State = STATES[first.windowState ?? 'normal'] ?? 'normal'
  let mayClose: (isGuarded: boolean) => boolean | Promise<boolean> = () => false
  /** Counts the program's own changes: bounds that were requested before the latest one are outdated. */
  let changes = 0

  const within = (rect: Rect): Rect =>
    limits
      ? {
          ...rect,
          width: clamp(rect.width, limits.minWidth, limits.maxWidth),
          height: clamp(rect.height, limits.minHeight, limits.maxHeight),
        }
      : rect
  const set = (change: Protocol.Browser.Bounds) => browser.tell('Browser.setWindowBounds', { windowId, bounds: change })
  const setState = async (windowState: Protocol.Browser.WindowState) => {
    await set({ windowState })
    await look()
  }
  async function place(rect: Rect) {
    const { x, y, width, height } = within(rect)
    // The browser refuses a position or size for a window that isn't normal, so the state changes
    // first, in a call of its own.
    if (state !== 'normal') await set({ windowState: 'normal' })
    await set({ left: x, top: y, width, height })
  }

  async function look(): Promise<boolean> {
    const asked = changes
    const { bounds: found } = await browser.send('Browser.getWindowBounds', { windowId })
    // The program has placed the window while the answer was on its way, so the answer may hold
    // the old bounds. True makes the next poll come soon.
    if (asked !== changes) return true
    const now: Rect = {
      x: found.left ?? bounds.x,
      y: found.top ?? bounds.y,
      width: found.width ?? bounds.width,
      height: found.height ?? bounds.height,
    }
    const before = { bounds, state }
    // Both are stored before anything is emitted, so a listener that asks the window gets the new
    // values.
    bounds = now
    state = STATES[found.windowState ?? 'normal'] ?? 'normal'
    const moved = now.x !== before.bounds.x || now.y !== before.bounds.y
    const resized = now.width !== before.bounds.width || now.height !== before.bounds.height
    if (moved) emit('moved')
    if (resized) emit('resized')
    if (state !== before.state) emit('state')
    const inside = within(now)
    // A window that leaves another state is normal a moment before it has its old size.
    const isSettled = state === 'normal' && before.state === 'normal'
    // With a maximum of 800 × 500, a window dragged to 900 × 600 is placed again at 800 × 500; the
    // next look then reports that as a resize.
    if (isSettled && (inside.width !== now.width || inside.height !== now.height)) await place(inside)
    return moved || resized || state !== before.state
  }

  let timer: NodeJS.Timeout | undefined
  function watch(delay: number) {
    // The next timer starts only after the answer, so the looks of this chain don't overlap; a
    // failed one ends it.
    timer = setTimeout(() => {
      look().then(
        changed => page.closed || watch(changed ? WATCH_MS.moving : WATCH_MS.still),
        () => {},
      )
    }, delay)
    timer.unref()
  }
  session.gone.then(() => {
    clearTimeout(timer)
    emit('closed')
  })
  const { close } = guardLeaving(handle, isGuarded => mayClose(isGuarded))

  const window: Window = {
    page,
    get state() {
      return state
    },
    get closed() {
      return page.closed
    },
    bounds: () => ({ ...bounds }),
    contentSize: () => ({ ...content }),
    place(rect) {
      // The new bounds hold at once, without waiting for the browser. As `look` compares with
      // them, it emits no `moved` or `resized` if the browser does exactly as told.
      changes++
      bounds = within(rect)
      place(rect)
    },
    limit(next) {
      limits = next
      // In other states the size stays as it is; the limits take hold once two looks in a row have
      // found the window normal.
      if (state === 'normal') look().catch(() => {})
    },
    // The browser shows its windows from the start.
    show() {},
    minimise: () => void setState('minimized'),
    maximise: () => void setState('maximized'),
    restore: () => void setState('normal'),
    async focus() {
      // The known state is as old as the last poll.
      await look().catch(() => {})
      if (state === 'minimised') await set({ windowState: 'normal' })
      await session.tell('Page.bringToFront')
      // `closed` is emitted one turn of the event loop after `Target.detachedFromTarget`.
      await new Promise(setImmediate)
    },
    close,
    destroy,
    mayClose(rule) {
      mayClose = rule
    },
    on(event, listener): Off {
      listeners[event].add(listener)
      return () => void listeners[event].delete(listener)
    },
    add: view => options.views(view)?.attach(true),
    remove: view => options.views(view)?.attach(false),
  }

  if (options.hidden) {
    const { width, height } = bounds
    // At a scale of 1, bounds of 1080 × 1440 give a picture of exactly that many pixels.
    await session.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
  } else {
    const { background, title } = options
    // Until the page sets its own title.
    if (title) session.tell('Runtime.evaluate', { expression: `document.title = ${JSON.stringify(title)}` })
    if (background)
      handle.prepare(session.send('Emulation.setDefaultBackgroundColorOverride', { color: colour(background) }))
    await place(bounds)
    watch(WATCH_MS.still)
  }
  return {
    ...handle,
    window,
    isHidden: options.hidden === true,
    contentResized(width, height) {
      content = { width, height }
    },
    fillScreen: on => void setState(on ? 'fullscreen' : 'normal'),
  }
}

/** Parses "#RRGGBB". */
function colour(text: string): Protocol.DOM.RGBA {
  // "#ff6600" gives 255 from the top byte, 102 from the middle one and 0 from the last.
  const value = Number.parseInt(text.slice(1), 16)
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 }
}
