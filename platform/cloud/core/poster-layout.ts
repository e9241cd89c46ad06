import type { PosterBox, PosterDesign } from '#common/posters/plan.ts'
import { type PosterRatio, type PosterSubject, posterFormats } from '../catalog/posters.ts'
import { fitText, lengthOf } from './poster-type.ts'

/** How a picture shows its things: so much larger or smaller than they were drawn, and that many pixels higher. */
export type View = { zoom: number; lift: number }

/** Smaller ones would be lost below the words. */
const SMALLEST_ZOOM = 0.5
/** A title is better small than broken. */
export const TITLE = 0.58
/** How high a headline may get, in parts of its largest size. */
const HEADLINE = 2.6

/** Where words can stand in a picture that is shown like this. */
export function calmPart(ratio: PosterRatio, { zoom, lift }: View): PosterBox {
  const { calm, height: whole } = posterFormats[ratio]
  const [x, y, width, height] = calm
  return [x, y, width, height - lift + (1 - zoom) * (whole - y - height)]
}

/** The view that leaves room for words of this height. Beside its words a wide picture shows everything as it is. */
function viewFor(wanted: number, ratio: PosterRatio, lift: number): View {
  const { calm, width, height: whole } = posterFormats[ratio]
  const [, y, , height] = calm
  const zoom = 1 - (wanted - height + lift) / (whole - y - height)
  return width > whole ? { zoom: 1, lift: 0 } : { zoom: Math.max(SMALLEST_ZOOM, Math.min(1, zoom)), lift }
}

/** Sets a headline and the rows below it, and finds the view of the picture that leaves them their room. */
export function layOut(
  headline: string,
  rows: string,
  { headline: head, body }: PosterSubject,
  { ratio, lift }: { ratio: PosterRatio; lift: number },
) {
  const { largest, calm } = posterFormats[ratio]
  const [, , width] = calm
  const padding = headline && body.background ? 16 : 0
  const setHead = (height: number) => {
    const set = fitText(headline, { width, height }, { most: largest, spacing: 1.2, font: head.font, unbroken: TITLE })
    return { ...set, height: headline ? set.lines.length * set.lineHeight + set.size * 0.3 : 0 }
  }
  // Without a headline the text is one, and looks like it.
  const look = headline
    ? { most: largest * 0.38, spacing: 1.42, font: body.font }
    : { most: largest * 0.8, spacing: 1.25, font: head.font, unbroken: TITLE }
  const setRows = (height: number) => {
    const set = fitText(rows, { width: width - padding * 2, height: height - padding * 2 }, look)
    return { ...set, height: rows ? set.lines.length * set.lineHeight + padding * 2 : 0 }
  }

  const wanted = setHead(largest * HEADLINE).height + setRows(Number.POSITIVE_INFINITY).height
  const view = viewFor(wanted, ratio, lift)
  const [x, y, , room] = calmPart(ratio, view)
  const top = setHead(Math.min(largest * HEADLINE, room * (rows ? 0.56 : 1)))
  const low = setRows(room - top.height)
  const design: PosterDesign = {
    text_mode: 'layers',
    headline: { ...head, size: top.size, line_height: 1.2 },
    body: { ...(headline ? body : head), size: low.size, line_height: low.lineHeight / low.size },
  }
  // The plate behind the rows is as wide as they are; their typeface may be a little wider than was reckoned.
  const longest = Math.max(...low.lines.map(line => lengthOf(line, look.font))) * low.size
  const lowWidth = padding ? Math.min(width, longest * 1.06 + padding * 2) : width
  // Where much is left over, the words don't hang at the edge.
  const start = y + Math.max(0, room - top.height - low.height) * 0.3
  const boxes = {
    headline: [x, start, width, top.height] as const,
    body: [x, start + top.height, lowWidth, low.height] as const,
  }
  return { design, boxes, view }
}
