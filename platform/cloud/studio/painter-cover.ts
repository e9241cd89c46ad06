/*
 * Paints a cover by laying a look's layers over each other in their order, and returns the pen
 * together with the boxes of the painted texts. The video frame is prepared first, with its
 * optional blur and darkening, and then fills the photo layers. A text passes through a fixed
 * chain: the chosen style, the user's font and colours, the setting into its box, the move and
 * turn, and last the outline, which needs the size found by the setting.
 */
import { isNumberWithin, isRecord, matches, type PlainRecord } from '#common/checks.ts'
import { COVER, INK, type Look, photo, RED, type TextLayer, WHITE, whole, YELLOW } from './cover-layers.ts'
import {
  type Box,
  type Crop,
  inkOf,
  type Lettering,
  newSheet,
  type Pen,
  type Picture,
  paintCropped,
  paintSetText,
  pathMaker,
  setText,
} from './painter.ts'

/** The fonts that an edit may name. */
export const coverFonts = [
  { id: 'noto-sans-sc', name: '思源黑体', face: 'sans', weight: 700 },
  { id: 'noto-serif-sc', name: '思源宋体', face: 'serif', weight: 400 },
  { id: 'source-han-serif-sc-bold', name: '思源宋体·粗', face: 'serif', weight: 700 },
  { id: 'source-han-serif-sc-heavy', name: '思源宋体·特粗', face: 'serif', weight: 900 },
] as const

/**
 * A partial lettering that is spread over a look's own, so whatever it does not mention stays as
 * the look has it.
 */
type Colours = Partial<Lettering>
type Variant = { large: Colours; small: Colours }
const onBand = (fill: string, colour: string, round: number): Colours => ({ fill, band: { colour, round } })

/** The styles 1 to 5: other letterings for the same arrangement, readable on any background. */
const variants: readonly Variant[] = [
  { large: { fill: WHITE, outlines: [[RED, 0.09]], drop: ['#6d0d07', 0.05] }, small: onBand(INK, YELLOW, 0.75) },
  { large: { fill: WHITE, face: 'serif', outlines: [[INK, 0.03]], glow: INK }, small: onBand(INK, WHITE, 0) },
  { large: { ...onBand(INK, YELLOW, 0.12), face: 'sans' }, small: onBand(WHITE, INK, 0.12) },
  {
    large: {
      fill: [WHITE, '#8fe9ff'],
      outlines: [
        ['#0b3fb8', 0.08],
        [WHITE, 0.11],
      ],
      slanted: true,
    },
    small: onBand(WHITE, '#0b3fb8', 0.75),
  },
  {
    large: { fill: '#ff3d7f', outlines: [[WHITE, 0.09]], drop: ['#5a1030', 0.05] },
    small: onBand(WHITE, '#5a1030', 0.3),
  },
]
/**
 * The keys are present with undefined values on purpose: spreading them wipes the look's own
 * effects before a variant adds its own. Without this step, a look's glow could show through a
 * style that has none.
 */
const plain: Colours = { outlines: undefined, drop: undefined, glow: undefined, band: undefined }

function inStyle(lettering: Lettering, style: number): Lettering {
  // Styles count from 1, so 0 or an unknown number finds no variant and leaves the lettering as it
  // is. With style 3, a text of size 120 gets ink on a yellow band, and one of size 60 gets white
  // on an ink band.
  const variant = variants[style - 1]
  return variant ? { ...lettering, ...plain, ...(lettering.size >= 110 ? variant.large : variant.small) } : lettering
}

/**
 * The alpha digits are required and letters must be lower case: "#ffe45cff" passes, "#ffe45c" does
 * not.
 */
