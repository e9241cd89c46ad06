import { addSample, button, goTo, hurryPage, press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/** A user's steps to a finished video. Independent of the test runner, since the bench uses them, too. */

export * from '../support/moves.ts'

export const script = '今天的面包刚刚出炉，外皮酥脆，里面柔软。第二只半价，欢迎来店里尝尝。'

/** Makes a video of a filmed person who speaks `copy`, and opens "特效包装". Pays for one voice and one avatar. */
export async function makeTalkingVideo(program: RunningProgram, copy = script): Promise<void> {
  const { page } = program
  await hurryPage(program)
  await addSample(program, 'voice', 'voice.wav')
  await addSample(program, 'avatar', 'talk.mp4')
  await goTo(program, '数字人视频')
  await goTo(program, '配音合成')
  await page.getByRole('textbox', { name: '配音文案' }).click()
  await page.keyboard.insertText(copy)
  await press(program, 'voice.wav')
  await press(program, '生成配音')
  await page.getByRole('link', { name: '前往生成数字人' }).click()
  await press(program, /talk\.mp4.*单镜头/)
  await press(program, '生成数字人')
  await button(program, '不用包装与封面').waitFor()
  await press(program, '满意，前往剪辑')
  await page.waitForURL(/effects/)
}

export const toCover = ({ page }: RunningProgram) => page.getByRole('link', { name: '下一步：标题与封面' })

/** Generates the video on "特效包装" with the current settings, and waits for it. */
export async function generateFilm(program: RunningProgram): Promise<void> {
  await press(program, '生成成片')
  await toCover(program).waitFor()
}
