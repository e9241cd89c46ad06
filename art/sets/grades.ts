// The previews of the colour grades: one picture with skin, food and a wall, through the local cloud's own filters.
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { COLOR_GRADE_IDS } from '#common/creation/effects.ts'
import { ffmpeg, withWorkFolder } from '#platform/cloud/studio/cutter.ts'
import { gradeFilter } from '#platform/cloud/studio/grades.ts'
import { loadPicture, newSheet, pngOf, webpOf } from '#platform/cloud/studio/painter.ts'
import { cutOut, preset } from '../styles/pictures.ts'

const FOLDER = 'common/assets/grades'
/** Half of a before/after tile, at double resolution. */
const [WIDTH, HEIGHT] = [448, 510]

async function paintScene() {
  const pen = await newSheet(WIDTH, HEIGHT)
  // The cut of 430 by 490 has nearly the shape of the sheet, so it is enlarged by about 4% with
  // hardly any distortion.
  pen.drawImage((await preset('bakery')).canvas, 0, 6, 430, 490, 0, 0, WIDTH, HEIGHT)
  // Set after the wall is drawn, so that only the person casts a shadow.
  Object.assign(pen, { shadowColor: '#4a2a1066', shadowBlur: 36, shadowOffsetX: 18, shadowOffsetY: 8 })
  // The figure starts 100 pixels left of the sheet and ends at 712, below its 510, so the sheet
  // crops it on both sides.
  pen.drawImage((await cutOut('fashion-women-denim-v3')).canvas, -100, 136, 432, 576)
  return pen
}

export default () =>
  withWorkFolder(async folder => {
    await mkdir(FOLDER, { recursive: true })
    const scene = join(folder, 'scene.png')
    // PNG loses nothing, so each grade starts from the same pixels.
    await writeFile(scene, await pngOf(await paintScene()))
    for (const name of ['original', ...COLOR_GRADE_IDS]) {
      // A name without a filter gets `null`, ffmpeg's filter that changes nothing, and so passes
      // through the same steps as the others.
      const filter = gradeFilter(name) ?? 'null'
      const graded = await ffmpeg(['-i', scene, '-vf', filter, '-f', 'image2pipe', '-c:v', 'png', '-'])
      const pen = await newSheet(WIDTH, HEIGHT)
      pen.drawImage(await loadPicture(graded), 0, 0)
      await writeFile(join(FOLDER, `${name}.webp`), await webpOf(pen, 84))
    }
  })
