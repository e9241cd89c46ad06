import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { HeartfeltOptions, HeartfeltPreview } from '#common/heartfelt/options.ts'
import { heartfeltAnchorY } from '#common/heartfelt/styles.ts'

/** The frame that subtitles are measured in, and the room that they may take in it. */
const FRAME = { width: 1080, height: 1920 }
const ROOM = { width: 1032, height: 1840 }
const MARGIN = { x: 0.022, y: 0.021 }
const UNKNOWN_BLOCK = { width: 820, height: 400 }
const [SMALLEST, LARGEST] = [0.4, 1.65]

/** Where the subtitles stand: their middle as parts of the frame, and how much larger than drawn they are. */
export type HeartfeltCaptionLayout = { scale: number; x: number; y: number }

type Placed = Pick<HeartfeltOptions, 'style' | 'position' | 'x' | 'y' | 'scale'>

const between = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** The place that the draft wishes for, fitted into the frame. */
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

export const heartfeltScale = (scale: number) => between(scale, SMALLEST, LARGEST)

/** The video that the last result was made from; none when that is the result itself. */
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
