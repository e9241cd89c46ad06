// The previews of the cover templates. The local cloud's painter draws them over a frame that is composed here: one of
// the presets' people, cut out, in front of one of their rooms. Needs cc.
import { execFile } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import {
  LEGACY_COVER_PICTURES,
  LEGACY_COVER_STYLE_ORDER,
  type LegacyCoverStyle,
  PURCHASED_COVER_IDS,
  type PurchasedCoverId,
} from '#common/creation/cover-pictures.ts'
import { PERSON_RECIPE_ID } from '#platform/cloud/catalog/cover-looks/themed.ts'
import { lookOf, textSlotsOf } from '#platform/cloud/catalog/covers.ts'
import { COVER } from '#platform/cloud/studio/cover-layers.ts'
import { withWorkFolder } from '#platform/cloud/studio/cutter.ts'
import { loadPicture, newSheet, type Picture, paintText, webpOf } from '#platform/cloud/studio/painter.ts'
import { paintCover } from '#platform/cloud/studio/painter-cover.ts'

/** The person is centred, or moved right and down by these pixels. */
type Scene = readonly [room: string, person: string, right?: number, lower?: number]

/**
 * The keys must cover every style and id, or the record does not type-check. The names are preset
 * files without their extension. A negative first number moves the person left; a negative second
 * one raises and enlarges it: `0, -110` lets the person start 60 pixels from the top instead of
 * 170.
 */
const scenes: Record<LegacyCoverStyle | PurchasedCoverId, Scene> = {
  17: ['auto', 'workwear', -190, 70],
  22: ['clinic', 'fashion-women-denim-v3', 0, -30],
  10: ['salon', 'beauty', 0, -110],
  21: ['street', 'fashion-men-sport-v3', 0, 50],
  11: ['home', 'fashion-women-sage-v3'],
  3: ['home', 'apron', 0, 60],
  8: ['gym', 'sport', 30, -90],
  12: ['tea', 'chinese', -100, -40],
  14: ['restaurant', 'chef', 0, -90],
  4: ['education', 'fashion-men-cream-v3', -90, -110],
  9: ['salon', 'knit', 0, -20],
  5: ['home', 'fashion-men-blue-v3'],
  18: ['retail', 'fashion-women-black-v3', 0, -20],
  'purchased-cover-67-s02-v1': ['restaurant', 'chef', 80],
  'purchased-cover-67-s03-v1': ['tea', 'fashion-women-sage-v3', 90],
  'purchased-cover-67-s05-v1': ['hotel', 'fashion-women-red-v3'],
  'purchased-cover-67-s06-v1': ['flowers', 'knit'],
  'purchased-cover-67-s08-v1': ['bakery', 'chef'],
  'purchased-cover-67-s09-v1': ['hotel', 'fashion-men-cream-v3', -40, 40],
  'purchased-cover-67-s11-v1': ['auto', 'workwear', 150, -130],
  'purchased-cover-67-s12-v1': ['retail', 'chinese', 50, -110],
  'purchased-cover-67-s14-v1': ['hotel', 'suit', 0, -130],
  'purchased-cover-67-s15-v1': ['restaurant', 'apron', 0, -120],
  'purchased-cover-68-s01-v2': ['street', 'fashion-women-denim-v3'],
  'purchased-cover-68-s02-v2': ['salon', 'fashion-women-lilac-v3'],
  'purchased-cover-68-s03-v1': ['bakery', 'apron', 0, 50],
  'purchased-cover-68-s04-v1': ['restaurant', 'fashion-men-blue-v3', 0, -150],
  'purchased-cover-68-s05-v1': ['home', 'fashion-women-sage-v3', 120, -110],
  'purchased-cover-68-s06-v1': ['clinic', 'medical', 0, -130],
  'purchased-cover-68-s07-v1': ['education', 'fashion-women-denim-v3', 0, -110],
  'purchased-cover-68-s08-v1': ['gym', 'fashion-women-red-v3', 0, 10],
  'purchased-cover-68-s09-v1': ['office', 'shirt', 0, 20],
  'purchased-cover-cp20261014-c001-v1': ['retail', 'fashion-men-plum-v3'],
  'purchased-cover-cp20261014-c002-v1': ['studio', 'fashion-women-black-v3', 60, 40],
  'purchased-cover-cp20261014-c004-v1': ['cafe', 'fashion-women-lilac-v3', 0, -40],
  'purchased-cover-cp20261014-c006-v1': ['bakery', 'fashion-men-cream-v3', 60, -110],
  'purchased-cover-cp20261014-c009-v1': ['home', 'workwear', 170, 30],
  'purchased-cover-cp20261014-c010-v1': ['clinic', 'medical', 40, 70],
  'purchased-cover-cp20261014-c011-v1': ['street', 'suit', 110, -90],
  'purchased-cover-cp20261014-c012-v1': ['cafe', 'chef', 0, 60],
  'purchased-cover-cp20261014-c015-v1': ['flowers', 'apron'],
  'purchased-cover-cp20261014-c017-v1': ['cafe', 'shirt', -110, -70],
  'purchased-cover-cp20261014-c018-v1': ['restaurant', 'fashion-women-red-v3'],
}

/** The sample people for customised covers. */
const customised = [
  ['tea', 'fashion-women-sage-v3', 0, -90],
  ['cafe', 'apron', 0, -90],
  ['office', 'suit', 0, -90],
] as const satisfies Scene[]

const run = promisify(execFile)
/**
 * The path is relative to the working directory, so the script has to run from the folder that
 * holds `common` and `art`.
 */
