import { readdirSync } from 'node:fs'
import { expect } from 'vitest'
import type { WorksPage } from '#common/creation/works.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import type { RunningProgram } from '../support/program.ts'
import { button, generateFilm, goTo, makeTalkingVideo, press, script } from './moves.ts'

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

async function filesOf(program: RunningProgram) {
  const { items } = (await program.call('cloudRequest', { method: 'GET', path: '/v1/works' })) as WorksPage
  return items[0]?.files ?? []
}

hurriedJourney(
  'each film in a project gets a cover with its own words and its own person',
  patient,
  async ({ program }) => {
    await makeTalkingVideo(program)
    await generateFilm(program)
    await goTo(program, '封面设计')
    await press(program, '人物定制')
    const first = await makeCover(program)
    expect(first).toMatchObject({ described: script, body: { cover_automatic: true, text: script } })
    expect(script).toContain(first.printed)
    await program.page.getByLabel('人物来源').getByText('沿用当前封面人物').waitFor({ state: 'attached' })

    // So many covers that the cloud's pictures of the work are all theirs.
    await press(program, '重新生成')
    await expect.poll(async () => (await filesOf(program)).length, patient).toBe(7)

    await filmAgain(program, repair)
    // The second film is saved alone; the first one, on request, with its own covers.
    const { page, downloads } = program
    await page.getByRole('link', { name: '我的作品' }).click()
    await page.getByRole('img', { name: '作品封面' }).waitFor()
    const files = await filesOf(program)
    /** The places of the saved files among those of the work, which are in the order of their making. */
    const saved = async () => readdirSync(downloads).map(name => files.findIndex(({ id }) => name.includes(id)))
    const download = async (choice: RegExp) => {
      await press(program, /^下载(?!设置)/)
      await page.getByRole('radio', { name: choice }).check()
      await press(program, '确认下载')
    }
    expect(files.map(({ kind }) => kind)).toEqual(['avatar', 'video', ...Array(5).fill('cover'), 'avatar'])
    await download(/^全部下载/)
    await expect.poll(saved).toEqual([7])
    await download(/^较早的剪辑成片.*含 5 张封面$/)
    await expect.poll(async () => (await saved()).sort()).toEqual([1, 2, 3, 4, 5, 6, 7])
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
