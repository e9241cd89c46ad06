import type { DesktopShell, Display, Limits, Rect, Window } from '#platform/shell/index.ts'

const MIN_WIDTH = 500
const MIN_HEIGHT = 360
const MAX_WIDTH = 1680
const MAX_HEIGHT = 1080
const MARGIN = 12

type Side = { least: number; most: number; share: number }
const across: Side = { least: MIN_WIDTH, most: MAX_WIDTH, share: 0.96 }
const down: Side = { least: MIN_HEIGHT, most: MAX_HEIGHT, share: 0.94 }

/** The position, size and size limits of the main window in a work area; based on `bounds` where given. */
export function windowLayout(workArea: Rect, bounds?: Rect): Rect & Limits {
  const x = fitSide(across, workArea.x, workArea.width, bounds?.x, bounds?.width)
  const y = fitSide(down, workArea.y, workArea.height, bounds?.y, bounds?.height)
  return {
    x: x.start,
    y: y.start,
    width: x.size,
    height: y.size,
    minWidth: x.min,
    minHeight: y.min,
    maxWidth: x.max,
    maxHeight: y.max,
  }
}

function fitSide({ least, most, share }: Side, areaStart: number, area: number, oldStart?: number, oldSize?: number) {
  const room = Math.max(1, area - 2 * MARGIN)
  const min = Math.min(least, room)
  const max = Math.min(most, room)
  const size = Math.min(Math.max(Math.round(oldSize ?? area * share), min), max)
  const wanted = oldStart ?? areaStart + (area - size) / 2
  const start = Math.round(Math.min(Math.max(wanted, areaStart + MARGIN), areaStart + area - MARGIN - size))
  return { start, size, min, max }
}

const SETTLE_MS = 250
const SMALLEST_CORRECTION = 4

/** The display with the largest part of an area, else the nearest one. */
export function displayOf(displays: readonly Display[], area: Rect): Display | undefined {
  return displays.toSorted((a, b) => closeness(b.bounds, area) - closeness(a.bounds, area))[0]
}

/** The size of the overlap; negative values are the distance. */
function closeness(a: Rect, b: Rect): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return width > 0 && height > 0 ? width * height : -Math.hypot(Math.min(width, 0), Math.min(height, 0))
}

/**
 * Refits the window after it was moved to another display or the displays have changed; debounced, and never within one
 * display.
 */
export function followDisplays(
  window: Window,
  shell: Pick<DesktopShell, 'displays' | 'onDisplays'>,
  initialDisplay: Display,
): void {
  let home = initialDisplay.id
  let displaysChanged = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function fit() {
    const force = displaysChanged
    displaysChanged = false
    if (window.closed || window.state !== 'normal') return
    const bounds = window.bounds()
    const display = displayOf(shell.displays(), bounds)
    if (!display || (display.id === home && !force)) return
    home = display.id

    const { x, y, width, height, ...limits } = windowLayout(display.workArea, bounds)
    window.limit(limits)
    const corrections = [x - bounds.x, y - bounds.y, width - bounds.width, height - bounds.height]
    if (corrections.some(by => Math.abs(by) > SMALLEST_CORRECTION)) window.place({ x, y, width, height })
  }
  const fitSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(fit, SETTLE_MS)
  }

  window.on('moved', fitSoon)
  window.on('resized', fitSoon)
  window.on('state', fitSoon)
  // Systems move windows right after such a change, so the refit is forced even when the display is the same.
  const stopListening = shell.onDisplays(() => {
    displaysChanged = true
    fitSoon()
  })
  window.on('closed', () => {
    clearTimeout(timer)
    stopListening()
  })
}
