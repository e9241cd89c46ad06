import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import type { RunningProgram } from '../support/program.ts'
import { button, goTo, makeTalkingVideo, press, script } from './moves.ts'

const repair = '手机屏幕碎了别着急，半小时就能换好。带上手机来店里，先检测后报价。'

/** Has the same person say another text, in the same project. */
async function filmAgain(program: RunningProgram, copy: string) {
  await goTo(program, '配音合成')
  await program.page.getByRole('textbox', { name: '配音文案' }).fill(copy)
  await press(program, /生成配音|重新生成/)
  await program.page.getByRole('link', { name: '前往生成数字人' }).click()
  await press(program, '生成数字人')
  await button(program, '不用包装与封面').waitFor()
}

/** Orders a cover with the settings that there are: what is shown before, what is ordered, and what is printed. */
async function makeCover(program: RunningProgram) {
  const { page, cloud } = program
  const described = await page.getByRole('textbox', { name: '描述视频内容' }).inputValue()
  const persons = await page.getByLabel('人物来源').locator('option').allTextContents()
  await press(program, '生成封面')
  await press(program, '编辑')
  const printed = await page.getByLabel('内容', { exact: true }).inputValue()
  await press(program, '取消')
  const { body } = cloud.requests.findLast(({ path, body }) => path === '/v1/jobs' && body?.kind === 'cover') ?? {}
  return { described, printed, keepsPerson: persons.includes('沿用当前封面人物'), body }
}

hurriedJourney(
  'each film in a project gets a cover with its own words and its own person',
  patient,
  async ({ program }) => {
    await makeTalkingVideo(program)
    await goTo(program, '封面设计')
    await press(program, '人物定制')
    const first = await makeCover(program)
    expect(first).toMatchObject({ described: script, body: { cover_automatic: true, text: script } })
    expect(script).toContain(first.printed)
    await program.page.getByLabel('人物来源').getByText('沿用当前封面人物').waitFor({ state: 'attached' })

    await filmAgain(program, repair)
    // The first film's cover isn't saved with the second film.
    await program.page.getByRole('link', { name: '我的作品' }).click()
    await press(program, /^下载(?!设置)/)
    await program.page.getByRole('radio', { name: /^全部下载\s*1 个文件$/ }).waitFor()
    await press(program, '取消')
    await goTo(program, '数字人视频')
    await goTo(program, '封面设计')
    const second = await makeCover(program)
    expect(second).toMatchObject({
      described: repair,
      keepsPerson: false,
      body: { cover_automatic: true, text: repair },
    })
    expect(second.body).not.toHaveProperty('cover_photo_job_id')
    expect(repair).toContain(second.printed)

    await filmAgain(program, script)
    await goTo(program, '封面设计')
    const third = await makeCover(program)
    expect(third).toMatchObject({
      described: script,
      printed: first.printed,
      keepsPerson: false,
      body: { text: script },
    })
  },
)
