/*
 * Makes two videos from one idea and follows what belongs to which: packaging, title and cover
 * stay with the version they were made for, across a change of version, a new idea that is only
 * typed, and a killed program. The simulated cloud holds, delays or refuses jobs at chosen moments
 * and counts charges by kind; the counts show that coming back to paid work costs nothing again.
 * The steps build on each other, down to the number of films in the download folder.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { button, generateFilm, goTo, hurryPage, press, said, toCover } from '../packaging/moves.ts'
import { untilDraftsKept } from '../support/drafts.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { type RunningProgram, samples } from '../support/program.ts'

const toResult = ({ page }: RunningProgram) => page.getByRole('link', { name: '前往生成预览' })

/** Shows one of two versions. */
async function openVersion(program: RunningProgram, version: 1 | 2) {
  await goTo(program, '创意视频')
  await toResult(program).click()
  // The newest version comes first: version 2 has index 0 and version 1 index 1. This holds while
  // there are exactly two, so it can't be used after the third video at the end.
  await program.page.getByRole('combobox', { name: '选择生成版本' }).selectOption({ index: 2 - version })
}

/** Opens one of two versions in the packaging step. */
async function packageVersion(program: RunningProgram, version: 1 | 2) {
  await openVersion(program, version)
  await press(program, '继续特效包装')
  await program.page.waitForURL(/effects/)
}

