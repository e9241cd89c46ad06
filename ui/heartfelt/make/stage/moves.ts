import type { HeartfeltOptions, HeartfeltPreview } from '#common/heartfelt/options.ts'
import { type HeartfeltCaptionLayout, heartfeltCaptionLayout, heartfeltScale } from './layout.ts'

/** What the user has taken hold of: the subtitles, or their handle. */
export type Grip = 'move' | 'resize'
type Point = { x: number; y: number }

/** How the subtitles follow a pointer that was pressed at `start`, over a stage at that place on the page. */
export function followPointer(
  grip: Grip,
  start: Point,
  from: HeartfeltCaptionLayout,
  stage: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
) {
  const middle = { x: stage.left + from.x * stage.width, y: stage.top + from.y * stage.height }
  const distance = (point: Point) => Math.hypot(point.x - middle.x, point.y - middle.y)
  const first = Math.max(1, distance(start))
  return (now: Point): HeartfeltCaptionLayout =>
    grip === 'resize'
      ? { ...from, scale: heartfeltScale((from.scale * distance(now)) / first) }
      : {
          ...from,
          x: from.x + (now.x - start.x) / stage.width,
          y: from.y + (now.y - start.y) / stage.height,
        }
}

const ways: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
const larger = ['ArrowUp', 'ArrowRight', '+']
const smaller = ['ArrowDown', 'ArrowLeft', '-']

/** Where a key puts the subtitles; nothing for a key that doesn't. */
export function followKey(
  grip: Grip,
  { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>,
  from: HeartfeltCaptionLayout,
): HeartfeltCaptionLayout | undefined {
  if (grip === 'resize') {
    const factor = larger.includes(key) ? 1.05 : smaller.includes(key) ? 0.95 : undefined
    return factor && { ...from, scale: heartfeltScale(from.scale * factor) }
  }
  const way = ways[key]
  const step = shiftKey ? 0.002 : 0.01
  return way && { ...from, x: from.x + way[0] * step, y: from.y + way[1] * step }
}

type Placement = Pick<HeartfeltOptions, 'position' | 'x' | 'y' | 'scale' | 'custom'>

/** The draft's new place, fitted into the frame. `kept`: "自定义" comes back to it. */
export function placedAt(
  wanted: HeartfeltCaptionLayout,
  style: string,
  preview: HeartfeltPreview | undefined,
  kept: boolean,
): Placement {
  const layout = heartfeltCaptionLayout({ ...wanted, style, position: 'custom' }, preview)
  return { ...layout, position: 'custom', ...(kept && { custom: layout }) }
}
