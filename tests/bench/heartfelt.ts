/*
 * Measures how quickly a pointer move is shown while the subtitles are held, after a copy has been
 * confirmed and a 12-second film supplied.
 */
import { filmed } from '../support/films.ts'
import { goTo, press, said, startHurried } from '../support/moves.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

/** Dragging the subtitles, where every move saves the draft. */
export async function rows(): Promise<Rows> {
  const program = await startHurried()
  const { page } = program
  await goTo(program, '走心视频')
  await press(program, /生意做久了才懂/)
  await page.waitForFunction(() => document.querySelector('textarea')?.value)
  await press(program, '确认文案，开始制作')
  await page.getByLabel('选择原始视频').setInputFiles(await filmed(program, '门店.mp4', 'blue', 12))
  await said(program, '12.0秒 · 本机素材')
  await page.getByAltText('字幕预览').hover()
  await page.mouse.down()
  const box = await page.getByRole('button', { name: /^字幕，/ }).boundingBox()
  const { x = 0, y = 0 } = box ?? {}
  // The pointer keeps its column and goes 3 pixels further down per round: round 0 is 40 below the
  // box's top, round 10 is 70 below.
  const dragging = await withinOneFrame(page, round => page.mouse.move(x + 90, y + 40 + 3 * round), 'pointermove')
  await page.mouse.up()
  await program.stop()
  return { 'a pointer move with the subtitles of a heartfelt video': dragging }
}