hurriedJourney(
  'two videos from one idea: each keeps the packaging that was paid for it',
  patient,
  async ({ program }) => {
    const { page, cloud, downloads } = program
    await hurryPage(program)
    await goTo(program, '创意视频')
    await page.getByRole('textbox', { name: '你的创意需求' }).fill('清晨的面包店，刚出炉的可颂冒着热气。')
    await press(program, 'AI 优化提示词')
    await press(program, '采用此提示词')
    await press(program, /图片引导/)
    await page.getByLabel('上传首帧').setInputFiles(join(samples, 'photo.jpg'))
    await said(program, '当前提示词已保留，可重新优化，或确认继续使用。')
    // A first frame changes what the prompt was written for, so generating stays blocked until the
    // prompt is confirmed.
    expect(await button(program, '生成短视频').isDisabled()).toBe(true)
    await press(program, '确认使用当前提示词')

    for (const made of [1, 2]) {
      // Ordered before the press, so that the job is surely still generating when the work is
      // opened again; `held.end()` lets it finish.
      const held = cloud.order({ do: 'hold-jobs', kind: 'video_generate', stage: 'generating' })
      await press(program, '生成短视频')
      await page.waitForURL(/my-videos/)
      await press(program, /^重新编辑/)
      // Querying an order whose video is still being generated leads back to the works.
      await press(program, '核对原生成请求')
      await page.waitForURL(/my-videos/)
      held.end()
      await page.getByRole('list', { name: '作品', exact: true }).getByText('已完成', { exact: true }).waitFor()
      await press(program, /^重新编辑/)
      await button(program, '生成短视频').waitFor()
      // It was "核对原生成请求" until now: a press that comes at once may be meant for that, and orders nothing.
      await page.evaluate(() => {
        // Sets the page's clock two seconds ahead, so that the pause after the label's change
        // counts as over without waiting. The original function is kept first, or the new one
        // would call itself. Within one page the shifts add up: two rounds give four seconds.
        const { now } = Date
        Date.now = () => now() + 2000
      })
      // One charge after the first round and two after the second: querying the running order was
      // not charged.
      expect(cloud.counts.chargesByKind.video_generate).toBe(made)
    }

    await toResult(program).click()
    const versions = page.getByRole('combobox', { name: '选择生成版本' })
    await expect.poll(() => versions.locator('option').allTextContents()).toHaveLength(2)
    // The first four characters are the name and number; what follows in an option is cut off.
    expect((await versions.locator('option').allTextContents()).map(text => text.slice(0, 4))).toEqual([
      '版本 2',
      '版本 1',
    ])
    await versions.selectOption({ index: 1 })
    await press(program, '下载视频')
    await said(program, '视频已保存')
    const films = () => readdirSync(downloads).filter(name => name.endsWith('.mp4'))
    expect(films()).toHaveLength(1)

    // Finished with the first version, the work is saved as that one.
    await press(program, '不用包装与封面')
    await press(program, '确认完成')
    await page.waitForURL(/my-videos/)
    // The lookahead keeps the pattern from also matching the button for the download settings.
    await press(program, /^下载(?!设置)/)
    await page.getByRole('radio', { name: /^全部下载\s*1 个文件$/ }).check()
    await press(program, '确认下载')
    await said(program, '创意视频 · 视频原片已保存')
    // Still one film: downloading the version that was saved before adds no second file.
    expect(films()).toHaveLength(1)
    await press(program, /^重新编辑/)
    await button(program, '生成短视频').waitFor()

    // The next idea is only typed: the title and the cover are still about this one.
    await goTo(program, '创意视频')
    await page.getByRole('textbox', { name: '你的创意需求' }).fill('傍晚的花店，老板娘包好最后一束玫瑰。')
    await openVersion(program, 1)
    const order = { method: 'GET', path: '/v1/jobs/<id>' }
    // Ordered without `times`, this refusal meets one request. The first press shows the message
    // and stays on the page, and the second gets through.
    cloud.order({ do: 'answer', when: 'before', status: 503, ...order })
    await press(program, '继续特效包装')
    await said(program, '服务暂不可用，请稍后重试')
    // The video would go into another project that is opened before its idea was read.
    const reading = cloud.order({ do: 'delay', ...order })
    await press(program, '继续特效包装')
    await reading.met
    // While the idea is being read, the way into another kind of project is closed.
    expect(await button(program, '数字人视频').isDisabled()).toBe(true)
    reading.end()
    await page.waitForURL(/effects/)
    await generateFilm(program)
    await toCover(program).click()
    const content = page.getByRole('textbox', { name: '描述视频内容' })
    // The description comes from the idea this video was made from, the croissants, and not from
    // the flower shop typed since.
    await expect.poll(() => content.inputValue()).toContain('可颂')
    // Uses `program.page` instead of `page`, which belongs to the browser that is killed further
    // down.
    const title = () => program.page.getByRole('textbox', { name: /标题与话题/ })
    await press(program, '生成封面')
    await program.page.getByRole('link', { name: '满意，前往发布' }).waitFor()
    await title().fill('六点出炉 #可颂')
    await packageVersion(program, 1)
    await toCover(program).click()
    await expect.poll(() => title().inputValue()).toBe('六点出炉 #可颂')

    // The second version still offers to generate its film, so it has not taken over the packaging
    // of the first.
    await packageVersion(program, 2)
    await button(program, '生成成片').waitFor()
    // A killed program can't save anything more, so the drafts have to be stored before.
    await untilDraftsKept(program)
    await program.kill({ browser: true })
    await program.startAgain()
    await packageVersion(program, 1)
    await toCover(program).click()
    await expect.poll(() => title().inputValue()).toBe('六点出炉 #可颂')
    await program.page.getByRole('link', { name: '满意，前往发布' }).waitFor()
    // Film and cover are there again after the restart, each charged once.
    expect(cloud.counts.chargesByKind).toMatchObject({ effects: 1, cover: 1 })

    await goTo(program, '创意视频')
    await toResult(program).click()
    await press(program, '不用包装与封面')
    await press(program, '确认完成')
    await program.page.waitForURL(/my-videos/)
    await said(program, '项目已完成，可在我的作品下载原视频')
    await program.page.getByRole('img', { name: '作品封面' }).first().waitFor()
    // Unlike `toMatchObject` above, this comparison fails on a charge of any further kind.
    expect(cloud.counts.chargesByKind).toEqual({ prompt: 1, video_generate: 2, effects: 1, cover: 1 })

    // A video that is paid for afterwards is saved with it.
    const works = program.page.getByRole('list', { name: '作品', exact: true })
    await works.getByText('部分已下载', { exact: true }).waitFor()
    await press(program, /^重新编辑/)
    await press(program, '确认使用当前提示词')
    await press(program, '生成短视频')
    await program.page.waitForURL(/my-videos/)
    // Asks the cloud through the program, since the list on the page is brought up to date by the
    // refresh below.
    const completed = () => program.call('cloudRequest', { method: 'GET', path: '/v1/works?status=completed' })
    // A total of 1 means that the new video joined the same work instead of making a second one.
    await expect.poll(completed, patient).toMatchObject({ total: 1 })
    await press(program, '刷新')
    // Waits until the list has finished loading; a dialog opened earlier could count the files
    // without the new video.
    await works.and(program.page.locator('[aria-busy=false]')).waitFor()
    await press(program, /^下载(?!设置)/)
    await program.page.getByRole('radio', { name: /^全部下载\s*4 个文件$/ }).check()
    await press(program, '确认下载')
    await works.getByText('已下载', { exact: true }).waitFor()
    // One film was there before, so this download adds two. Files of another type are among the
    // four but not counted, since `films` looks for mp4.
    expect(films()).toHaveLength(3)
  },
)
