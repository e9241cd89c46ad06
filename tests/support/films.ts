import { join } from 'node:path'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import type { RunningProgram } from './program.ts'

/** Makes a film of the user: one colour with a tone. */
export async function filmed({ home }: RunningProgram, name: string, colour: string, seconds: number) {
  const file = join(home, name)
  const sources = [`color=${colour}:s=180x320:r=25:d=${seconds}`, `sine=440:d=${seconds}`]
  const inputs = sources.flatMap(source => ['-f', 'lavfi', '-i', source])
  await ffmpeg([...inputs, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', file])
  return file
}

/** The colour in the middle of a film's frame. */
export async function colourAt(film: string, seconds: number): Promise<'red' | 'blue' | 'other'> {
  const middle = ['-vf', 'crop=8:8,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const [red = 0, green = 0, blue = 0] = await ffmpeg(['-ss', seconds, '-i', film, '-frames:v', 1, ...middle])
  if (green > 90) return 'other'
  if (red > 170 && blue < 90) return 'red'
  return blue > 170 && red < 90 ? 'blue' : 'other'
}
