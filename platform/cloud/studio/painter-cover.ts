import type { PlainRecord } from '#common/checks.ts'
import { COVER, type Look, photo, type TextLayer, whole } from '../catalog/cover-looks/layers.ts'
import {
  type Box,
  type Crop,
  inkOf,
  newSheet,
  type Pen,
  type Picture,
  paintCropped,
  paintSetText,
  pathMaker,
  setText,
} from './painter.ts'
import { inStyle, readEdit } from './painter-cover-edits.ts'

export type CoverOrder = {
  look: Look
  frame: Picture
  crop?: Crop
  /** Texts and pictures by their slots; a slot without one stays empty. */
  content: Readonly<Record<string, string>>
  images?: ReadonlyMap<string, Picture>
  style?: number
  edits?: PlainRecord
  blur?: boolean
  darken?: boolean
}

/** Where a text lies before the user's edit moves, turns and scales it: the editor does the same to this box. */
export type DrawnText = { id: string; slots: string[]; box: number[] }

const sheet: Box = [0, 0, COVER.width, COVER.height]
/** Where a face is expected in a frame that was cut to the cover's shape. */
const FACE = { x: 0.5, y: 0.41 }

/** The frame, cut to the cover's shape. All but an oval around the face and the body counts as its background. */
async function paintFrame({ frame, crop, blur, darken }: CoverOrder): Promise<Picture> {
  const { width, height } = COVER
  const pen = await newSheet(width, height)
  paintCropped(pen, frame, sheet, crop)
  if (!blur && !darken) return pen.canvas
  const back = await newSheet(width, height)
  back.filter = [blur && 'blur(16px)', darken && 'brightness(0.45)'].filter(Boolean).join(' ')
  back.drawImage(pen.canvas, 0, 0)
  back.filter = 'blur(36px)'
  back.globalCompositeOperation = 'destination-out'
  back.ellipse(width * FACE.x, height * 0.62, width * 0.3, height * 0.5, 0, 0, Math.PI * 2)
  back.fill()
  pen.drawImage(back.canvas, 0, 0)
  return pen.canvas
}

function turn(pen: Pen, [x, y, width, height]: Box, degrees: number, scale = 1) {
  pen.translate(x + width / 2, y + height / 2)
  pen.rotate((degrees * Math.PI) / 180)
  pen.scale(scale, scale)
  pen.translate(-x - width / 2, -y - height / 2)
}

function paintSlot(pen: Pen, { slot, box, lettering, tilt }: TextLayer, words: string, order: CoverOrder): DrawnText {
  const edit = readEdit(order.edits?.[slot])
  const set = setText(pen, words, box, edit.written(inStyle(lettering, order.style ?? 0)))
  pen.translate(edit.x, edit.y)
  turn(pen, set.box, tilt + edit.rotation, edit.scale)
  paintSetText(pen, { ...set, lettering: edit.outlined(set.lettering, set.size) })

  const [x, y, width, height] = set.box
  const [sin, cos] = [Math.abs(Math.sin((tilt * Math.PI) / 180)), Math.cos((tilt * Math.PI) / 180)]
  const [wide, high] = [width * cos + height * sin, width * sin + height * cos]
  return { id: slot, slots: [slot], box: [x + (width - wide) / 2, y + (height - high) / 2, wide, high].map(Math.round) }
}

/** Shows all of a picture in the middle of a box. */
function paintWithin(pen: Pen, picture: Picture, [x, y, width, height]: Box) {
  const scale = Math.min(width / picture.width, height / picture.height)
  const [wide, high] = [picture.width * scale, picture.height * scale]
  pen.drawImage(picture, x + (width - wide) / 2, y + (height - high) / 2, wide, high)
}

/** Paints a look over a frame. */
export async function paintCover(order: CoverOrder): Promise<{ pen: Pen; texts: DrawnText[] }> {
  const { look, content, images } = order
  const [pen, frame, pathOf] = await Promise.all([newSheet(COVER.width, COVER.height), paintFrame(order), pathMaker()])
  const texts: DrawnText[] = []

  for (const layer of look.some(({ is }) => is === 'photo') ? look : [photo(whole), ...look]) {
    pen.save()
    if (layer.is === 'text') {
      const words = content[layer.slot]?.trim()
      if (words) texts.push(paintSlot(pen, layer, words, order))
    } else if (layer.is === 'image') {
      const picture = images?.get(layer.slot)
      if (picture) paintWithin(pen, picture, layer.box)
    } else if (layer.is === 'line') {
      Object.assign(pen, { strokeStyle: layer.colour, lineWidth: layer.width, lineJoin: 'round', lineCap: 'round' })
      pen.stroke(pathOf(layer.path))
    } else {
      const path = pathOf(layer.path)
      const [left, top, right, foot] = path.computeTightBounds()
      const box: Box = [left, top, right - left, foot - top]
      turn(pen, box, layer.tilt)
      if (layer.is === 'photo') {
        pen.clip(path)
        paintCropped(pen, frame, box, { focus: FACE })
      } else {
        pen.fillStyle = inkOf(pen, layer.ink, box, layer.across)
        pen.fill(path)
      }
    }
    pen.restore()
  }
  return { pen, texts }
}