const preset = (name: string) => loadPicture(`common/assets/photo-edit/${name}.webp`)

/** A person without the background. The outline is shrunk by a pixel, whose colour is mixed with the wall's. */
async function cutOut(silhouettes: string, name: string): Promise<Picture> {
  const picture = await preset(name)
  const { width, height } = picture
  // The tool's output is read as one byte for each pixel, 0 outside the person. Decoding it as
  // text would alter the bytes, hence the buffer. Node by default ends a program that prints more
  // than 1 MiB, so width times height must stay within that.
  const { stdout: inside } = await run(silhouettes, [`${width}`, `${height}`, name], { encoding: 'buffer' })
  const pen = await newSheet(width, height)
  pen.drawImage(picture, 0, 0)
  const pixels = pen.getImageData(0, 0, width, height)
  // Offsets of the pixel itself and its eight neighbours, with the rows lying one after another.
  const near = [-width, 0, width].flatMap(row => [row - 1, row, row + 1])
  for (const at of inside.keys()) {
    // Beyond the first and last rows the lookup gives undefined, which counts as inside, so a
    // person cut off by the lower edge of the picture is not thinned there.
    const share = near.filter(step => inside[at + step] !== 0).length / near.length
    // All nine inside gives 255. On a straight outline the last pixel inside has six of nine and
    // gets 85; the first one outside has three, and its negative value is clamped to 0.
    pixels.data[at * 4 + 3] = (share - 0.5) * 510
  }
  pen.putImageData(pixels, 0, 0)
  return pen.canvas
}

async function stage(room: string, person: Picture, right = 0, lower = 0): Promise<Picture> {
  const { width, height } = COVER
  const pen = await newSheet(width, height)
  pen.filter = 'blur(2px)'
  // The room is drawn 8 pixels over each edge, because the blur mixes in transparency at the
  // picture's border and would leave a faint rim.
  pen.drawImage(await preset(room), -8, -8, width + 16, height + 16)
  // This replaces the blur, so the person stays sharp. The shadow follows the alpha that `cutOut`
  // made.
  pen.filter = 'drop-shadow(0 8px 26px #2a160880)'
  // The person always reaches the lower edge, so a higher one is drawn larger.
  const top = 170 + lower
  // The width follows from the height, which runs 4 pixels past the lower edge so that no gap
  // shows there. With `lower` at -90 the person is 90 pixels taller than at 0.
  const wide = ((height - top + 4) * person.width) / person.height
  pen.drawImage(person, (width - wide) / 2 + right, top, wide, height - top + 4)
  return pen.canvas
}

async function logo(): Promise<Picture> {
  const pen = await newSheet(340, 340)
  pen.fillStyle = '#17493c'
  pen.arc(170, 170, 170, 0, Math.PI * 2)
  pen.fill()
  paintText(pen, '禾田', [40, 80, 260, 150], { size: 124, face: 'serif', weight: 900, fill: '#e9c77b' })
  paintText(pen, 'LOGO', [40, 226, 260, 56], { size: 44, spacing: 0.2, fill: '#fff6e3' })
  return pen.canvas
}

/**
 * The height comes from the proportions of `COVER`, so a picture of another shape would be
 * stretched. `file` is a path without extension.
 */
async function save(file: string, picture: Picture, width: number) {
  const pen = await newSheet(width, (width * COVER.height) / COVER.width)
  pen.drawImage(picture, 0, 0, width, pen.canvas.height)
  await writeFile(`${file}.webp`, await webpOf(pen, 82))
}

export default () =>
  withWorkFolder(async folder => {
    const silhouettes = join(folder, 'silhouettes')
    // The tool has to be built before the people are prepared, as every `cutOut` runs it.
    await run('cc', ['-O2', '-ffast-math', 'art/presets/silhouettes.c', '-lm', '-o', silhouettes])
    const names = new Set([...Object.values(scenes), ...customised].map(([, person]) => person))
    // The map holds promises: the people are cut side by side, each one once, and frames that
    // share a person wait for the same picture.
    const people = new Map([...names].map(name => [name, cutOut(silhouettes, name)]))
    const frameOf = async ([room, person, ...place]: Scene) =>
      stage(room, await (people.get(person) ?? cutOut(silhouettes, person)), ...place)
    const images = new Map([['logo', await logo()]])

    async function draw(file: string, id: string | number, scene: Scene) {
      const look = lookOf(id)
      // Every text slot shows its own example, so a preview needs no content written for it.
      const content = Object.fromEntries(textSlotsOf(look).map(({ key, example }) => [key, example]))
      const { pen } = await paintCover({ look, frame: await frameOf(scene), content, images })
      await save(file, pen.canvas, 480)
    }

    const [shipped, samples] = ['common/assets/covers', 'platform/cloud/samples']
    // Only this folder is created. `writeFile` makes none, so the samples' folder must exist
    // beforehand.
    await mkdir(shipped, { recursive: true })
    for (const style of LEGACY_COVER_STYLE_ORDER)
      await draw(join(shipped, LEGACY_COVER_PICTURES[style].file), style, scenes[style])
    // These covers are stored under their id, whereas the legacy styles take their file names from
    // `LEGACY_COVER_PICTURES`.
    for (const id of PURCHASED_COVER_IDS) await draw(join(shipped, id), id, scenes[id])
    await draw(join(samples, 'cover-person-preview'), PERSON_RECIPE_ID, customised[1])
    // These are the bare frames without a painted cover, numbered from 1.
    for (const [index, scene] of customised.entries())
      await save(join(samples, `cover-person-${index + 1}`), await frameOf(scene), 720)
  })
