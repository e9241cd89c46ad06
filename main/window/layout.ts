import type { Limits, Rect } from '#platform/shell/index.ts'

const MIN_WIDTH = 500
const MIN_HEIGHT = 360
const MAX_WIDTH = 1680
const MAX_HEIGHT = 1080
const MARGIN = 12

type Side = { least: number; most: number; share: number }
const across: Side = { least: MIN_WIDTH, most: MAX_WIDTH, share: 0.96 }
const down: Side = { least: MIN_HEIGHT, most: MAX_HEIGHT, share: 0.94 }

/** Where the main window stands in a work area, how large it is and may become; starts from `bounds` where given. */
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
