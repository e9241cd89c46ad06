import { startProgram } from '../support/program.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

/** 50 characters. */
const paragraph = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房。刚出炉的可颂又香又酥，欢迎你来店里尝尝。\n'

/** Typing in a long copy: every key updates the stored workflow. */
async function typing(): Promise<Rows> {
  const program = await startProgram()
  await program.signIn()
  const { page } = program
  const navigation = page.getByRole('navigation', { name: '主导航' })
  await navigation.getByText('数字人视频').click()
  await navigation.getByText('文案确认').click()
  await page.getByLabel('文案内容').fill(paragraph.repeat(100))
  await page.getByText('5000 字').waitFor()
  // At the start, where every key changes the heading, too.
  await page.keyboard.press('Control+Home')
  const row = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
  await program.stop()
  return { 'a key in a copy of 5,000 characters': row }
}

export const rows = async (): Promise<Rows> => ({ ...(await typing()) })
