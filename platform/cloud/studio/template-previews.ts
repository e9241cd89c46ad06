import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Packaging } from '../catalog/packaging.ts'
import { paintCaptions } from './captions.ts'
import { ffmpeg, withWorkFolder } from './cutter.ts'
import { cutFilm } from './film.ts'
import { loadPicture, newSheet, pngOf } from './painter.ts'
import { segmentsOf } from './speech.ts'

const size = { width: 540, height: 960 }
const SECONDS = 4.8

/** A person's picture with room for a title: the wall behind is drawn out upwards. */
async function paintScene(person: string) {
  const [pen, picture] = await Promise.all([newSheet(size.width, size.height), loadPicture(person)])
  pen.drawImage(picture, 0, 0, picture.width, 3, -30, 0, 600, 172)
  pen.drawImage(picture, -30, 170, 600, 800)
  return pen
}

/** How a template looks on its example, whose picture is the file `person`, as a JPEG. */
export async function templatePoster({ look, example: [, title, speech] }: Packaging, person: string) {
  const pen = await paintScene(person)
  const captions = await paintCaptions(size, { look, title }, segmentsOf(speech, SECONDS)[0]?.text)
  pen.drawImage(captions.canvas, 0, 0)
  return pen.canvas.encode('jpeg', 86)
}

/** The same as a film, in which the camera slowly comes closer. */
export const templateClip = ({ look, example: [, title, speech] }: Packaging, person: string) =>
  withWorkFolder(async folder => {
    const [still, file] = [join(folder, 'scene.png'), join(folder, 'scene.mp4')]
    await writeFile(still, await pngOf(await paintScene(person)))
    const closer = `scale=2*iw:-1,zoompan=z=1+on/2000:x=(iw-iw/zoom)/2:y=(ih-ih/zoom)/4:d=${SECONDS * 25}:s=540x960`
    await ffmpeg(['-i', still, '-vf', `format=yuv420p,${closer}`, '-preset', 'ultrafast', '-crf', 16, file])
    const captions = { look, title, subtitles: segmentsOf(speech, SECONDS) }
    return (await cutFilm({ seconds: SECONDS, picture: { file, ...size }, captions })).bytes
  })
