import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { HeartfeltOptions, HeartfeltPreview } from '#common/heartfelt/options.ts'
import { type HeartfeltPosition, heartfeltAnchorY } from '#common/heartfelt/styles.ts'

/** The frame in which subtitles are measured, and the area that they may fill. */
const FRAME = { width: 1080, height: 1920 }
const ROOM = { width: 1032, height: 1840 }
const MARGIN = { x: 0.022, y: 0.021 }
const UNKNOWN_BLOCK = { width: 820, height: 400 }
const [SMALLEST, LARGEST] = [0.4, 1.65]

/** The subtitles' centre, in fractions of the frame, and their scale. */
export type HeartfeltCaptionLayout = { scale: number; x: number; y: number }

type Placed = Pick<HeartfeltOptions, 'style' | 'position' | 'x' | 'y' | 'scale'>

const between = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** The draft's layout, clamped to the frame. */
export function heartfeltCaptionLayout(
  { style, position, x, y, scale: wanted }: Placed,
  preview: HeartfeltPreview | undefined,
): HeartfeltCaptionLayout {
  const pages = preview?.pages.length ? preview.pages : [UNKNOWN_BLOCK]
  const width = Math.max(...pages.map(page => page.width))
  const height = Math.max(...pages.map(page => page.height))
  const scale = Math.min(wanted, ROOM.width / width, ROOM.height / height)
  const [halfWidth, halfHeight] = [(width * scale) / FRAME.width / 2, (height * scale) / FRAME.height / 2]
  const anchor = heartfeltAnchorY(style, position)
  return {
    scale,
    x: between(anchor === undefined ? x : 0.5, halfWidth + MARGIN.x, 1 - halfWidth - MARGIN.x),
    y: between(anchor ?? y, halfHeight + MARGIN.y, 1 - halfHeight - MARGIN.y),
  }
}

/** The draft with another position. "自定义" begins where the subtitles last stood under it, or else where they are. */
export function atPosition(
  draft: HeartfeltOptions,
  position: HeartfeltPosition,
  preview: HeartfeltPreview | undefined,
): HeartfeltOptions {
  const custom = draft.position === 'custom' ? { x: draft.x, y: draft.y, scale: draft.scale } : draft.custom
  if (position !== 'custom') return { ...draft, position, custom }
  // The scale stays as wanted: the position left belongs to a video that may have been made with it.
  const { x, y } = heartfeltCaptionLayout(draft, preview)
  return { ...draft, position, ...(custom ?? { x, y }) }
}

const heartfeltScale = (scale: number) => between(scale, SMALLEST, LARGEST)

/** The source video of the last result; undefined when that is the result itself. */
export function heartfeltSourceAsset(
  { id, mode, source, outputs }: CreationProject,
  { output }: HeartfeltOptions,
): MediaAsset | undefined {
  const { project_id, reference_id } = output?.snapshot ?? {}
  if (mode !== 'heartfelt' || project_id !== id) return undefined
  if (typeof reference_id !== 'string' || reference_id === output?.assetId) return undefined
  const sources = outputs.filter(({ role }) => role === 'source').map(({ asset }) => asset)
  return [source, ...sources].find(asset => asset?.id === reference_id) ?? undefined
}

/** What the user drags: the subtitles, or their resize handle. */
export type Grip = 'move' | 'resize'
type Point = { x: number; y: number }

/** Pixels by which a hand moves the pointer unintentionally while pressing. */
const TREMBLE = 4

/**
 * Returns the layout for each position of a pointer that was pressed at `start`, or undefined as long as the press isn't
 * a drag; `stage` is the stage's place on the page.
 */
export function followPointer(
  grip: Grip,
  start: Point,
  from: HeartfeltCaptionLayout,
  stage: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
) {
  const middle = { x: stage.left + from.x * stage.width, y: stage.top + from.y * stage.height }
  const distance = (point: Point) => Math.hypot(point.x - middle.x, point.y - middle.y)
  const first = Math.max(1, distance(start))
  let isDrag = false
  return (now: Point): HeartfeltCaptionLayout | undefined => {
    isDrag ||= Math.hypot(now.x - start.x, now.y - start.y) > TREMBLE
    if (!isDrag) return undefined
    return grip === 'resize'
      ? { ...from, scale: heartfeltScale((from.scale * distance(now)) / first) }
      : {
          ...from,
          x: from.x + (now.x - start.x) / stage.width,
          y: from.y + (now.y - start.y) / stage.height,
        }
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

/** The layout after a key press; undefined for keys without effect. */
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

/**
 * The draft's fields for a new layout, clamped to the frame. A scale that is only shown smaller, to fit, stays as wanted:
 * a video at another position may have been made with it.
 */
export function placedAt(
  wanted: HeartfeltCaptionLayout,
  draft: Placed,
  preview: HeartfeltPreview | undefined,
): Pick<HeartfeltOptions, 'position' | 'x' | 'y' | 'scale'> {
  const layout = heartfeltCaptionLayout({ ...wanted, style: draft.style, position: 'custom' }, preview)
  const isResized = layout.scale !== heartfeltCaptionLayout(draft, preview).scale
  return { ...layout, scale: isResized ? layout.scale : draft.scale, position: 'custom' }
}