const isColour = matches(/^#[0-9a-f]{8}$/)
const within = (value: unknown, least: number, most: number) => (isNumberWithin(value, least, most) ? value : undefined)

/** The user's changes to one text. Invalid values are ignored. */
function readEdit(value: unknown) {
  // Anything but a record counts as an empty edit, which means no shift, no rotation, scale 1 and
  // unchanged lettering apart from the highlight entry.
  const edit = isRecord(value) ? value : {}
  const colour = (name: string) => (isColour(edit[name]) ? edit[name] : undefined)
  return {
    x: within(edit.x, -5000, 5000) ?? 0,
    y: within(edit.y, -5000, 5000) ?? 0,
    rotation: within(edit.rotation, -180, 180) ?? 0,
    scale: within(edit.scale, 0.3, 3) ?? 1,

    /** Font, colour and highlighted words. */
    written(lettering: Lettering): Lettering {
      const { face, weight } = coverFonts.find(({ id }) => id === edit.font) ?? lettering
      const highlight = {
        words: typeof edit.highlight === 'string' ? edit.highlight : '',
        colour: colour('highlight_color') ?? '#ffe45cff',
      }
      return { ...lettering, face, weight, fill: colour('fill') ?? lettering.fill, highlight }
    },

    /** The outline's width is given in pixels, so it needs the final size of the letters. */
    outlined(lettering: Lettering, size: number): Lettering {
      const [stroke, pixels] = [colour('stroke'), within(edit.stroke_width, 0, 30)]
      if (stroke === undefined && pixels === undefined) return lettering
      // The look's first outline supplies whichever of colour and width the user left alone. White
      // and 0.05 serve where it has none.
      const [ownColour = WHITE, ownWidth = 0.05] = lettering.outlines?.[0] ?? []
      // Outline widths are shares of the letter size: 10 pixels on letters of size 200 make 0.05.
      const width = pixels === undefined ? ownWidth : pixels / size
      // An edited outline replaces all of the look's outlines with a single one, and a width of 0
      // removes them.
      return { ...lettering, outlines: width > 0 ? [[stroke ?? ownColour, width]] : [] }
    },
  }
}

type CoverOrder = {
  look: Look
  frame: Picture
  crop?: Crop
  /** Texts and pictures by their slots; a slot without one stays empty. */
  content: Readonly<Record<string, string>>
  images?: ReadonlyMap<string, Picture>
  style?: number
  /**
   * Keyed by slot, like the content; each entry is read by readEdit.
   */
  edits?: PlainRecord
  blur?: boolean
  darken?: boolean
}

/** A text's box before the user's edit moves, rotates and scales it. The editor applies the same edit to it. */
type DrawnText = { id: string; slots: string[]; box: number[] }

const sheet: Box = [0, 0, COVER.width, COVER.height]
/** The expected position of the face in a frame that is cropped to the cover's shape. */
const FACE = { x: 0.5, y: 0.41 }

/** Crops the frame to the cover's shape. Blurring and darkening leave out an oval around the person. */
async function paintFrame({ frame, crop, blur, darken }: CoverOrder): Promise<Picture> {
  const { width, height } = COVER
  const pen = await newSheet(width, height)
  paintCropped(pen, frame, sheet, crop)
  if (!blur && !darken) return pen.canvas
  // A filtered copy of the frame gets a soft hole and is laid over the sharp one, so the person
  // shows through the hole unblurred and at full brightness.
  const back = await newSheet(width, height)
  back.filter = [blur && 'blur(16px)', darken && 'brightness(0.45)'].filter(Boolean).join(' ')
  back.drawImage(pen.canvas, 0, 0)
  back.filter = 'blur(36px)'
  // This mode erases where the oval is filled, and the blur set just before gives the hole its
  // soft edge. Both must be set after the copy is drawn, or they would affect the copy itself.
  back.globalCompositeOperation = 'destination-out'
  back.ellipse(width * FACE.x, height * 0.62, width * 0.3, height * 0.5, 0, 0, Math.PI * 2)
  back.fill()
  pen.drawImage(back.canvas, 0, 0)
  return pen.canvas
}

/**
 * Moves the origin to the centre of the box and back again, so that the box turns and scales in
 * place and later drawing can keep using sheet coordinates.
 */
function turn(pen: Pen, [x, y, width, height]: Box, degrees: number, scale = 1) {
  pen.translate(x + width / 2, y + height / 2)
  pen.rotate((degrees * Math.PI) / 180)
  pen.scale(scale, scale)
  pen.translate(-x - width / 2, -y - height / 2)
}

function paintSlot(pen: Pen, { slot, box, lettering, tilt }: TextLayer, words: string, order: CoverOrder): DrawnText {
  const edit = readEdit(order.edits?.[slot])
  // The user's changes are applied after the style, so a colour or font chosen by hand wins over
  // the style's.
  const set = setText(pen, words, box, edit.written(inStyle(lettering, order.style ?? 0)))
  // The shift comes before the turn, so it runs along the sheet's axes and is not itself rotated
  // or scaled.
  pen.translate(edit.x, edit.y)
  turn(pen, set.box, tilt + edit.rotation, edit.scale)
  paintSetText(pen, { ...set, lettering: edit.outlined(set.lettering, set.size) })

  const [x, y, width, height] = set.box
  // Finds the upright box around the tilted text, for tilts of up to 90 degrees either way. A box
  // of 400 by 100 tilted by 30 degrees becomes about 396 by 287 around the same centre.
  const [sin, cos] = [Math.abs(Math.sin((tilt * Math.PI) / 180)), Math.cos((tilt * Math.PI) / 180)]
  const [wide, high] = [width * cos + height * sin, width * sin + height * cos]
  return { id: slot, slots: [slot], box: [x + (width - wide) / 2, y + (height - high) / 2, wide, high].map(Math.round) }
}

/** Fits a whole picture into a box, centred. */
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

  // A look without a photo layer gets one over the whole cover as its lowest layer; otherwise the
  // frame would not appear.
  for (const layer of look.some(({ is }) => is === 'photo') ? look : [photo(whole), ...look]) {
    // Turns and clips last until the matching restore, so each layer starts from an untouched pen.
    pen.save()
    if (layer.is === 'text') {
      // A text of blanks only is neither painted nor reported.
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
      // The turn precedes the clip, so the window and the frame inside it tilt together.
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
