import type { ReceiptLayer } from '#common/posters/orders.ts'
import { loadPicture, newSheet, type Pen, type Picture, paintCropped, paintText } from './painter.ts'

/** How a picture's subject is shown: its scale, and by how many pixels it is raised. */
export type View = { zoom: number; lift: number }

type PosterPicture = View & { file: string; mirrored: boolean }

/** The width of the rim that surely shows nothing but the backdrop. */
const RIM = 2
/** The scale at which the backdrop is extended: small enough to lose its grain. */
const COARSE = 1 / 36

/** Fades a picture's edges out. */
function softenEdges(pen: Pen, width: number, height: number, hasFoot: boolean) {
  const fade = (x: number, y: number, toX: number, toY: number) => {
    const run = pen.createLinearGradient(x, y, toX, toY)
    run.addColorStop(0, '#000')
    run.addColorStop(1, '#0000')
    pen.fillStyle = run
    pen.fillRect(0, 0, width, height)
  }
  pen.globalCompositeOperation = 'destination-out'
  // The fade is wide at the top, which is empty, and narrow at the sides, which the subject may reach.
  fade(0, 0, 0, height * 0.1)
  fade(0, 0, width * 0.03, 0)
  fade(width, 0, width * 0.97, 0)
  if (hasFoot) fade(0, height, 0, height * 0.98)
}

/** Draws the whole picture smaller, centred at the bottom, and extends its backdrop over the sheet. */
async function paintSmaller(pen: Pen, picture: Picture, { zoom, lift }: View) {
  const { width, height } = picture
  const [wide, high] = [Math.round(width * zoom), Math.round(height * zoom)]
  const [left, top] = [Math.round((width - wide) / 2), height - high - lift]
  const ground = await newSheet(Math.ceil(width * COARSE), Math.ceil(height * COARSE))
  ground.scale(ground.canvas.width / width, ground.canvas.height / height)
  ground.drawImage(picture, 0, 0, RIM, height, 0, top, width / 2, high)
  ground.drawImage(picture, width - RIM, 0, RIM, height, width / 2, top, width / 2, high)
  if (top > 0) ground.drawImage(picture, 0, 0, width, RIM, 0, 0, width, top)
  if (lift > 0) ground.drawImage(picture, 0, height - RIM, width, RIM, 0, height - lift, width, lift)
  pen.drawImage(ground.canvas, 0, 0, width, height)
  pen.filter = `blur(${width * 0.05}px)`
  pen.drawImage(ground.canvas, 0, 0, width, height)
  pen.filter = 'none'
  const shown = await newSheet(wide, high)
  shown.drawImage(picture, 0, 0, wide, high)
  softenEdges(shown, wide, high, lift > 0)
  pen.drawImage(shown.canvas, left, top)
}

/** A picture of the catalogue, mirrored or zoomed, so that few pictures give many posters. */
export async function paintPosterPicture({ file, mirrored, ...view }: PosterPicture): Promise<Pen> {
  const picture = await loadPicture(file)
  const { width, height } = picture
  const pen = await newSheet(width, height)
  if (mirrored) {
    pen.translate(width, 0)
    pen.scale(-1, 1)
  }
  if (view.zoom < 1 || view.lift > 0) await paintSmaller(pen, picture, view)
  // The subject is in the lower part, so the calm part above it is cropped first.
  else paintCropped(pen, picture, [0, 0, width, height], { focus: { x: 0.5, y: 0.72 }, zoom: view.zoom })
  pen.setTransform(1, 0, 0, 1, 0, 0)
  return pen
}

/** Paints a poster's texts into its picture. */
export function paintPosterText(pen: Pen, layers: readonly ReceiptLayer[]) {
  for (const { text, box, color, font, font_size, line_offsets, region_background, region_radius = 0 } of layers) {
    const [x = 0, y = 0, width = 0, height = 0] = box
    if (region_background) {
      pen.fillStyle = region_background
      pen.beginPath()
      pen.roundRect(x, y, width, height, region_radius)
      pen.fill()
    }
    const face = font === 'serif' ? 'serif' : 'sans'
    // Only texts with an offset for each line are centred.
    const place = line_offsets ? {} : ({ align: 'left', anchor: 'top' } as const)
    paintText(pen, text, [x, y, width, height], { size: font_size, fill: color, lines: 3, face, ...place })
  }
}
