import type { ReceiptLayer } from '#common/posters/job.ts'
import { type Box, loadPicture, newSheet, type Pen, paintCropped, paintText } from './painter.ts'

export type PosterPicture = { file: string; mirrored: boolean; zoom: number }

/** A picture of the catalogue, turned about or seen from nearer: so few make many. */
export async function paintPosterPicture({ file, mirrored, zoom }: PosterPicture): Promise<Pen> {
  const picture = await loadPicture(file)
  const { width, height } = picture
  const pen = await newSheet(width, height)
  if (mirrored) {
    pen.translate(width, 0)
    pen.scale(-1, 1)
  }
  // What is shown stands low, so the calm part above it gives way first.
  paintCropped(pen, picture, [0, 0, width, height], { focus: { x: 0.5, y: 0.72 }, zoom })
  pen.setTransform(1, 0, 0, 1, 0, 0)
  return pen
}

/** Sets the words that belong to a poster into its picture, for whoever takes it as a whole. */
export function paintPosterText(pen: Pen, layers: readonly ReceiptLayer[]) {
  for (const { text, box, color, font, font_size, weight, region_background, region_radius = 0 } of layers) {
    const [x = 0, y = 0, width = 0, height = 0] = box
    if (region_background) {
      pen.fillStyle = region_background
      pen.beginPath()
      pen.roundRect(x, y, width, height, region_radius)
      pen.fill()
    }
    const place: Box = [x, y, width, height]
    paintText(pen, text, place, {
      ...{ size: font_size, fill: color, lines: 3 },
      ...{ face: font === 'serif' ? 'serif' : 'sans', weight: weight >= 700 ? 700 : 400 },
    })
  }
}
