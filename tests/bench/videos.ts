/*
 * Times a key typed in the request of a replica once a video and nine pictures are attached.
 * Letters and Backspace alternate, so the text doesn't grow with the rounds.
 */
import { join } from 'node:path'
import { samples, startProgram } from '../support/program.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

const PICTURES = 9

/** Typing the request for a replica, with as many materials as the model accepts. */
export async function rows(): Promise<Rows> {
  const program = await startProgram()
  await program.signIn()
  const { page } = program
  await page.evaluate(() => location.assign('#/replica'))
  await page.getByRole('button', { name: '全能复刻', exact: true }).click()
  await page.getByLabel('上传表演与镜头参考视频').setInputFiles(join(samples, 'shop.mp4'))
  // This button shows that the video has arrived. The numbered one below does the same for the
  // last picture, so no upload is left to disturb the typing.
  await page.getByRole('button', { name: '更换视频' }).waitFor()
  await page.getByLabel('上传参考图片').setInputFiles(Array.from({ length: PICTURES }, () => join(samples, 'shop.jpg')))
  await page.getByRole('button', { name: `移除参考图 ${PICTURES}` }).waitFor()
  await page.getByRole('textbox', { name: '全能复刻生成要求' }).click()
  const typing = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
  await program.stop()
  return { [`a key in the request of a replica with a video and ${PICTURES} pictures`]: typing }
}
