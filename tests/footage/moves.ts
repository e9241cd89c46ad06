import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { goTo, openTab, press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

export { hurriedJourney, patient } from '../support/journey.ts'
export * from '../support/moves.ts'

/** Something that the user has filmed: one colour, with a tone. */
export async function filmed({ home }: RunningProgram, name: string, colour: string, seconds: number) {
  const file = join(home, name)
  const sources = [`color=${colour}:s=180x320:r=25:d=${seconds}`, `sine=440:d=${seconds}`]
  const inputs = sources.flatMap(source => ['-f', 'lavfi', '-i', source])
  await ffmpeg([...inputs, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', file])
  return file
}

/** What is seen in the middle of a film. */
export async function colourAt(film: string, seconds: number): Promise<'red' | 'blue' | 'other'> {
  const middle = ['-vf', 'crop=8:8,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const [red = 0, green = 0, blue = 0] = await ffmpeg(['-ss', seconds, '-i', film, '-frames:v', 1, ...middle])
  if (green > 90) return 'other'
  if (red > 170 && blue < 90) return 'red'
  return blue > 170 && red < 90 ? 'blue' : 'other'
}

/** The editor asks for its jobs every few seconds; from now until the page is loaded again, ten times as often. */
const hurryEditor = ({ page }: RunningProgram) =>
  page.evaluate(() => {
    const { setTimeout: wait } = window
    const slow = [1500, 2500, 3000]
    Object.assign(window, { setTimeout: (work: () => void, ms = 0) => wait(work, slow.includes(ms) ? ms / 10 : ms) })
  })

export async function openRemix(program: RunningProgram) {
  await hurryEditor(program)
  await goTo(program, '实拍剪辑')
  await openTab(program, '智能混剪')
  await program.page.getByRole('heading', { name: '声音从哪里来' }).waitFor()
}

export const addMaterials = ({ page }: RunningProgram, files: string[]) =>
  page.getByLabel('添加画面素材', { exact: true }).setInputFiles(files)

/** Saves the finished video on "特效包装" and answers where. */
export async function savedFilm(program: RunningProgram): Promise<string> {
  const film = join(program.downloads, '成片.mp4')
  await program.dialogs.answer('save', film)
  await press(program, '下载媒体')
  await expect.poll(() => existsSync(film)).toBe(true)
  return film
}
