/*
 * Takes a store visit from the stored business details through script and filming to a downloaded
 * video, then orders two more versions that fail in different ways. The downloaded file is
 * inspected for its length and first picture, and the last order is compared with what the owner
 * entered. The charges at the end cover the whole journey, so a further paid order anywhere in it
 * would change them.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { mediaFacts } from '#platform/cloud/facts/index.ts'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { colourAt } from '../support/films.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, goTo, hurryPage, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'

const LINE = '可颂每天六点出炉，来晚了就没有。'

hurriedJourney('a store visit is filmed as its owner has changed the script', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.call('saveMyContextCategory', 'products', {
    solutions: '店名：小满面包房，地址：和睦路 8 号。现烤可颂',
  })
  await hurryPage(program)
  await goTo(program, '探店引流')
  await said(program, '已读取我的资料，空缺信息可继续补充，内容可自由修改。')
  // `inputValue()` reads a field as it is at that moment, so the message that the details were
  // read has to be awaited first.
  const details = ['门店名称', '门店地址'].map(name => page.getByLabel(name, { exact: true }).inputValue())
  expect(await Promise.all(details)).toEqual(['小满面包房', '和睦路 8 号'])

  const front = join(program.home, 'front.png')
  // Makes a single plain red frame, which can be recognised by its colour in the finished film.
  await ffmpeg(['-f', 'lavfi', '-i', 'color=red:s=600x800', '-frames:v', 1, front])
  const pictures = ['photo.jpg', 'cover.png'].map(name => join(samples, name))
  // The red picture is given first, because the check of the film looks for it at the start.
  await page.getByLabel('选择门店图片').setInputFiles([front, ...pictures])
  await press(program, '下一步：AI导演')
  // A look at "无口播" costs the line nothing.
  const voice = page.getByLabel('镜头 1 声音方式')
  for (const name of ['无口播', '画外音']) await voice.selectOption(name)
  await press(program, '编辑镜头 2 口播台词')
  await page.getByRole('textbox', { name: '镜头 2 口播台词' }).fill(LINE)
  // The order is lost on its way each time until `lost.end()`, so the button that looks for the
  // original task has to lead to a film once the line is back.
  const lost = cloud.order({ do: 'lose', when: 'before', method: 'POST', path: '/v1/creation/jobs', times: 'all' })
  // The click also saves the cell that is being edited.
  await press(program, '确认脚本并生成视频')
  await page.getByRole('link', { name: '前往生成预览' }).click()
  await button(program, '查看原任务').waitFor()
  lost.end()
  await press(program, '查看原任务')
  await press(program, '下载视频')
  await said(program, '视频已保存')
  const [film = ''] = readdirSync(program.downloads).filter(name => name.endsWith('.mp4'))
  // With 0 digits the length may differ from 15 seconds by less than half a second.
  expect((await mediaFacts(join(program.downloads, film)))?.duration).toBeCloseTo(15, 0)
  // At 0.2 seconds the first shot is showing, so red proves that the pictures kept their order.
  expect(await colourAt(join(program.downloads, film), 0.2)).toBe('red')

  // The next order fails: this version isn't taken for its video.
  cloud.order({ do: 'fail-job', kind: 'video_generate' })
  await press(program, '调整素材与参数')
  await press(program, '确认脚本并生成视频')
  await page.getByRole('region', { name: '版本与下一步' }).getByText('生成失败，可调整后重新生成').waitFor()

  // The outcome of another one stays unknown: this version can be packaged all the same, and a new project be begun.
  cloud.order({ do: 'fail-job', kind: 'video_generate', code: 'PROVIDER_SUBMISSION_UNKNOWN' })
  await press(program, '调整素材与参数')
  await press(program, '确认脚本并生成视频')
  await button(program, '查看原任务').waitFor()
  expect(await button(program, '继续特效包装').isDisabled()).toBe(true)
  // Packaging is blocked while the version of unknown outcome is selected, so the finished first
  // version is chosen before going on.
  await page.getByRole('combobox', { name: '选择生成版本' }).click()
  await page.getByRole('option', { name: '版本 1' }).click()
  await press(program, '继续特效包装')
  await page.waitForURL(/effects/)
  await goTo(program, '素材与创作设置')
  await expect.poll(() => button(program, '新建项目').isEnabled()).toBe(true)

  const order = cloud.requests.findLast(({ path }) => path === '/v1/creation/jobs')
  // `toMatchObject` compares arrays by length too: the script must have exactly three shots, and
  // the empty object accepts any content in the third.
  const shots = [{ dialogue: expect.stringContaining('小满面包房') }, { dialogue: LINE }, {}]
  expect(order?.body).toMatchObject({
    mode: 'store_visit',
    commerce: { businessName: '小满面包房', director: { confirmed: true, script: { shots } } },
    materials: [{ role: 'background' }, { role: 'background' }, { role: 'background' }],
  })
  // The three charges belong to the finished version, the failed one and the one of unknown
  // outcome; the lost attempts of the first order add none.
  expect(cloud.counts.chargesByKind).toEqual({ director_visual: 1, video_generate: 3 })
  expect(await button(program, '继续原策划').count()).toBe(0)
})
